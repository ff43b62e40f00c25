/*
 * Lets command-line programs, mainly ImageMagick, act as the judge of our own reading and writing.
 * Pixels pass between them and us as raw BGRA bytes, by a file on the way out and by the command's
 * output on the way back. Tests usually paint a scene, have it written, read it by both sides and
 * compare the results.
 */
#include "judge.h"

#include "foundation/files/file.h"
#include "foundation/texts/format.h"
#include "image/buffers/pixel_iterator.h"
#include "support/command.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <sstream>

#include <gtest/gtest.h>

std::string ReadBytes(const std::string& path)
{
    std::string bytes;
    EXPECT_TRUE(LReadFileBytes(path, bytes)) << path;
    return bytes;
}

void WriteBytes(const std::string& path, std::string_view bytes)
{
    std::ofstream(path, std::ios::binary) << bytes;
}

void ReadByOthers(LImageBuffer& image, const std::string& path)
{
    image.Clear();
    std::string file = path + (path.ends_with(".psd") ? "[-1]" : "[0]");
    if (path.ends_with(".heic")) { // whose alpha ImageMagick leaves out
        file = path + ".png";
        OutputOf("heif-convert '" + path + "' '" + file + "'");
    }
    // The output is a line such as "97 53", then the pixels, here 4 * 97 * 53 = 20,564 bytes.
    // Pixels may contain newlines as well, so only the first one counts. If there is no output,
    // the width stays 0 and the ASSERT below ends it.
    const std::string output = OutputOf(
        "convert '" + file + "' -auto-orient -colorspace sRGB -depth 8 -format '%w %h\\n' -write info:- bgra:-");
    const size_t pixels = output.find('\n') + 1;
    int width = 0;
    int height = 0;
    std::istringstream(output) >> width >> height;
    ASSERT_GT(width, 0) << path;
    ASSERT_EQ(output.size() - pixels, 4u * width * height) << path;
    image.Create({LPixelFormat::BGRA32, width, height});
    // One copy is enough because rows of four-byte pixels need no padding.
    std::memcpy(image.GetData(), output.data() + pixels, output.size() - pixels);
}

void WriteByOthers(const LImageBuffer& image, const std::string& path, const std::string& options)
{
    LImageBuffer pixels({LPixelFormat::BGRA32, image.GetWidth(), image.GetHeight()});
    ASSERT_TRUE(pixels.ConvertFrom(image));
    const std::string raw = path + ".bgra";
    WriteBytes(raw, {reinterpret_cast<const char*>(pixels.GetData()), pixels.GetFormat().GetByteSize()});
    // Raw pixels have no header, so size and depth must be told. The options stay unquoted to be
    // split into words.
    OutputOf(
        LFormat("convert -size %dx%d -depth 8 '%s' %s '%s'", image.GetWidth(), image.GetHeight(), raw, options, path));
    std::remove(raw.c_str());
}

int LargestDifference(const LImageBuffer& a, const LImageBuffer& b)
{
    if (!a.IsValid() || !b.IsValid() || !a.GetFormat().IsSameSize(b.GetFormat()))
        return 256;
    int largest = 0;
    LImagePixelReader reader_a(a);
    LImagePixelReader reader_b(b);
    for (; reader_a.HasMore(); reader_a.Next(), reader_b.Next()) {
        const uint32_t pixel_a = reader_a.ReadPixel();
        const uint32_t pixel_b = reader_b.ReadPixel();
        // If only one of them is invisible, the difference in alpha still counts.
        const bool is_invisible = pixel_a >> 24 == 0 && pixel_b >> 24 == 0;
        for (int shift = 0; shift < 32 && !is_invisible; shift += 8)
            largest = std::max(largest, std::abs(int(pixel_a >> shift & 255) - int(pixel_b >> shift & 255)));
    }
    return largest;
}

void PaintScene(LImageBuffer& image, LPixelFormat format, int width, int height)
{
    ASSERT_TRUE(image.Create({format, width, height}));
    LImagePixelWriter writer(image);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x, writer.Next()) {
            // Falls from 255 at the left to no less than 56, so no pixel is invisible and
            // LargestDifference compares all colours.
            const uint32_t alpha = 255 - 200 * x / width;
            const uint32_t red = 255 * x / width;
            const uint32_t green = 255 * y / height;
            const uint32_t blue = x < width / 2 && y < height / 3 ? 250 : 30;
            writer.WritePixel(alpha << 24 | red << 16 | green << 8 | blue);
        }
    }
}
