/*
 * Finds out the format of an image file, from its name by a table of extensions and from its first
 * bytes by a table of signatures. The name comes first and the bytes may overrule it; formats
 * without a signature depend on the name alone. The list of patterns for file panels comes from
 * the same extension table, so a new extension has to be added in one place only.
 */
#include "image/files/image_file_type.h"

#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

using namespace std::literals;
using enum ImageFileType;

namespace {

constexpr struct {
    std::string_view extension;
    ImageFileType type;
} kExtensions[] = {
    {".bmp", BMP},
    {".dng", CameraRaw},
    {".heic", HEIF},
    {".heif", HEIF},
    {".ico", ICO},
    {".jpg", JPEG},
    {".jpeg", JPEG},
    {".jpe", JPEG},
    {".jfif", JPEG},
    {".pcx", PCX},
    {".png", PNG},
    {".pnm", PNM},
    {".pbm", PNM},
    {".pgm", PNM},
    {".ppm", PNM},
    {".psd", PSD},
    {".ras", RAS},
    {".raw", CameraRaw},
    {".cr2", CameraRaw},
    {".crw", CameraRaw},
    {".erf", CameraRaw},
    {".raf", CameraRaw},
    {".dcr", CameraRaw},
    {".kdc", CameraRaw},
    {".mos", CameraRaw},
    {".mrw", CameraRaw},
    {".nef", CameraRaw},
    {".nrw", CameraRaw},
    {".orf", CameraRaw},
    {".rw2", CameraRaw},
    {".pef", CameraRaw},
    {".ptx", CameraRaw},
    {".srw", CameraRaw},
    {".arw", CameraRaw},
    {".srf", CameraRaw},
    {".sr2", CameraRaw},
    {".svg", SVG},
    {".tga", TGA},
    {".tif", TIFF},
    {".tiff", TIFF},
    {".wbmp", WBMP},
};

// The texts need the sv suffix because some contain a zero byte: as a plain C string "MM\0*" would
// end after two characters and match far too much.
constexpr struct {
    size_t offset;
    std::string_view text;
    ImageFileType type;
} kSignatures[] = {
    {0, "\xFF\xD8"sv, JPEG},
    {0, "\x89PNG"sv, PNG},
    {0, "II*\0"sv, TIFF},
    {0, "MM\0*"sv, TIFF},
    {0, "II+\0"sv, TIFF},
    {0, "MM\0+"sv, TIFF},
    {4, "ftyp"sv, HEIF},
    {0, "BM"sv, BMP},
};

} // namespace

ImageFileType ImageFileTypeFromPath(std::string_view path)
{
    const std::string extension = LStrToLower(LGetFileExtension(path));
    for (const auto& entry : kExtensions) {
        if (entry.extension == extension)
            return entry.type;
    }
    return Unknown;
}

ImageFileType ImageFileTypeFromContent(std::string_view start, ImageFileType named)
{
    for (const auto& signature : kSignatures) {
        // The size is tested first, because substr throws when the offset lies beyond the end.
        if (start.size() > signature.offset && start.substr(signature.offset).starts_with(signature.text))
            return signature.type == TIFF && named == CameraRaw ? named : signature.type; // raw looks like TIFF
    }
    return named;
}

bool CanLoadImageType(ImageFileType type)
{
    // SVG can be written but not read, and camera raw the other way round. Both answers must agree
    // with the cases in Decode and Encode.
    return type != Unknown && type != SVG;
}

bool CanSaveImageType(ImageFileType type)
{
    return type != Unknown && type != CameraRaw;
}

std::string LoadableImagePatterns()
{
    std::string patterns;
    for (const auto& entry : kExtensions) {
        if (CanLoadImageType(entry.type))
            patterns.append(patterns.empty() ? "*" : ";*").append(entry.extension);
    }
    return patterns;
}
