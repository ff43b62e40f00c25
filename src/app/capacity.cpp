// What the disc offers and what the compilation takes of it.

#include "app/main_dialog.h"
#include "discrec/driver/drive_list.h"
#include "discrec/driver/media_types.h"
#include "foundation/settings/settings.h"
#include "painting/gui_color.h"
#include "platform/graphics/desktop.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr platform::Color kWarning = {255, 0, 0};
constexpr platform::Color kWarningOnDark = {255, 125, 115};
constexpr int kBlock = 2048;
constexpr double kMiB = 1 << 20, kGiB = 1 << 30;

// Discs are sold in thousands of millions of bytes; files are counted as the desktop counts them.
std::string FormatDiscSize(uint64_t bytes)
{
    // A blank DVD of 4,699,996,160 bytes shows as "4.7GB", while a CD of 734,003,200 bytes stays
    // below the limit and shows as "700MB", in units of 1024 * 1024.
    return bytes > 999999999 ? LFormat("%1.1fGB", bytes / 1e9) : LFormat("%3.0fMB", bytes / kMiB);
}

std::string FormatUsedSize(uint64_t bytes)
{
    if (bytes < 1024)
        return LFormat("%3dB", bytes);
    if (bytes < 1 << 20)
        return LFormat("%3.0fKB", bytes / 1024.0);
    // The change to GB comes at a thousand million bytes but divides by 1 << 30, so 1,000,000,000
    // shows as "0.9GB". The same number of bytes can therefore read smaller here than in
    // FormatDiscSize; comparisons have to use bytes, not these texts.
    return bytes > 999999999 ? LFormat("%1.1fGB", bytes / kGiB) : LFormat("%3.0fMB", bytes / kMiB);
}

// Every file begins with a new block.
uint64_t SizeOnDisc(uint64_t size)
{
    // Rounds up to whole blocks: 1 and 2048 both give 2048, 2049 gives 4096, and an empty file
    // takes nothing.
    return (size + kBlock - 1) / kBlock * kBlock;
}

uint64_t SizeOnDisc(const LFileSystemNode& node)
{
    uint64_t size = SizeOnDisc(node.Size());
    for (const auto& child : node.GetChildren())
        size += SizeOnDisc(*child);
    return size;
}

// Blocks of the discs that are sold for this type.
uint32_t NominalBlocks(int disk_type)
{
    // Stands in when the drive gives no usable size. A CD comes to 358400 * 2048 = 734,003,200
    // bytes; a class that is not listed gets 0.
    switch (GetDiskTypeClass(disk_type)) {
    case DiscClass::Cd:
        return 358400;
    case DiscClass::Dvd:
        return 2294920;
    case DiscClass::HdDvd:
        return 4150389;
    case DiscClass::BluRay:
        return 12207030;
    }
    return 0;
}

// What a film takes on its disc, as the settings for making it say.
struct FilmRate {
    int64_t bits_per_second;
    const char* quality; // by name
};

FilmRate GetFilmRate(int disk_type)
{
    // Widened to 64 bits before the rates are multiplied. With the defaults a video DVD takes
    // (4000 + 96 + 200) * 1000 = 4,296,000 bits per second.
    const auto setting = [](const char* key, int64_t otherwise) {
        return int64_t(LSettings::GetInt32("VideoOutput", key, int32_t(otherwise)));
    };
    if (disk_type == kVideoDvd)
        return {(setting("VOB_AverageBitrate", 4000) + setting("VOB_AudioBitrate", 96) + 200) * 1000, ""};

    constexpr int64_t kSoundAndRest = 5108000;
    if (LSettings::GetString("VideoOutput", "M2TS_USE_QUALITY").starts_with("0"))
        return {setting("M2TS_BITRATE", 20000) * 1000 + kSoundAndRest, "Custom"};
    static constexpr FilmRate kQualities[] = {
        {2000000, "Lowest"}, {2000000, "Lowest"}, {5000000, "Lower"}, {10000000, "Normal"}, {20000000, "Highest"}};
    // The clamp keeps a stray setting from reading past the table. The default 3 is "Normal" and
    // gives 10,000,000 + 5,108,000 = 15,108,000 bits per second.
    const FilmRate& film = kQualities[std::clamp<int64_t>(setting("M2TS_CRF", 3), 0, 4)];
    return {film.bits_per_second + kSoundAndRest, film.quality};
}

struct Line {
    std::string label;
    std::string value;
    bool is_warning = false;
};

// What is shown beside the Burn button.
struct CapacityText {
    Line free;
    std::string used;
    double ratio = 0; // of the disc
};

// What is known of the disc in the chosen drive.
struct LoadedDisc {
    LoadedDisc(const LDiscCapacity& disc, int drive_index, int disk_type)
        : disc(disc)
        , drive(drive_index == kImageFileDrive ? "" : GetDriveName(drive_index))
        , has_drive(drive_index != kImageFileDrive)
        , error(has_drive ? disc.error.code : 0)
        , suits(IsMediaForDiskType(disc.media, disk_type))
        , answers(has_drive && suits && error != kNoDisc && error != kDiscUnreadable && error != kDriveNotResponding)
        , is_used(
              answers && error == kDiscAlreadyBurned && !IsErasableMedia(disc.media) && disc.media != MediaType::DvdRam)
    {
    }

    // Members are initialized in the order they are declared here, and error, suits, answers and
    // is_used each build on earlier ones, so they must not be reordered. disc is only a reference:
    // the capacity it names has to outlive this object.
    const LDiscCapacity& disc;
    std::string drive; // its name
    bool has_drive;    // not an image file
    int error;
    bool suits;
    bool answers; // so the disc's own size counts
    bool is_used; // and can't be written again
};

CapacityText DescribeAudioCd(
    const LoadedDisc& loaded, const std::vector<std::unique_ptr<LAudioCDTrack>>& tracks, int64_t pause)
{
    constexpr int64_t kUsualLength = 4440000, kBlocksPerSecond = 75;
    int64_t capacity = kUsualLength;
    // The comparison keeps the subtraction from going below zero. 75 blocks make a second, so
    // 333000 free and none used give 4440 seconds, or 4,440,000 milliseconds; part of a second is
    // dropped.
    if (loaded.answers && loaded.disc.free_blocks > loaded.disc.used_blocks)
        capacity = int64_t(loaded.disc.free_blocks - loaded.disc.used_blocks) / kBlocksPerSecond * 1000;
    // Starting one pause below zero cancels the last one: three tracks of 60000 with a pause of
    // 2000 give -2000 + 3 * 62000 = 184000.
    int64_t total = tracks.empty() ? 0 : -pause; // there is none behind the last track
    for (const auto& track : tracks)
        total += track->duration + pause;
    return {loaded.is_used ? Line{LFormat("Available Time in %s:", loaded.drive), "--:--:--"}
                           : Line{"Disc Duration:", LFormatTimeHMSRounded(capacity)},
        LFormatTimeHMSRounded(total), double(total) / double(capacity ? capacity : kUsualLength)};
}

CapacityText DescribeVideoDisc(const LoadedDisc& loaded, int disk_type, int64_t total)
{
    constexpr int64_t kUsualLength = 7200000, kMenuBlocks = 700;
    const FilmRate film = GetFilmRate(disk_type);
    int64_t blocks = loaded.answers && !loaded.is_used ? loaded.disc.free_blocks : NominalBlocks(disk_type);
    if (disk_type == kVideoDvd)
        blocks = std::max<int64_t>(0, blocks - kMenuBlocks);
    // Blocks become bits, then milliseconds. A nominal DVD at the default rate has 2294920 - 700
    // blocks, or 37,588,500,480 bits, which at 4,296,000 a second last about 2 hours 26 minutes.
    // If no block is left, the ratio below uses the usual length instead of dividing by zero.
    const int64_t capacity = blocks * kBlock * 8 * 1000 / film.bits_per_second;
    CapacityText text = {{disk_type == kVideoDvd ? "Disc Duration:" : "Free Time:", LFormatTimeHMSRounded(capacity)},
        LFormatTimeHMSRounded(total), double(total) / double(capacity ? capacity : kUsualLength)};
    if (loaded.is_used && disk_type == kVideoDvd)
        text.free = {LFormat("Disc in %s: is used", loaded.drive), "", true};
    else if (loaded.is_used)
        text.free.label = LFormat("Estimated Available Time (%s Quality) in %s:", film.quality, loaded.drive);
    return text;
}

CapacityText DescribeDataDisc(const LoadedDisc& loaded, int disk_type, uint64_t total)
{
    const bool is_known = loaded.answers && loaded.disc.free_blocks > 0;
    // The cast keeps the product in 64 bits; a DVD's 2294920 * 2048 is already more than 32 bits
    // hold.
    const uint64_t capacity = uint64_t(is_known ? loaded.disc.free_blocks : NominalBlocks(disk_type)) * kBlock;
    // The ratio of 0 leaves the bar empty and m_over_capacity false, so a used disc is not
    // reported as too small.
    if (loaded.is_used)
        return {{LFormat("Disc in %s: is used", loaded.drive), "", true}, FormatUsedSize(total), 0};
    return {{"Disc Size:", FormatDiscSize(capacity)}, FormatUsedSize(total), double(total) / double(capacity)};
}

} // namespace

uint64_t MainDialog::TotalSize() const
{
    if (IsFamily(DiscFamily::Video))
        return uint64_t(GetFilmRate(m_disk_type).bits_per_second / 8 * TotalDuration() / 1000);
    uint64_t size = SizeOnDisc(*m_files.GetRoot());
    for (const auto& track : m_tracks)
        size += SizeOnDisc(track->size);
    return size;
}

int64_t MainDialog::TotalDuration() const
{
    return std::accumulate(m_titles.begin(), m_titles.end(), int64_t(0),
        [](int64_t sum, const auto& title) { return sum + title->duration; });
}

void MainDialog::UpdateCapacityText()
{
    // On this early return m_over_capacity and the bar keep their former values, so callers that
    // read them afterwards must have stopped the player.
    if (!m_ready || m_player.IsPlaying())
        return;
    const LoadedDisc loaded(m_disc, m_image_target.empty() ? m_burn_settings.CDDrive : kImageFileDrive, m_disk_type);
    constexpr int64_t kPauseOfSingleTracks = 2000;
    CapacityText text = m_disk_type == kAudioCd
                            ? DescribeAudioCd(loaded, m_tracks,
                                  m_burn_settings.SAO ? m_burn_settings.AudioPause * 1000 : kPauseOfSingleTracks)
                        : IsFamily(DiscFamily::Video) ? DescribeVideoDisc(loaded, m_disk_type, TotalDuration())
                                                      : DescribeDataDisc(loaded, m_disk_type, TotalSize());
    // Only the text about free space is replaced; the used size and the ratio stay, reckoned with
    // the usual size of such a disc. An image file has error 0 and no drive, so none of these
    // cases applies to it.
    if (loaded.error == kNoDisc)
        text.free = {
            loaded.drive.empty() ? "No Disc in Drive" : LFormat("No disc in %s drive", loaded.drive), "", true};
    else if (loaded.error == kDiscUnreadable)
        text.free = {"Unreadable Disc:", "", true};
    else if (loaded.has_drive && !loaded.suits && m_disc.media != MediaType::NoDisc)
        text.free = {
            LFormat("Not a %s in %s drive", GetDiscClassName(GetDiskTypeClass(m_disk_type)), loaded.drive), "", true};

    StaticTextSetText(kFreeLabel, text.free.label);
    const platform::DesktopColors desktop = platform::desktopColors();
    // Green weighs most in how bright a color looks, so it alone decides whether the window counts
    // as dark.
    const platform::Color warning = desktop.window.green < 128 ? kWarningOnDark : kWarning;
    StaticTextSetColor(kFreeLabel, LGuiColor{text.free.is_warning ? warning : desktop.windowText});
    StaticTextSetText(kFreeValue, text.free.value);
    StaticTextSetText(kUsedLabel, "Total Used:");
    StaticTextSetText(kUsedValue, text.used);
    m_capacity_ratio = text.ratio;
    // A compilation that fills the disc exactly still fits.
    m_over_capacity = text.ratio > 1;
    m_capacity_bar.SetFraction(text.ratio);
}
