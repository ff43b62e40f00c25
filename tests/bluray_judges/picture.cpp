#include "picture.h"

#include <cstdio>
#include <unistd.h>

namespace {

// Runs a shell line that has no outside text in it but what the caller has quoted, and returns what it prints.
std::string run(const std::string& line, const void* input, size_t size)
{
    FILE* const file = std::tmpfile();
    std::fwrite(input, 1, size, file);
    std::fflush(file);
    std::rewind(file);
    FILE* const pipe = popen((line + " </dev/fd/" + std::to_string(fileno(file)) + " 2>/dev/null").c_str(), "r");
    std::string output(1 << 16, '\0');
    output.resize(std::fread(output.data(), 1, output.size(), pipe));
    pclose(pipe);
    std::fclose(file);
    return output;
}

std::string quoted(const std::string& text)
{
    std::string out = "'";
    for (const char c : text)
        out += c == '\'' ? "'\\''" : std::string(1, c);
    return out + "'";
}

} // namespace

std::string colour_of_first_picture(const std::vector<uint8_t>& clip)
{
    const std::string pixel =
        run("ffmpeg -v quiet -f mpegts -i - -frames:v 1 -vf scale=1:1 -pix_fmt rgb24 -f rawvideo -", clip.data(),
            clip.size());
    if (pixel.size() != 3)
        return "";
    char text[8];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", uint8_t(pixel[0]), uint8_t(pixel[1]), uint8_t(pixel[2]));
    return text;
}

bool write_png(const std::string& path, const std::vector<uint32_t>& pixels, int width, int height)
{
    const std::string size = std::to_string(width) + "x" + std::to_string(height);
    run("ffmpeg -v quiet -y -f rawvideo -pix_fmt bgra -s " + size + " -i - -frames:v 1 " + quoted(path), pixels.data(),
        pixels.size() * sizeof pixels[0]);
    return access(path.c_str(), R_OK) == 0;
}
