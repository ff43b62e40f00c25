#include "media/reader/encrypted_packets.h"

#include "foundation/files/file.h"
#include "foundation/texts/format.h"

#include <string_view>

static constexpr size_t kSome = 256 << 10;

// Each packet begins with the same byte. Some recorders put a time before it, or a checksum behind it.
bool IsBroadcastEncryptedAt(const std::string& path, int64_t position)
{
    constexpr char kBegin = 0x47;
    constexpr int kEncrypted = 0x80;
    LFile file = LOpenToRead(path);
    const std::string bytes = file.ReadAt(position, kSome);
    for (const size_t size : {188, 192, 204}) {
        for (size_t first = 0; first < size; ++first) {
            size_t packets = 0, encrypted = 0;
            for (size_t at = first; at + 4 <= bytes.size() && bytes[at] == kBegin; at += size, ++packets)
                encrypted += (bytes[at + 3] & kEncrypted) != 0;
            if (packets > 1 && packets >= (bytes.size() - first) / size)
                return encrypted > packets / 2;
        }
    }
    return false;
}

// Of a protected film some sectors are encrypted, and the others not.
bool IsDvdFileEncrypted(const std::string& path)
{
    using namespace std::string_view_literals;
    constexpr int64_t kSector = 2048;
    constexpr size_t kPacket = 14; // behind the clock that each sector begins with
    constexpr int kEncrypted = 0x30;
    LFile file = LOpenToRead(path);
    const std::string bytes = file.ReadAt(file.Size() / 2 / kSector * kSector, kSome);
    size_t sectors = 0, encrypted = 0;
    for (size_t at = 0; at + kSector <= bytes.size(); at += kSector, ++sectors) {
        const std::string_view sector = std::string_view(bytes).substr(at, kSector);
        const bool has_packet = sector.starts_with("\0\0\1\xBA"sv) && sector.substr(kPacket, 3) == "\0\0\1"sv;
        const auto kind = uint8_t(sector[kPacket + 3]);
        const bool has_flags = has_packet && (kind == 0xBD || (kind >= 0xC0 && kind <= 0xEF)); // pictures, sound, texts
        const int flags = has_flags ? sector[kPacket + 6] : 0;
        encrypted += (flags & 0xC0) == 0x80 && (flags & kEncrypted) != 0;
    }
    return encrypted > sectors / 20;
}

// Of 32 packets the first one begins in plain bytes, so that players see where they are. Each begins with a time, and
// whether it may be copied.
bool IsBluRayFileEncrypted(const std::string& path)
{
    constexpr char kBegin = 0x47;
    constexpr int kNoCopies = 0xC0;
    constexpr int64_t kPacket = 192, kUnit = 32 * kPacket;
    LFile file = LOpenToRead(path);
    const std::string bytes = file.ReadAt(file.Size() / 2 / kUnit * kUnit, kSome);
    for (const size_t first : {0, 2048, 4096}) { // the film may lie in an image, where it begins with any sector
        size_t units = 0, encrypted = 0;
        for (size_t at = first; at + kUnit <= bytes.size(); at += kUnit, ++units)
            encrypted += (bytes[at] & kNoCopies) != 0 && bytes[at + 4] == kBegin && bytes[at + 4 + kPacket] != kBegin;
        if (encrypted > units / 2)
            return true;
    }
    return false;
}

// The keys lie outside of the film, where nobody can copy them.
std::string FindCopyProtection(const std::string& path)
{
    return IsDvdFileEncrypted(path) || IsBluRayFileEncrypted(path)
               ? LFormat("\"%s\" is copy protected. Most players can't show a copy of it.", path)
               : std::string();
}
