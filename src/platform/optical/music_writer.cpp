#include "platform/optical/disc_reader.h"
#include "platform/optical/libburn.h"

namespace platform {

using namespace burn;

void DiscWriter::writeMusic(MusicDisc disc, ReadNext read, const WriteSettings& settings)
{
    start([this, disc = std::move(disc), read = std::move(read), settings](
              Drive& drive) mutable { return writeMusicDisc(drive, disc, read, settings); });
}

// Texts lie before the music. When the drive doesn't tell where the disc begins, libburn leaves them out without a
// word.
static bool hasRoomForTexts(burn_write_opts* options)
{
    constexpr int kFirstPause = -150;
    int start = 0, end;
    return burn_drive_get_start_end_lba(burn_write_opts_get_drive(options), &start, &end, 0) == 1 &&
           start < kFirstPause;
}

// All tracks in one session, if the drive can; better without texts than with pauses that nobody wanted.
static bool chooseWriteType(burn_write_opts* options, burn_disc* disc, MusicDisc& music, std::string& reason)
{
    char reasons[BURN_REASONS_LEN] = {};
    const auto can_write = [&](burn_write_types type, burn_block_types block) {
        return burn_write_opts_set_write_type(options, type, block) == 1 &&
               burn_precheck_write(options, disc, reasons, 1) == 1;
    };
    const auto can_write_at_once = [&] { return music.inOneSession && can_write(BURN_WRITE_SAO, BURN_BLOCK_SAO); };
    if (!music.texts.empty() && hasRoomForTexts(options) &&
        burn_write_opts_set_leadin_text(options, music.texts.data(), int(music.texts.size() / 18), 1 << 1) == 1 &&
        can_write_at_once())
        return true;
    burn_write_opts_set_leadin_text(options, nullptr, 0, 0);
    music.texts.clear();
    const bool is_chosen = can_write_at_once() || can_write(BURN_WRITE_TAO, BURN_BLOCK_MODE1);
    reason = reasons;
    return is_chosen;
}

// Some drives learn only from the texts themselves that they can't write them, and refuse the disc before its first
// track.
bool DiscWriter::writeMusicDisc(Drive& drive, MusicDisc& music, const ReadNext& read, const WriteSettings& settings)
{
    const bool has_texts = !music.texts.empty();
    std::atomic<bool> has_begun = false;
    const auto note_and_read = [&](std::span<uint8_t> out) {
        has_begun = true;
        return read(out);
    };
    bool is_written = writeTracks(drive, music, note_and_read, settings);
    if (!is_written && !music.texts.empty() && !has_begun && !isCancelled()) {
        takeReason(m_result);
        if (!m_result.sense.isRefused())
            return false;
        m_result = {};
        music.texts.clear();
        is_written = writeTracks(drive, music, note_and_read, settings);
    }
    m_result.leftOutTexts = has_texts && music.texts.empty();
    return is_written;
}

bool DiscWriter::writeTracks(Drive& drive, MusicDisc& music, const ReadNext& read, const WriteSettings& settings)
{
    OwnedDisc disc(burn_disc_create());
    OwnedSession session(burn_session_create());
    OwnedOptions options(burn_write_opts_new(drive.handle()));
    if (!disc || !session || !options)
        return false;
    burn_disc_add_session(disc.get(), session.get(), BURN_POS_END);

    std::vector<int64_t> starts;
    int64_t block_count = 0;
    for (const MusicDisc::Track& track : music.tracks) {
        // All tracks go on with one reader. Its samples lie ready in a file, so nothing has to read ahead.
        const auto read_on = [&read](std::span<uint8_t> out) { return read(out); };
        OwnedSource source(Source::make(read_on, off_t(track.blocks) * kAudioBlock, &m_source_failed));
        OwnedTrack written(burn_track_create());
        burn_track_define_data(written.get(), 0, 0, 1, BURN_AUDIO | (track.hasEmphasis ? BURN_PREEMPHASIS : 0));
        burn_track_set_source(written.get(), source.get());
        if (track.pause && !starts.empty())
            burn_track_set_pregap_size(written.get(), track.pause, 0);
        if (track.hidden) {
            burn_track_set_index(written.get(), 0, 0, 0);
            burn_track_set_index(written.get(), 1, int(track.hidden), 0);
        }
        burn_session_add_track(session.get(), written.get(), BURN_POS_END);
        starts.push_back(block_count);
        block_count += track.blocks;
    }

    drive.setSpeed(settings.speed);
    burn_write_opts_set_underrun_proof(options.get(), settings.underrunProtection);
    burn_write_opts_set_multi(options.get(), !settings.finalise);
    if (!chooseWriteType(options.get(), disc.get(), music, m_result.reason))
        return false;
    burn_write_opts_set_force(options.get(), settings.overburn); // after the choice of the way to write
    if (isCancelled())                                           // the disc is untouched still
        return false;
    burn_disc_write(options.get(), disc.get());
    return waitUntilIdle(drive, block_count, starts) && !m_source_failed;
}

} // namespace platform
