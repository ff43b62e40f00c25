/*
 * Works out how much room a disc offers and how much of it a compilation takes, and words both for
 * display. DescribeCapacity condenses what the drive reported into a LoadedDisc and hands it to
 * one of three describers: audio CDs and films are compared as playing time in milliseconds, data
 * discs as bytes. Afterwards it replaces the line about free room where the disc is missing,
 * unreadable, of the wrong kind or only readable. Files are summed block by block, while films are
 * estimated from their duration and the bit rate of the current settings.
 */
#include "compilation/capacity.h"

#include "audioformats/mp3_encoder_settings.h"
#include "compilation/disc_types.h"
#include "compilation/mp3_disc.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/media_types.h"
#include "discrec/writejobs/disc_music.h"
#include "discrec/writejobs/mp3_file.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr int kBlock = 2048;
constexpr double kMiB = 1 << 20;

// From a gigabyte on, discs are sold in thousands of millions of bytes. What goes on them is counted alike: 4.9 of
// these would be 4.6 of the others, and seem to fit on a DVD.
std::string FormatDiscSize(uint64_t bytes)
{
    // The two units differ: 734,003,200 bytes become 700MB, but 4,700,000,000 become 4.7GB.
    return bytes > 999999999 ? LFormat("%1.1fGB", bytes / 1e9) : LFormat("%3.0fMB", bytes / kMiB);
}

std::string FormatUsedSize(uint64_t bytes)
{
    if (bytes < 1024)
        return LFormat("%3dB", bytes);
    return bytes < 1 << 20 ? LFormat("%3.0fKB", bytes / 1024.0) : FormatDiscSize(bytes);
}

// Every file begins with a new block.
uint64_t SizeOnDisc(uint64_t size)
{
    // Rounds up: 1 byte takes 2048, 2048 stay 2048, 2049 take 4096, and an empty file takes
    // nothing.
    return (size + kBlock - 1) / kBlock * kBlock;
}

// Where there is UDF, a block describes each file.
uint64_t SizeOnDisc(const LFileSystemNode& node, bool has_udf)
{
    // The describing blocks are counted at the parent, so a folder with three children adds 3 *
    // 2048 = 6144 bytes for them, and the root gets none of its own.
    uint64_t size = SizeOnDisc(node.Size()) + (has_udf ? node.GetChildren().size() * kBlock : 0);
    for (const auto& child : node.GetChildren())
        size += SizeOnDisc(*child, has_udf);
    return size;
}

uint32_t NominalBlocks(DiskType disk_type)
{
    return GetDiscClassFacts(GetDiskTypeClass(disk_type)).blocks;
}

// What a film takes on its disc, as the settings for making it say.
struct FilmRate {
    int64_t bits_per_second;
    const char* quality; // by name
};

FilmRate GetFilmRate(const DiscContent& content)
{
    const VideoOutputSettings settings = GetVideoSettings(content);
    // Both rates are in thousands of bits: 5000 for pictures and 224 for sound give (5000 + 224 +
    // 200) * 1000 = 5,424,000 bits per second. The name stays empty because DescribeVideoDisc
    // shows a quality only for the other video discs.
    if (content.disk_type == kVideoDvd)
        return {(settings.vob.GetVideoBitrate() + settings.vob.audio_bitrate + 200) * int64_t(1000), ""};

    constexpr int64_t kSoundAndRest = 5'108'000;
    // Indexed with the result of LKnownQuality, which therefore has to lie between 0 and 4.
    constexpr const char* kQualities[] = {"Lowest", "Lowest", "Lower", "Normal", "Highest"};
    const QualitySettings& quality = settings.m2ts.video;
    // 18,400,000 bits of pictures grow to 19,200,000, as 184 bytes of content take a packet of
    // 192.
    const int64_t pictures = settings.m2ts.GetVideoBitrate() * int64_t(1000) * 192 / 184; // in packets on the disc
    return {pictures + kSoundAndRest,
        quality.use_quality_scale ? kQualities[LKnownQuality(quality.quality_scale)] : "Custom"};
}

uint64_t SizeOfFilms(const DiscContent& content, int64_t duration)
{
    // The duration is in milliseconds and is multiplied before the division by 1000, so that part
    // of a second still counts: 5,424,000 / 8 * 1500 / 1000 = 1,017,000 bytes.
    return uint64_t(GetFilmRate(content).bits_per_second / 8 * duration / 1000);
}

int64_t TotalDuration(const std::vector<VideoTitleEntry>& films)
{
    return std::accumulate(films.begin(), films.end(), int64_t(0),
        [](int64_t sum, const VideoTitleEntry& film) { return sum + film.duration; });
}

// What is known of the disc in the chosen drive.
struct LoadedDisc {
    // Members are initialized in the order of their declaration, and error, answers and is_used
    // build on earlier ones, so the declarations below must keep their order. For an image file
    // answers and is_used are false, which makes the describers fall back on the nominal size.
    LoadedDisc(const LDiscCapacity& disc, int drive_index, DiskType disk_type)
        : disc(disc)
        , drive(drive_index == kImageFileDrive ? "" : GetDriveName(drive_index))
        , has_drive(drive_index != kImageFileDrive)
        , error(has_drive ? disc.error.code : 0)
        , suits(GetMediaClass(disc.media) == GetDiskTypeClass(disk_type))
        , answers(has_drive && suits && error != kNoDisc && error != kDiscUnreadable && error != kDriveNotResponding)
        , is_used(answers && error == kDiscAlreadyBurned && !IsErasableMedia(disc.media))
    {
    }

    // Only referred to, so it has to outlive this object.
    const LDiscCapacity& disc;
    std::string drive; // its name
    bool has_drive;    // not an image file
    int error;
    bool suits;
    bool answers; // so the disc's own size counts
    // A burned disc that can be erased is not meant; DescribeCapacity adds a note to its label
    // instead.
    bool is_used; // and can't be written again
};

CapacityText DescribeAudioCd(const LoadedDisc& loaded, const std::vector<LAudioCDTrack>& tracks, int64_t pause)
{
    const auto length_of = [](int64_t blocks) { return blocks / DiscMusic::kBlocksInSecond * 1000; };
    const int64_t usual_length = length_of(NominalBlocks(kAudioCd));
    int64_t capacity = usual_length;
    // A disc that reports no free blocks is treated like an unknown one and gets the usual length.
    if (loaded.answers && !loaded.is_used && loaded.disc.free_blocks > 0)
        capacity = length_of(loaded.disc.free_blocks);
    // Each track adds a pause, so one is taken off beforehand: three tracks of 200,000 ms with
    // pauses of 2000 make -2000 + 3 * 202,000 = 604,000. Without tracks the total has to stay 0
    // and not fall below it.
    int64_t total = tracks.empty() ? 0 : -pause; // there is none behind the last track
    constexpr int64_t kShortest = kShortestTrack * 1000 / DiscMusic::kBlocksInSecond;
    for (const LAudioCDTrack& track : tracks)
        total += std::max(track.duration, kShortest) + pause;
    // The ratio is reckoned for a used disc too, against the usual length, which also stands in
    // for a capacity of 0.
    return {loaded.is_used ? CapacityLine{LFormat("Available Time in %s:", loaded.drive), "--:--:--"}
                           : CapacityLine{"Disc Duration:", LFormatTimeHMSRounded(capacity)},
        LFormatTimeHMSRounded(total), double(total) / double(capacity ? capacity : usual_length)};
}

// Turns free blocks into playing time at the bit rate of the current settings, so another quality
// changes the capacity and not the total.
CapacityText DescribeVideoDisc(const LoadedDisc& loaded, const DiscContent& content)
{
    constexpr int64_t kUsualLength = 7200000, kMenuBlocks = 700;
    const DiskType disk_type = content.disk_type;
    const int64_t total = TotalDuration(content.films);
    const FilmRate film = GetFilmRate(content);
    // Here 0 free blocks are taken as they are, unlike for audio and data; the ratio is then
    // measured against kUsualLength, two hours.
    int64_t blocks = loaded.answers && !loaded.is_used ? loaded.disc.free_blocks : NominalBlocks(disk_type);
    // A disc with fewer blocks left than are set aside offers 0 and not a negative time.
    if (disk_type == kVideoDvd)
        blocks = std::max<int64_t>(0, blocks - kMenuBlocks);
    // 2,000,000 blocks at 5,424,000 bits per second give 2,000,000 * 2048 * 8 * 1000 / 5,424,000,
    // about 6,041,000 ms or 1:40:41.
    const int64_t capacity = blocks * kBlock * 8 * 1000 / film.bits_per_second;
    CapacityText text = {{disk_type == kVideoDvd ? "Disc Duration:" : "Free Time:", LFormatTimeHMSRounded(capacity)},
        LFormatTimeHMSRounded(total), double(total) / double(capacity ? capacity : kUsualLength)};
    if (loaded.is_used && disk_type == kVideoDvd)
        text.free = {LFormat("Disc in %s: is used", loaded.drive), "", true};
    else if (loaded.is_used)
        text.free = {LFormat("Estimated Available Time (%s Quality) in %s:", film.quality, loaded.drive), "--:--:--"};
    return text;
}

CapacityText DescribeDataDisc(const LoadedDisc& loaded, DiskType disk_type, uint64_t total)
{
    // With 0 free blocks the nominal size counts, which also keeps the ratio below from being
    // divided by 0.
    const bool is_known = loaded.answers && loaded.disc.free_blocks > 0;
    const uint64_t capacity = uint64_t(is_known ? loaded.disc.free_blocks : NominalBlocks(disk_type)) * kBlock;
    // The ratio stays 0 here; it is the warning that makes DescribeCapacity ask for another disc.
    if (loaded.is_used)
        return {{LFormat("Disc in %s: is used", loaded.drive), "", true}, FormatUsedSize(total), 0};
    return {{"Disc Size:", FormatDiscSize(capacity)}, FormatUsedSize(total), double(total) / double(capacity)};
}

} // namespace

uint64_t SizeOnDisc(const DiscContent& content)
{
    if (content.Family() == DiscFamily::Video)
        return SizeOfFilms(content, TotalDuration(content.films));
    uint64_t size = SizeOnDisc(*content.files.GetRoot(), GetDiscFormat(content.disk_type).udf_revision != 0);
    const bool is_normalized = GetNormalizeLevel() != 0; // else MP3 files are burned as they are, whatever was made
    MP3EncoderSettings settings;
    settings.Load();
    for (const LAudioCDTrack& track : content.tracks) {
        const bool is_made = track.mp3 && !track.mp3->path.empty();
        // The size of a file yet to be made is reckoned from its constant bit rate: 200,000 ms at
        // 192 thousand bits per second give 200,000 * 192 / 8 = 4,800,000 bytes. Without
        // normalizing, the size of the original MP3 file counts; whatever remains is left to
        // SizeOfMp3.
        const bool is_still_to_make = track.is_mp3 && is_normalized && !is_made && settings.constant_bit_rate;
        size += SizeOnDisc(is_still_to_make                 ? uint64_t(track.duration) * settings.cbr_bit_rate / 8
                           : track.is_mp3 && !is_normalized ? track.size
                                                            : SizeOfMp3(track));
    }
    return size;
}

uint64_t SizeOfLongestFilm(const DiscContent& content)
{
    int64_t longest = 0;
    for (const VideoTitleEntry& film : content.films)
        longest = std::max(longest, film.duration);
    return SizeOfFilms(content, longest);
}

CapacityText DescribeCapacity(
    const DiscContent& content, const LDiscCapacity& disc, int drive, const LDiskBurnSettings& settings)
{
    const DiskType disk_type = content.disk_type;
    const LoadedDisc loaded(disc, drive, disk_type);
    CapacityText text =
        disk_type == kAudioCd ? DescribeAudioCd(loaded, content.tracks, settings.PauseBetweenTracks() * 1000)
        : content.Family() == DiscFamily::Video ? DescribeVideoDisc(loaded, content)
                                                : DescribeDataDisc(loaded, disk_type, SizeOnDisc(content));
    // Only the first case that fits applies, and used and ratio stay as they were described. The
    // last case keeps the line and puts its words before the final colon, so "Disc Size:" becomes
    // "Disc Size once Erased:". It relies on the describers ending their labels with a colon when
    // the disc is not used.
    if (loaded.is_used && OnlyReads(drive)) // an empty disc looks used there
        text.free = {LFormat("%s only reads discs", loaded.drive), "", true};
    else if (loaded.error == kNoDisc)
        text.free = {
            loaded.drive.empty() ? "No Disc in Drive" : LFormat("No disc in %s drive", loaded.drive), "", true};
    else if (loaded.error == kDiscUnreadable)
        text.free = {"Unreadable Disc:", "", true};
    else if (loaded.has_drive && !loaded.suits && disc.media != MediaType::NoDisc)
        text.free = {LFormat("Not a %s in %s drive", GetDiscClassFacts(GetDiskTypeClass(disk_type)).name, loaded.drive),
            "", true};
    else if (loaded.answers && loaded.error == kDiscAlreadyBurned && !loaded.is_used)
        text.free.label.insert(text.free.label.size() - 1, " once Erased");
    // A used disc counts even where its line is no warning, as with an audio CD. For an image file
    // that is too large only the ratio tells, as there is no disc to change.
    text.needs_other_disc = text.free.is_warning || loaded.is_used || (loaded.has_drive && text.ratio > 1);
    return text;
}
