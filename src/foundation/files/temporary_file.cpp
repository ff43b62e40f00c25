/*
 * Creates a file in the temporary folder and removes its name at once, while the open descriptor
 * keeps the content.
 */
#include "foundation/files/temporary_file.h"

#include "foundation/files/standard_folders.h"

#include <cstdlib>
#include <unistd.h>

LFile LCreateTemporaryFile()
{
    LFile file;
    std::string path = LGetTempFolder() + "/0XXXXXX";
    file.Attach(mkostemp(path.data(), O_CLOEXEC));
    if (file.IsOpen())
        unlink(path.c_str());
    return file;
}
