/*
 * Lets the Netpbm converters write one picture in several formats and checks that LoadFromFile
 * gives back the same pixels. They all read the same PPM with 200 colours, and no difference from
 * it is allowed.
 */
#include "image/files/image_files.h"
#include "judge.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

// Netpbm writes variants that ImageMagick doesn't know.
TEST(ImageFiles, LoadsWhatNetpbmWrites)
{
    struct {
        const char* name;
        const char* command; // makes the file of a picture with 200 colours
    } const cases[] = {
        {"of-os2.bmp", "ppmtobmp -os2"},
        {"of-windows.bmp", "ppmtobmp -windows"},
        {"palette.pcx", "ppmtopcx -packed"},
        {"plain.ras", "pnmtorast -standard"},
        {"runs.ras", "pnmtorast -rle"},
        {"palette.tga", "pamtotga -cmap -norle"},
        {"runs.tga", "pamtotga -rgb"},
        {"icon.ico", "ppmtowinicon"},
    };
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGRA32, 97, 53);
    // A palette of one byte per pixel holds at most 256 colours, so the scene is reduced to 200
    // and then read back. The reduced picture, not the painted one, is what the loaded files are
    // compared with.
    WriteByOthers(scene, folder / "scene.ppm", "-alpha off -colors 200");
    ReadByOthers(scene, folder / "scene.ppm");
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        const std::string path = folder / one.name;
        OutputOf(std::string(one.command) + " -quiet '" + (folder / "scene.ppm") + "' > '" + path + "'");
        LImageBuffer loaded;
        EXPECT_GT(LoadFromFile(loaded, path), 0);
        EXPECT_EQ(LargestDifference(loaded, scene), 0);
    }
}
