/*
 * Supplies the blocks of a disc from a planned file system tree or from an existing image file.
 * The Open functions answer a source that is ready to be read, or null with a reason. StartReading
 * runs its Write on the thread of a stream that shares the source, and ErrorsOfSource lets that
 * stream finish before it asks for Errors. The order matters: Write fills the fields that Errors
 * reads, and no lock protects them.
 */
#include "discrec/writejobs/image_source.h"

#include "discrec/filesystems/source_file.h"
#include "discrec/writejobs/last_session.h"
#include "foundation/files/file.h"
#include "foundation/threads/detached_thread.h"
#include "platform/optical/disc_reader.h"

#include <cstring>
#include <optional>

namespace {

void AddErrors(std::vector<BurnErrorEntry>& errors, int code, const DiscImageNotes& notes)
{
    for (const std::string& note : notes)
        errors.push_back({code, note, {}});
}

class TreeSource : public ImageSource {
public:
    bool Plan(LTaskProgress& progress, const LAbstractFileSystem& tree, const DiscImageSettings& settings,
        std::vector<const LFileSystemNode*>& unreadable, BurnErrorCode& error)
    {
        DiscImageNotes notes;
        LTaskResult result = m_image.Plan(progress, tree, settings, notes);
        if (result == LTaskResult::Cancelled)
            error = kCanceled;
        else if (result == LTaskResult::Failed)
            error = BurnErrorCode(kDoesNotFit, notes.empty() ? "" : notes.back());
        if (result != LTaskResult::Done)
            return false;
        unreadable = m_image.UnreadableFiles();
        // A plan that succeeded is still refused when a single file can't be read; each note
        // becomes an entry of the error.
        if (unreadable.empty())
            return true;
        error = BurnErrorCode(kFileUnreadable, "nothing was written");
        AddErrors(error.entries, kFileUnreadable, notes);
        return false;
    }

    int64_t BlockCount() const override { return m_image.SectorCount(); }
    bool IsSource(const std::string& path) const override { return m_image.IsSource(path); }
    std::string FindFileOn(uint64_t device) const override { return m_image.FindFileOn(device); }

    // Damaged files don't show in a return value here: they gather in m_damaged, and Errors tells
    // them afterwards.
    void Write(ImageOutput& out) override { m_image.Write(out, m_damaged); }

    std::vector<BurnErrorEntry> Errors() const override
    {
        std::vector<BurnErrorEntry> errors;
        AddErrors(errors, kFileUnreadable, m_damaged.unreadable);
        AddErrors(errors, kFileChanged, m_damaged.changed);
        return errors;
    }

    std::vector<BurnErrorEntry> Remarks() const override
    {
        std::vector<BurnErrorEntry> remarks;
        AddErrors(remarks, kNameChanged, m_image.ChangedNames());
        return remarks;
    }

private:
    DiscImage m_image;
    DamagedFiles m_damaged;
};

// Images by other programs end where their disc did.
std::optional<MovedSector> FindLastSectorOfFile(const std::string& path, int64_t block_count)
{
    LFile image = LOpenToRead(path);
    const auto read = [&image](uint32_t first, uint32_t count) {
        // Widened before the multiplication, because an offset in bytes may not fit into 32 bits.
        return image.ReadAt(int64_t(first) * platform::kDataBlock, size_t(count) * platform::kDataBlock);
    };
    return FindLastSectorAgain(read, block_count);
}

class ImageFileSource : public ImageSource {
public:
    // The members are initialised in the order of their declaration, and each needs the one
    // before: the size comes from the open file, the moved sector from the size.
    explicit ImageFileSource(const std::string& path)
        : m_path(path)
        , m_file(path)
        , m_size(m_file.Size())
        , m_last_again(FindLastSectorOfFile(path, int64_t(SectorsFor(m_size))))
    {
    }

    const char* ReasonWhenEmpty() const
    {
        return m_file.Error() ? strerror(m_file.Error()) : m_file ? "the file is empty" : "it is no file";
    }

    int64_t BlockCount() const override
    {
        // An image of 100 sectors whose last one must be repeated gets it again as number 127, the
        // end of a unit of 32, so the count is 128.
        return m_last_again ? m_last_again->number + 1 : int64_t(SectorsFor(m_size));
    }
    bool IsSource(const std::string& path) const override { return m_file.IsAt(path); }
    std::string FindFileOn(uint64_t device) const override
    {
        return m_file.Device() == device ? m_path : std::string();
    }

    void Write(ImageOutput& out) override
    {
        if (m_file.Write(out, m_size, true) < m_size) {
            // A short write is the file's fault only if the output wasn't stopped from the other
            // side.
            m_is_cut = !out.IsStopped();
            return;
        }
        // The size of the file need not be a multiple of a sector, but what follows has to start
        // at one.
        out.FillSector();
        if (m_last_again) {
            // In the example of 100 sectors this fills numbers 100 to 126 before the copy is
            // written as 127.
            out.FillTo(uint32_t(m_last_again->number));
            out.Write(m_last_again->content);
        }
        // Asked after the last byte, so that a change during the reading is noticed too.
        m_has_changed = m_file.HasChanged();
    }

    std::vector<BurnErrorEntry> Errors() const override
    {
        // Write sets at most one of the two flags, since it returns early when the file is cut.
        if (m_has_changed)
            return {{kFileChanged, m_path, {}}};
        if (!m_is_cut)
            return {};
        const char* reason = m_file.Error() ? strerror(m_file.Error()) : "it has become shorter";
        return {{kImageNotRead, LFormat("%s: %s", m_path, reason), {}}};
    }

private:
    const std::string m_path;
    SourceFile m_file;
    const uint64_t m_size;
    const std::optional<MovedSector> m_last_again;
    bool m_is_cut = false;
    bool m_has_changed = false;
};

} // namespace

std::shared_ptr<ImageSource> OpenTreeSource(LTaskProgress& progress, const LAbstractFileSystem& tree,
    const DiscImageSettings& settings, std::vector<const LFileSystemNode*>& unreadable, BurnErrorCode& error)
{
    auto source = std::make_shared<TreeSource>();
    if (!source->Plan(progress, tree, settings, unreadable, error))
        return nullptr;
    return source;
}

std::shared_ptr<ImageSource> OpenImageFileSource(const std::string& path, BurnErrorCode& error)
{
    auto source = std::make_shared<ImageFileSource>(path);
    if (source->BlockCount() > 0)
        return source;
    error = BurnErrorCode(kImageNotRead, LFormat("%s: %s", path, source->ReasonWhenEmpty()));
    return nullptr;
}

std::shared_ptr<DiscImageStream> StartReading(std::shared_ptr<ImageSource> source)
{
    // The lambda owns a share of the source, so a thread left to itself still has it when all
    // others have let go. LLeaveThread is the deleter and takes the place of a plain delete.
    return {
        new DiscImageStream([source = std::move(source)](ImageOutput& out) { source->Write(out); }), LLeaveThread()};
}

std::vector<BurnErrorEntry> ErrorsOfSource(LTaskProgress& progress, const ImageSource& source, DiscImageStream& stream)
{
    // Without a finished stream, Write may still be changing the lists of errors on its thread, so
    // the source isn't asked.
    if (!stream.Finish(progress))
        return {{kFileUnreadable, "The folder of the last files doesn't answer. Do not rely on them.", {}}};
    return source.Errors();
}
