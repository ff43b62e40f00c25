#include "discrec/writejobs/image_source.h"

#include "discrec/filesystems/source_file.h"
#include "foundation/files/file.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <cstring>
#include <sys/stat.h>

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
        if (unreadable.empty())
            return true;
        error = BurnErrorCode(kFileUnreadable, "nothing was written");
        AddErrors(error.entries, kFileUnreadable, notes);
        return false;
    }

    int64_t BlockCount() const override { return m_image.SectorCount(); }
    bool IsSource(const std::string& path) const override { return m_image.IsSource(path); }
    std::string FindFileOn(uint64_t device) const override { return m_image.FindFileOn(device); }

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

class ImageFileSource : public ImageSource {
public:
    bool Open(const std::string& path)
    {
        if (!m_file.Open(path) || fstat(m_file.Descriptor(), &m_status) != 0)
            return false;
        m_size = m_file.Size();
        m_path = path;
        return m_size > 0;
    }
    int Error() const { return m_file.Error(); }

    int64_t BlockCount() const override { return (m_size + platform::kDataBlock - 1) / platform::kDataBlock; }

    bool IsSource(const std::string& path) const override
    {
        struct stat status;
        return stat(path.c_str(), &status) == 0 && status.st_dev == m_status.st_dev && status.st_ino == m_status.st_ino;
    }
    std::string FindFileOn(uint64_t device) const override
    {
        return m_status.st_dev == device ? m_path : std::string();
    }

    void Write(ImageOutput& out) override
    {
        for (int64_t done = 0, count; done < m_size; done += count) {
            const std::span<char> room = out.Room();
            if (room.empty())
                return;
            const size_t wanted = size_t(std::min<int64_t>(int64_t(room.size()), m_size - done));
            count = int64_t(m_file.Read(room.data(), wanted));
            out.Advance(size_t(count));
            m_is_cut = size_t(count) < wanted;
            if (m_is_cut)
                return;
        }
        out.FillSector();
        m_has_changed = HasChanged(m_file.Descriptor(), m_status);
    }

    std::vector<BurnErrorEntry> Errors() const override
    {
        if (m_has_changed)
            return {{kFileChanged, m_path, {}}};
        if (!m_is_cut)
            return {};
        const char* reason = m_file.Error() ? strerror(m_file.Error()) : "it has become shorter";
        return {{kImageNotRead, LFormat("%s: %s", m_path, reason), {}}};
    }

private:
    LFile m_file;
    std::string m_path;
    int64_t m_size = 0;
    struct stat m_status = {}; // when it was opened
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
    auto source = std::make_shared<ImageFileSource>();
    if (source->Open(path))
        return source;
    error = BurnErrorCode(
        kImageNotRead, LFormat("%s: %s", path, source->Error() ? strerror(source->Error()) : "the file is empty"));
    return nullptr;
}
