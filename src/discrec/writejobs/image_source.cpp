#include "discrec/writejobs/image_source.h"

#include "discrec/filesystems/disc_image_stream.h"
#include "discrec/filesystems/image_file.h"
#include "discrec/filesystems/source_file.h"
#include "foundation/files/file.h"
#include "platform/base/files.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <cstring>
#include <optional>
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

    bool Read(std::span<uint8_t> out) override
    {
        if (!m_stream)
            m_stream.emplace(m_image);
        LNullTaskProgress progress;
        while (!out.empty()) {
            if (m_part.empty() && (m_stream->Next(progress, m_part) != LTaskResult::Done || m_part.empty()))
                return false;
            size_t count = std::min(out.size(), m_part.size());
            memcpy(out.data(), m_part.data(), count);
            out = out.subspan(count);
            m_part = m_part.subspan(count);
        }
        return true;
    }

    LTaskResult WriteTo(LTaskProgress& progress, int file) override
    {
        return WriteImageFile(progress, m_image, file, m_damaged);
    }

    std::vector<BurnErrorEntry> Errors() override
    {
        const DamagedFiles& damaged = m_stream ? m_stream->Finish() : m_damaged;
        std::vector<BurnErrorEntry> errors;
        AddErrors(errors, kFileUnreadable, damaged.unreadable);
        AddErrors(errors, kFileChanged, damaged.changed);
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
    DamagedFiles m_damaged; // by WriteTo; the stream has its own
    std::optional<DiscImageStream> m_stream;
    std::span<const char> m_part; // what the stream gave and nobody has taken yet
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

    bool Read(std::span<uint8_t> out) override
    {
        size_t wanted = size_t(std::min<int64_t>(int64_t(out.size()), m_size - m_position));
        size_t count = m_file.Read(out.data(), wanted);
        std::fill(out.begin() + count, out.end(), 0);
        m_position += count;
        m_is_cut = count < wanted;
        if (m_position == m_size)
            m_has_changed = HasChanged(m_file.Descriptor(), m_status);
        return !m_is_cut;
    }

    LTaskResult WriteTo(LTaskProgress& progress, int file) override
    {
        const int64_t size = BlockCount() * platform::kDataBlock;
        std::vector<uint8_t> part(256 * 1024);
        for (int64_t done = 0; done < size; done += int64_t(part.size())) {
            if (progress.IsCancelled())
                return LTaskResult::Cancelled;
            part.resize(size_t(std::min<int64_t>(int64_t(part.size()), size - done)));
            if (!Read(part) || !platform::writeAll(file, {reinterpret_cast<const char*>(part.data()), part.size()}))
                return LTaskResult::Failed;
            progress.SetProgress(double(done) / double(size));
        }
        return LTaskResult::Done;
    }

    std::vector<BurnErrorEntry> Errors() override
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
    int64_t m_position = 0;
    struct stat m_status = {}; // when it was opened
    bool m_is_cut = false;
    bool m_has_changed = false;
};

} // namespace

std::unique_ptr<ImageSource> OpenTreeSource(LTaskProgress& progress, const LAbstractFileSystem& tree,
    const DiscImageSettings& settings, std::vector<const LFileSystemNode*>& unreadable, BurnErrorCode& error)
{
    auto source = std::make_unique<TreeSource>();
    if (!source->Plan(progress, tree, settings, unreadable, error))
        return nullptr;
    return source;
}

std::unique_ptr<ImageSource> OpenImageFileSource(const std::string& path, BurnErrorCode& error)
{
    auto source = std::make_unique<ImageFileSource>();
    if (source->Open(path))
        return source;
    error = BurnErrorCode(
        kImageNotRead, LFormat("%s: %s", path, source->Error() ? strerror(source->Error()) : "the file is empty"));
    return nullptr;
}
