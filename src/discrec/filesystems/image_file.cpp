#include "discrec/filesystems/image_file.h"

#include "discrec/filesystems/image_output.h"
#include "platform/base/files.h"

#include <array>
#include <cerrno>
#include <fcntl.h>

namespace {

class FileOutput : public ImageOutput {
public:
    FileOutput(LTaskProgress& progress, const DiscImage& image, int file)
        : m_progress(progress), m_image(image), m_file(file)
    {
    }

    std::span<char> Room() override
    {
        if (m_filled == m_buffer.size())
            WriteBuffer();
        return m_result == LTaskResult::Done ? std::span(m_buffer).subspan(m_filled) : std::span<char>();
    }

    void Advance(size_t byte_count) override
    {
        m_position += byte_count;
        m_filled += byte_count;
    }

    LTaskResult Finish()
    {
        WriteBuffer();
        errno = m_error;
        return m_result;
    }

private:
    void WriteBuffer()
    {
        if (m_result != LTaskResult::Done)
            return;
        if (m_progress.IsCancelled()) {
            m_result = LTaskResult::Cancelled;
        } else if (!platform::writeAll(m_file, {m_buffer.data(), m_filled})) {
            m_result = LTaskResult::Failed;
            m_error = errno;
        }
        m_filled = 0;
        StartFlushing();
        m_progress.SetProgress(double(m_position) / double(m_image.ByteCount()));
    }

    // The disk begins while we read on, instead of at the end.
    void StartFlushing()
    {
        constexpr uint64_t kEnoughForTheDisk = 16 << 20;
        if (m_position - m_flushing < kEnoughForTheDisk)
            return;
        sync_file_range(m_file, off_t(m_flushing), off_t(m_position - m_flushing), SYNC_FILE_RANGE_WRITE);
        m_flushing = m_position;
    }

    LTaskProgress& m_progress;
    const DiscImage& m_image;
    int m_file;
    LTaskResult m_result = LTaskResult::Done;
    int m_error = 0;
    uint64_t m_flushing = 0; // up to here
    size_t m_filled = 0;
    std::array<char, 256 * 1024> m_buffer; // small enough to stay in the processor's cache between read and write
};

} // namespace

LTaskResult WriteImageFile(LTaskProgress& progress, const DiscImage& image, int file, DamagedFiles& damaged)
{
    const auto output = std::make_unique<FileOutput>(progress, image, file);
    image.Write(*output, damaged);
    return output->Finish();
}
