/*
 * Makes a dictation playable by putting a WAV header in front of its packed samples. What follows
 * the first 1024 bytes is copied unchanged into a temporary file behind that header, which is then
 * opened as a WAV file.
 */
#include "audioformats/dart_source.h"

#include "audioformats/temporary_wave.h"
#include "audioformats/wave_header.h"
#include "foundation/files/temporary_file.h"

#include <cstddef>

// The samples are packed as in a WAV file of TrueSpeech, and become one.
static bool WriteWaveHeader(LFile& file, uint32_t data_size)
{
    struct {
        char riff[4] = {'R', 'I', 'F', 'F'};
        uint32_t size;
        char wave[4] = {'W', 'A', 'V', 'E'};
        char format[4] = {'f', 'm', 't', ' '};
        uint32_t format_size = 50;
        uint16_t tag = kWaveTrueSpeech;
        uint16_t channels = 1;
        uint32_t sample_rate = 8000;
        // 32 bytes hold 240 samples: 8000 / 240 * 32 is 1066.7, rounded up.
        uint32_t bytes_per_second = 1067;
        uint16_t block_align = 32;
        uint16_t bits_per_sample = 1;
        uint16_t extension_size = 32;
        uint16_t revision = 1;
        uint16_t samples_per_block = 240;
        uint8_t unused[28] = {};
        char data[4] = {'d', 'a', 't', 'a'};
    } header;
    // The fields end at byte 74, but the struct is padded to 76; sizeof would put two stray bytes
    // before the data size. With 3200 bytes of data, the RIFF size is 74 - 4 + 3200 = 3270.
    constexpr uint32_t kSize = offsetof(decltype(header), data) + sizeof header.data;
    header.size = kSize - 4 + data_size;
    return file.Write(&header, kSize) && file.Write(&data_size, sizeof data_size);
}

LSoundSource LOpenDartSource(const std::string& path, LTaskProgress& progress)
{
    constexpr int64_t kHeader = 1024;
    progress.SetText("Loading Dart File", 0);
    progress.SetText(path, 1);
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    const int64_t size = file.Size() - kHeader;
    // The upper limit keeps the sizes within the header's 32-bit fields.
    if (size <= 0 || size > INT32_MAX || !file.Seek(kHeader))
        return LSoundSource(kSoundCorrupt);
    LFile wave = LCreateTemporaryFile();
    if (!WriteWaveHeader(wave, uint32_t(size)) || !LCopyFileBytes(progress, file, wave, size))
        return LSoundSource(kSoundFailed);
    return LOpenTempWaveFile(std::move(wave), progress);
}
