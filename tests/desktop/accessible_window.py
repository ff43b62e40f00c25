# Sees the desktop as a screen reader does: prints what the window says and presses its button "Cancel".
import sys
import time

import gi

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi


def everything_in(node):
    if node:
        yield node
        for index in range(node.get_child_count()):
            yield from everything_in(node.get_child_at_index(index))


end = time.monotonic() + 20
while time.monotonic() < end:
    nodes = list(everything_in(Atspi.get_desktop(0)))
    for node in nodes:
        if node.get_role_name() == "push button" and node.get_name() == "Cancel":
            print("\n".join(f"{node.get_role_name()}: {node.get_name()}" for node in nodes), flush=True)
            sys.exit(0 if node.do_action(0) else "the button can't be pressed")
    time.sleep(0.1)
sys.exit("there is no button")
