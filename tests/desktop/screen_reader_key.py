# Prints the number of each key that is pressed or released, and keeps the named one for itself, as a screen reader does
# with those that it reads with. Before it answers to that one it is busy, as with a dialog that has just opened.
import signal
import sys
import time

import gi

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi


def is_ours(key):
    print(key.hw_code, flush=True)
    if key.hw_code != int(sys.argv[1]):
        return False
    time.sleep(0.3)
    return True


signal.alarm(60)
windows = Atspi.EventListener.new(lambda event: None)
windows.register("window:activate")  # else programs don't tell of their keys
keys = Atspi.DeviceListener.new(is_ours)
waits = Atspi.KeyListenerSyncType.SYNCHRONOUS | Atspi.KeyListenerSyncType.CANCONSUME
kinds = 1 << Atspi.EventType.KEY_PRESSED_EVENT | 1 << Atspi.EventType.KEY_RELEASED_EVENT
Atspi.register_keystroke_listener(keys, [], 0, kinds, waits)
Atspi.event_main()
