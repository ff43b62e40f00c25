#pragma once

#include "platform/base/child_process.h"

namespace platform {

// Whether this user may do what needs an administrator, after the system has asked for the password.
bool isAdministrator();

// Runs a program with an administrator's rights and waits for its end; the system asks the person first. Cancelled when
// the person says no; not started when nobody can be asked. Paths must be absolute: the program runs in another folder.
Ended runAsAdministrator(const Arguments& arguments, const WaitReadable& wait = {});

} // namespace platform
