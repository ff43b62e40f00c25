/*
 * Writes the picture to a temporary folder, has a Python script draw the same scene there and lets
 * ImageMagick count the pixels that differ beyond a tolerance of 10%.
 */
#include "support/cairo.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <fstream>

int PixelsUnlikeCairo(const std::string& scene, std::span<const std::byte> picture)
{
    const TemporaryFolder folder;
    const std::string ours = folder.Path() + "/ours.bgra", cairo = folder.Path() + "/cairo.bgra";
    // The unnamed stream closes with this statement, so the file is complete before compare reads
    // it.
    std::ofstream(ours, std::ios::binary).write(reinterpret_cast<const char*>(picture.data()), std::ssize(picture));
    // compare answers 1 when the pictures differ at all.
    const std::string count = OutputOf("/usr/bin/python3 " SUPPORT_FOLDER "/cairo_scenes.py " + scene + " " + cairo +
                                       " && { compare -metric AE -fuzz 10% -size 100x100 -depth 8 " + ours + " " +
                                       cairo + " null: 2>&1 || [ $? = 1 ]; }");
    return int(std::stod(count));
}
