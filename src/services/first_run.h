#pragma once

// At each start, before the main window. Usually it only notes a new installation. For "-installer", which a person
// calls in an unpacked archive, the program is copied to the person's own folder ~/.local and goes on from there,
// unless it is installed already; programs that go well with it are offered. False when this process has to end.
bool RunFirstRunInstaller(bool is_installer);
