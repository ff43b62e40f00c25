#pragma once

#include <mutex>

// The library's only lock; its owner may lock it again. Use std::lock_guard.
using LLockObject = std::recursive_mutex;
