# Sees the desktop as a screen reader does: prints what the window says and presses the controls named as arguments.
import sys
import time

import gi

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi

Atspi.set_timeout(30_000, 30_000)  # ms; else it gives up a busy program after less than one second


def everything_in(node):
    if node:
        yield node
        for index in range(node.get_child_count()):
            yield from everything_in(node.get_child_at_index(index))


def find(name):
    end = time.monotonic() + 60
    while time.monotonic() < end:
        for node in everything_in(Atspi.get_desktop(0)):
            if node.get_name() == name and node.get_role_name() != "label":
                return node
        time.sleep(0.1)
    sys.exit(f"there is no {name}")


controls = [find(name) for name in sys.argv[1:]]
for node in everything_in(Atspi.get_desktop(0)):
    print(f"{node.get_role_name()}: {node.get_name()} ({node.get_description()})", flush=True)
for control in controls:
    if not control.do_action(0):
        sys.exit(f"{control.get_name()} can't be pressed")
