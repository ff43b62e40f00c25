/*
 * Loads and saves pictures in files and in memory. The paths for loading meet in
 * DispatchImageLoad, which settles the format by the first bytes and calls its decoder; those for
 * saving meet in DispatchImageSave, which goes by the type alone. LoadImageFile and SaveImageFile
 * add what a file on disk needs: checks of the name, opening, locking or replacing, and a message
 * for each failure. The short functions at the end run the same code with an LNullTaskProgress and
 * reduce the result to a number or a bool.
 */
#include "image/files/image_files.h"

#include "foundation/files/file.h"
#include "foundation/files/file_locks.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/system/components.h"
#include "foundation/texts/text_utilities.h"
#include "image/files/decoders.h"
#include "image/files/encoders.h"
#include "image/files/streams.h"

#include <cstring>
#include <optional>

using enum LTaskResult;

static LTaskResult Fail(
    LTaskProgress& progress, std::string_view message, const std::string& path, std::string_view reason = {})
{
    // The reason follows the path after a colon, or the line ends with the path. The result is
    // always Failed, so that callers can show and return in one statement.
    progress.ShowErrorF("%s\n\n%s%s%s", message, path, reason.empty() ? "" : ": ", reason);
    return Failed;
}

// Why nothing here can read or write such pictures; empty when something can.
static std::string ExplainMissingLibrary(ImageFileType type)
{
    // These formats depend on a component that may not be installed. Loading and saving ask only
    // after a failure, to give a better reason than a damaged file.
    switch (type) {
    case ImageFileType::CameraRaw:
        return LExplainMissingComponent("raw");
    case ImageFileType::HEIF:
        return LExplainMissingComponent("heif");
    case ImageFileType::TIFF:
        return LExplainMissingComponent("tiff");
    default:
        return "";
    }
}

static LTaskResult Decode(LTaskProgress& progress, ImageFileType type, ImageDecodeRequest& request)
{
    switch (type) {
    case ImageFileType::BMP:
        return DecodeBmp(progress, request);
    case ImageFileType::CameraRaw:
        return DecodeCameraRaw(progress, request);
    case ImageFileType::HEIF:
        return DecodeHeif(progress, request);
    case ImageFileType::ICO:
        return DecodeIco(progress, request);
    case ImageFileType::JPEG:
        return DecodeJpeg(progress, request);
    case ImageFileType::PCX:
        return DecodePcx(progress, request);
    case ImageFileType::PNG:
        return DecodePng(progress, request);
    case ImageFileType::PNM:
        return DecodePnm(progress, request);
    case ImageFileType::PSD:
        return DecodePsd(progress, request);
    case ImageFileType::RAS:
        return DecodeRas(progress, request);
    case ImageFileType::TGA:
        return DecodeTga(progress, request);
    case ImageFileType::TIFF:
        return DecodeTiff(progress, request);
    case ImageFileType::WBMP:
        return DecodeWbmp(progress, request);
    // These two have no decoder. A type that CanLoadImageType accepts needs a case above.
    case ImageFileType::SVG:
    case ImageFileType::Unknown:
        break;
    }
    return Failed;
}

static LTaskResult DispatchImageLoad(LTaskProgress& progress, ImageFileType type, ImageDecodeRequest& request)
{
    if (progress.IsCancelled())
        return Cancelled;
    char start[kImageFileStart];
    // A file may be shorter than this, so only the bytes that were really read are compared. The
    // source must go back to 0 afterwards, because decoders start with the header.
    const size_t size = request.source.read(start, sizeof start);
    request.source.seek(0);
    type = ImageFileTypeFromContent({start, size}, type);
    const LTaskResult result = Decode(progress, type, request);
    // A decoder that reports success without a usable picture counts as failed.
    if (result == Done && request.destination.IsValid())
        return Done;
    // A missing component outweighs whatever reason the decoder left.
    if (const std::string missing = ExplainMissingLibrary(type); !missing.empty())
        request.reason = missing;
    // Half a picture must not be taken for a whole one.
    request.destination.Clear();
    return result == Cancelled ? Cancelled : Failed;
}

static LTaskResult Encode(LTaskProgress& progress, ImageFileType type, const ImageEncodeRequest& request)
{
    switch (type) {
    case ImageFileType::BMP:
        return EncodeBmp(progress, request);
    case ImageFileType::HEIF:
        return EncodeHeif(progress, request);
    case ImageFileType::ICO:
        return EncodeIco(progress, request);
    case ImageFileType::JPEG:
        return EncodeJpeg(progress, request);
    case ImageFileType::PCX:
        return EncodePcx(progress, request);
    case ImageFileType::PNG:
        return EncodePng(progress, request);
    case ImageFileType::PNM:
        return EncodePnm(progress, request);
    case ImageFileType::PSD:
        return EncodePsd(progress, request);
    case ImageFileType::RAS:
        return EncodeRas(progress, request);
    case ImageFileType::SVG:
        return EncodeSvg(progress, request);
    case ImageFileType::TGA:
        return EncodeTga(progress, request);
    case ImageFileType::TIFF:
        return EncodeTiff(progress, request);
    case ImageFileType::WBMP:
        return EncodeWbmp(progress, request);
    // These two have no encoder. A type that CanSaveImageType accepts needs a case above.
    case ImageFileType::CameraRaw:
    case ImageFileType::Unknown:
        break;
    }
    return Failed;
}

static LTaskResult DispatchImageSave(LTaskProgress& progress, ImageFileType type, const ImageEncodeRequest& request)
{
    return request.image.IsValid() ? Encode(progress, type, request) : Failed;
}

// Answers null, or why it can't be read. A named pipe would keep us waiting for somebody who writes.
static const char* OpenForReading(LBufferedFile& file, const std::string& path, uint32_t lock_time)
{
    // The answer may point into the buffer of strerror, so it has to be used before the next such
    // call.
    const int descriptor = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    file.Attach(descriptor);
    if (descriptor < 0)
        return strerror(errno);
    if (file.Size() < 0)
        return "it is no file";
    // A shared lock lets other readers in and keeps out only those who want the file for
    // themselves.
    if (LLockFile(descriptor, LOCK_SH, lock_time))
        return nullptr;
    // EWOULDBLOCK means that somebody else still held the lock, which deserves a clearer text than
    // the one of the system.
    return errno == EWOULDBLOCK ? "another program is writing it" : strerror(errno);
}

LTaskResult LoadImageFile(LTaskProgress& progress, ImageLoadRequest& request)
{
    // Cleared before the first return, so that a failed or cancelled load leaves neither an old
    // picture nor an old depth.
    request.bitsPerPixel = 0;
    request.destination.Clear();
    if (progress.IsCancelled())
        return Cancelled;
    constexpr size_t kShownCharacters = 40;
    progress.SetTextF(0, "Loading %s", LEllipsizeMiddle(LGetFileNameFromPath(request.path), kShownCharacters));

    if (!LFileExists(request.path))
        return Fail(progress, "The file could not be found.", request.path);
    const ImageFileType type = ImageFileTypeFromPath(request.path);
    if (type == ImageFileType::Unknown)
        return Fail(progress, "The file type is not recognized.", request.path);
    // The filter sees the type by name. When the content turns out to be another format, it is not
    // asked again.
    if (request.filter && !request.filter(type))
        return Fail(progress, "The file format is not supported.", request.path);
    LBufferedFile file;
    if (const char* reason = OpenForReading(file, request.path, request.lockTime))
        return Fail(progress, "The file could not be opened.", request.path, reason);

    progress.SetProgress(0.1);
    // Opening counts as the first tenth. A decoder that is half done shows as 0.1 + 0.9 * 0.5 =
    // 0.55.
    LSubTaskProgress decoding(progress, 0.1, 0.9);
    LFileReader source(file);
    ImageDecodeRequest job{source, request.destination};
    const LTaskResult result = DispatchImageLoad(decoding, type, job);
    if (result == Cancelled)
        return Cancelled;
    // Asked before the result, because even a decoder that reports Done may have met a read error.
    if (file.Error() != 0) {
        request.destination.Clear(); // some decoders take it for the end of the file
        job.reason = strerror(file.Error());
    } else if (result == Done) {
        request.bitsPerPixel = job.bitsPerPixel;
        return Done;
    }
    return Fail(progress, "The image could not be loaded.", request.path, job.reason);
}

LTaskResult SaveImageFile(LTaskProgress& progress, const ImageSaveRequest& request)
{
    progress.SetTextF(0, "Saving %s", LGetFileNameFromPath(request.path));
    const ImageFileType type = ImageFileTypeFromPath(request.path);
    if (type == ImageFileType::Unknown)
        return Fail(progress, "The file type is not recognized.", request.path);
    if (request.filter && !request.filter(type))
        return Fail(progress, "The file format is not supported.", request.path);

    // Stays empty when LReplaceFile never calls the function below, which is how a file that could
    // not be opened is told from one that could not be encoded.
    std::optional<LTaskResult> encoded;
    int write_error = 0;
    const bool replaced = LReplaceFile(request.path, [&](LFile& file) {
        LSubTaskProgress encoding(progress, 0, 1);
        LFileWriter output(file);
        encoded = DispatchImageSave(encoding, type, {request.image, request.options, output});
        // Kept here because the file is within reach only inside this function.
        write_error = file.Error();
        // Anything but Done answers false, so that LReplaceFile learns that the new content is
        // incomplete.
        return *encoded == Done;
    });
    if (!encoded)
        return Fail(progress, "The file could not be opened.", request.path, strerror(errno));
    if (*encoded == Failed) {
        const std::string missing = ExplainMissingLibrary(type);
        // The most certain reason comes first: an error while writing, then a missing component,
        // and only then the format itself. The chosen text is a temporary string that lives until
        // Fail has returned.
        return Fail(progress, "The image could not be saved", request.path,
            write_error != 0   ? strerror(write_error)
            : !missing.empty() ? missing
                               : "this kind of file cannot hold it");
    }
    // The encoder was content, but the finished file did not take its place. A cancelled save
    // passes by both messages and is returned silently.
    if (*encoded == Done && !replaced)
        return Fail(progress, "File could not be written.", request.path, strerror(errno));
    return *encoded;
}

// Answers the depth in the file, not that of the buffer: an icon with 4 bits gives 4 although the
// picture is BGRA32. 0 means that nothing was loaded; the reason is not passed on.
int LoadFromFile(LImageBuffer& image, const std::string& path, uint32_t lock_time)
{
    LNullTaskProgress progress;
    ImageLoadRequest request{path, image, lock_time};
    return LoadImageFile(progress, request) == Done ? request.bitsPerPixel : 0;
}

// The type stands in for a file name: data that starts like a JPEG is decoded as one whatever the
// type says, while a format without a signature, such as TGA, needs the right type. The data is
// read in place and must stay valid during the call.
int LoadFromMemory(LImageBuffer& image, std::span<const uint8_t> data, ImageFileType type)
{
    LNullTaskProgress progress;
    LMemoryReader source(data);
    ImageDecodeRequest request{source, image};
    return DispatchImageLoad(progress, type, request) == Done ? request.bitsPerPixel : 0;
}

// Judges by the name alone; the file is not opened and need not exist.
bool CanLoadFile(std::string_view path)
{
    return CanLoadImageType(ImageFileTypeFromPath(path));
}

bool SaveToFile(const LImageBuffer& image, const std::string& path, const ImageSaveOptions& options)
{
    LNullTaskProgress progress;
    return SaveImageFile(progress, {image, path, options}) == Done;
}

bool SaveToMemory(const LImageBuffer& image, LMemoryStream& out, ImageFileType type, const ImageSaveOptions& options)
{
    // Tested before out is emptied, so a type that can't be saved leaves the old content alone.
    // After a later failure out may hold part of a file.
    if (!CanSaveImageType(type))
        return false;
    out = {};
    LNullTaskProgress progress;
    LMemoryWriter output(out);
    return DispatchImageSave(progress, type, {image, options, output}) == Done;
}
