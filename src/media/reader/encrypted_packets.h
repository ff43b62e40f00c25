#pragma once

#include <cstdint>
#include <string>

// Packets tell whether they are encrypted, which FFmpeg doesn't pass on. These look at some of them.
bool IsBroadcastEncryptedAt(const std::string& path, int64_t position);
bool IsDvdFileEncrypted(const std::string& path);
bool IsBluRayFileEncrypted(const std::string& path);

// Why a copy of this film, or of the image that it lies in, is of little use. Empty when players can show it.
std::string FindCopyProtection(const std::string& path);
