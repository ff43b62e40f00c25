#pragma once

#include "foundation/files/file.h"
#include "sound/pcm_samples.h"
#include "sound/seekable_source.h"

#include <optional>
#include <vector>

// Whether a header's number can be the size of what follows. Who writes to a pipe can't go back to it, and who has
// crashed didn't: they leave nothing there, or one of the largest numbers of 31 or 32 bits.
bool LIsToldSize(int64_t byte_count);

// A header has 32 bits for the size of what follows. Of a larger one they hold only the rest.
int64_t LFindWholeSize(int64_t told, int64_t there);

// Samples that a file holds one after the other, from where it stands.
class LPcmFileSource : public LSeekableSource {
public:
    // Without a length the sound goes on to the end of the file, also when that grows.
    LPcmFileSource(
        LFile file, int32_t sample_rate, uint8_t channels, LPcmFormat format, std::optional<int64_t> byte_count = {});

    LSoundTime GetLength() const override;

protected:
    // Of the sound's data; fewer at its end.
    virtual size_t ReadData(int64_t offset, void* out, size_t byte_count);
    virtual int64_t DataSize() const;

    LFile m_file;
    int64_t m_data_start;

private:
    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;
    int64_t BytesInFile() const;

    std::optional<int64_t> m_byte_count;
    LPcmFormat m_format;
    int m_frame_size;
    std::vector<uint8_t> m_bytes;
};
