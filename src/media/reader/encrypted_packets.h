#pragma once

#include <cstdint>
#include <string>

// Packets tell whether they are encrypted, which FFmpeg doesn't pass on. These look at some of them.
bool IsBroadcastEncryptedAt(const std::string& path, int64_t position);
bool IsDvdFileEncrypted(const std::string& path);
bool IsBluRayFileEncrypted(const std::string& path);
