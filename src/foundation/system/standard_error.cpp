#include "foundation/system/standard_error.h"

#include <cstdio>
#include <string>
#include <unistd.h>

static std::string WithoutControls(std::string_view text)
{
    std::string shown;
    for (size_t i = 0; i < text.size(); i++) {
        const auto byte = uint8_t(text[i]);
        // Some have two bytes.
        const bool is_late = byte == 0xC2 && i + 1 < text.size() && uint8_t(text[i + 1]) < 0xA0;
        const bool is_control = (byte < ' ' && byte != '\n') || byte == 0x7F || is_late;
        shown += is_control ? '?' : text[i];
        i += is_late;
    }
    return shown;
}

void LPrintError(std::string_view text)
{
    const std::string line = (isatty(STDERR_FILENO) ? WithoutControls(text) : std::string(text)) + '\n';
    fwrite(line.data(), 1, line.size(), stderr);
}
