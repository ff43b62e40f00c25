// What the disc offers and what the compilation takes of it.

#include "app/disc_names.h"
#include "app/main_dialog.h"
#include "discrec/driver/drive_list.h"
#include "discrec/driver/media_types.h"
#include "platform/graphics/desktop.h"
#include "sound/time_texts.h"
#include "windows/painting/gui_color.h"

#include <algorithm>

namespace {

constexpr platform::Color kWarning = {220, 75, 85};
constexpr int kBlock = 2048;
constexpr double kMiB = 1 << 20, kGiB = 1 << 30;

// Discs are sold in thousands of millions of bytes; files are counted as the desktop counts them.
std::string FormatDiscSize(uint64_t bytes)
{
    return bytes > 999999999 ? LFormat("%1.1fGB", bytes / 1e9) : LFormat("%3.0fMB", bytes / kMiB);
}

std::string FormatUsedSize(uint64_t bytes)
{
    if (bytes < 1024)
        return LFormat("%3dB", bytes);
    if (bytes < 1 << 20)
        return LFormat("%3.0fKB", bytes / 1024.0);
    return bytes > 999999999 ? LFormat("%1.1fGB", bytes / kGiB) : LFormat("%3.0fMB", bytes / kMiB);
}

// Blocks of the discs that are sold for this type.
uint32_t NominalBlocks(int disk_type)
{
    switch (GetDiskTypeClass(disk_type)) {
    case DiscClass::Cd:
        return disk_type == kAudioCd ? 390625 : 358400;
    case DiscClass::Dvd:
        return 2294920;
    case DiscClass::HdDvd:
        return 4150389;
    case DiscClass::BluRay:
        return 12207030;
    }
    return 0;
}

constexpr int64_t kUsualPause = 2000; // milliseconds between tracks that are written one by one
constexpr int64_t kAudioCdLength = 4440000;

struct Line {
    std::string label;
    std::string value;
    bool is_warning = false;
};

} // namespace

void MainDialog::RefreshLabel()
{
    m_files.SetLabel(GetDefaultDiscName(m_disk_type));
    if (const LTreeItem root = TreeGetRoot(kTree))
        TreeSetItemText(kTree, root, m_files.Label());
}

void MainDialog::UpdateListBackground()
{
    ListSetBackgroundImage(kList, ListGetRowCount(kList) ? 0 : 370);
}

void MainDialog::UpdateCapacityText()
{
    if (!m_ready)
        return;
    const int error = m_disc.error.code;
    const bool has_drive = m_burn_settings.CDDrive != kImageFileDrive;
    const std::string drive = has_drive ? GetDriveName(m_burn_settings.CDDrive) : "";
    const bool drive_answers =
        has_drive && error != kNoDisc && error != kDiscUnreadable && error != kDriveNotResponding;
    const bool suits = IsMediaForDiskType(m_disc.media, m_disk_type);

    Line free;
    std::string used;
    double ratio = 0;
    if (m_disk_type == kAudioCd) {
        int64_t capacity = kAudioCdLength;
        if (drive_answers && suits && m_disc.free_blocks > m_disc.used_blocks)
            capacity = int64_t(m_disc.free_blocks - m_disc.used_blocks) / 75 * 1000;
        const int64_t pause = m_burn_settings.SAO ? m_burn_settings.AudioPause * 1000 : kUsualPause;
        int64_t total = 0;
        for (const auto& track : m_tracks)
            total += track->duration + pause;
        total = std::max<int64_t>(0, total - pause);
        const bool is_used = drive_answers && error == kDiscAlreadyBurned && m_disc.media != MediaType::CdRw;
        free = is_used ? Line{LFormat("Available Time in %s:", drive), "--:--:--"}
                       : Line{"Disc Duration:", LFormatTimeHMSRounded(capacity)};
        used = LFormatTimeHMSRounded(total);
        ratio = double(total) / double(capacity);
    } else if (IsFamily(DiscFamily::Video)) {
        free = {"Disc Size:", FormatDiscSize(uint64_t(NominalBlocks(m_disk_type)) * kBlock)};
        used = FormatUsedSize(TotalSize());
    } else {
        const uint64_t capacity = uint64_t(NominalBlocks(m_disk_type)) * kBlock;
        const bool is_used = drive_answers && error == kDiscAlreadyBurned && !IsErasableMedia(m_disc.media);
        free = is_used ? Line{LFormat("Disc in %s: is used", drive), "", true}
                       : Line{"Disc Size:", FormatDiscSize(capacity)};
        used = FormatUsedSize(TotalSize());
        ratio = is_used ? 0 : double(TotalSize()) / double(capacity);
    }

    if (has_drive && error == kNoDisc)
        free = {drive.empty() ? "No Disc in Drive" : LFormat("No disc in %s drive", drive), "", true};
    else if (has_drive && error == kDiscUnreadable)
        free = {"Unreadable Disc:", "", true};
    else if (has_drive && !suits && m_disc.media != MediaType::NoDisc)
        free = {LFormat("Not a %s in %s drive", GetDiscClassName(GetDiskTypeClass(m_disk_type)), drive), "", true};

    StaticTextSetText(kFreeLabel, free.label);
    StaticTextSetColor(kFreeLabel, LGuiColor{free.is_warning ? kWarning : platform::desktopColors().windowText});
    StaticTextSetText(kFreeValue, free.value);
    StaticTextSetText(kUsedLabel, "Total Used:");
    StaticTextSetText(kUsedValue, used);
    m_capacity_ratio = ratio;
    m_over_capacity = ratio > 1;
    m_capacity_bar.SetFraction(ratio);
}
