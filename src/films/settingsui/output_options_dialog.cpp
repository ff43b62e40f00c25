/*
 * Lets a person set the size and frame rate of the output video. Rows ties each control to a field
 * of settings.edit or to a member of the dialog, and that field later names the control in
 * ControlOf, Chosen and EnableRow. While the dialog is open, OnUpdate switches rows on and off,
 * and OnCommand has KeepShape adjust one side to the other. OnOK checks the values and takes the
 * frame rate from the decimal field that OnInitDialog attached.
 */
#include "films/settingsui/output_options_dialog.h"

#include <algorithm>
#include <cmath>
#include <iterator>

using Kind = SettingsRow::Kind;

namespace {

constexpr int32_t kMostWidth = 3840, kMostHeight = 2160;
constexpr double kLeastRate = 10, kMostRate = 1'000'000;
// m_shape is an index here, so the order must match the numbers of the list in Rows.
constexpr double kShapes[] = {4 / 3.0, 16 / 9.0, 7 / 3.0};

// A size within 0.01 of a known shape counts as that shape: 854 by 480 is 1.779 and gives 1.
// Others, such as 720 by 480 with 1.5, give 0, the 4:3 entry.
int32_t ShapeOf(const VideoOutputSettings::Edit& edit)
{
    const double shape = double(edit.width) / edit.height;
    const auto known = std::ranges::find_if(kShapes, [shape](double each) { return std::abs(each - shape) < 0.01; });
    return known != std::end(kShapes) ? int32_t(known - kShapes) : 0;
}

} // namespace

std::vector<SettingsRow> VideoOutputOptionsDialog::Rows()
{
    VideoOutputSettings::Edit& edit = settings.edit;
    const bool can_change = settings.limits.can_change_frame_rate;
    m_shape = ShapeOf(edit);
    // A member, so that the address the tips take from c_str() stays good after Rows returns.
    m_fixed_rate =
        LFormat("The current format only supports a fixed framerate of %.2lf FPS", settings.limits.fixed_frame_rate);
    edit.change_frame_rate = edit.change_frame_rate && can_change;
    return {
        {.kind = Kind::Check,
            .text = "Resize Video",
            .field = edit.resize,
            .tip = "Check this to resize the output video (ie change its resolution)"},
        {.kind = Kind::UpDown,
            .text = "Width:",
            .field = edit.width,
            .least = 1,
            .largest = kMostWidth,
            .tip = "This is the new width of the output video."},
        {.kind = Kind::UpDown,
            .text = "Height:",
            .field = edit.height,
            .least = 1,
            .largest = kMostHeight,
            .tip = "This is the new height of the output video."},
        {.kind = Kind::Check, .text = "Constrain Aspect Ratio", .field = edit.keep_aspect},
        {.kind = Kind::List,
            .text = "Aspect Ratio:",
            .field = m_shape,
            .items = {{"4:3 (Standard TV)", 0}, {"16:9 (Widescreen TV)", 1}, {"21:9 (Ultra-widescreen TV)", 2}}},
        {.kind = Kind::Check,
            .text = "Limit Frame Rate",
            .field = edit.change_frame_rate,
            .tip = can_change ? "Check this to change how many frames per second the video is played at (a standard "
                                "movie is shown at 24 fps)"
                              : m_fixed_rate.c_str()},
        {.kind = Kind::UpDown,
            .text = "Frames Per Second:",
            .field = m_frame_rate,
            .least = int32_t(kLeastRate),
            .largest = int32_t(kMostRate),
            .tip = can_change ? "This is the new framerate the output video will have" : m_fixed_rate.c_str()},
    };
}

void VideoOutputOptionsDialog::OnInitDialog()
{
    EncoderSettingsDialog::OnInitDialog();
    m_rate_field.Attach(*this, ControlOf(m_frame_rate), 2, kLeastRate, kMostRate, 1);
    // A stored rate below 10, such as 0, is shown as 10.
    m_rate_field.SetValue(settings.limits.can_change_frame_rate ? std::max(settings.edit.frame_rate, kLeastRate)
                                                                : settings.limits.fixed_frame_rate);
}

void VideoOutputOptionsDialog::OnUpdate()
{
    VideoOutputSettings::Edit& edit = settings.edit;
    const bool resizes = Chosen(edit.resize);
    EnableRow(edit.width, resizes);
    EnableRow(edit.height, resizes);
    EnableRow(edit.keep_aspect, resizes);
    EnableRow(m_shape, resizes && Chosen(edit.keep_aspect));
    EnableRow(edit.change_frame_rate, settings.limits.can_change_frame_rate);
    EnableRow(m_frame_rate, settings.limits.can_change_frame_rate && Chosen(edit.change_frame_rate));
}

void VideoOutputOptionsDialog::OnCommand(int32_t command, int32_t extra)
{
    VideoOutputSettings::Edit& edit = settings.edit;
    if (command == ControlOf(edit.height))
        KeepShape(false);
    else if (command == ControlOf(edit.width) || command == ControlOf(edit.keep_aspect) ||
             command == ControlOf(m_shape))
        KeepShape(true);
    else
        EncoderSettingsDialog::OnCommand(command, extra);
}

// The other side follows the one that was typed.
void VideoOutputOptionsDialog::KeepShape(bool by_width)
{
    VideoOutputSettings::Edit& edit = settings.edit;
    // Choose may lead back here through OnCommand; the flag ends that second call, or the two
    // sides could keep adjusting each other.
    if (m_is_keeping_shape || !Chosen(edit.keep_aspect))
        return;
    const double shape = kShapes[Chosen(m_shape)];
    // Rounded to the nearest whole number, then up to an even one, as OnOK demands: 852 at 16:9 is
    // 479.25, so 479, so 480.
    const auto even_height = 2 * int32_t((int32_t(Chosen(edit.width) / shape + 0.5) + 1) / 2);
    m_is_keeping_shape = true;
    // A width that needs more than 2160 lines is not kept: 3840 at 4:3 would need 2880, so the
    // width follows the present height instead, 1440 for 1080.
    if (by_width && even_height <= kMostHeight)
        Choose(edit.height, even_height);
    else
        Choose(edit.width, int32_t(Chosen(edit.height) * shape + 0.5));
    m_is_keeping_shape = false;
}

bool VideoOutputOptionsDialog::OnOK()
{
    VideoOutputSettings::Edit& edit = settings.edit;
    // The base's OnOK comes first, because the checks below read the fields directly and not
    // through Chosen.
    if (!EncoderSettingsDialog::OnOK())
        return false;
    if (edit.resize && edit.width % 2)
        return Refuse(ControlOf(edit.width), "Width must be an even number");
    if (edit.resize && edit.height % 2)
        return Refuse(ControlOf(edit.height), "Height must be an even number");
    const double rate = m_rate_field.GetValue();
    if (edit.change_frame_rate && rate < kLeastRate)
        return Refuse(ControlOf(m_frame_rate), LFormat("Frame rate must be at least %.0f FPS", kLeastRate));
    if (edit.change_frame_rate && rate > kMostRate)
        return Refuse(ControlOf(m_frame_rate), "Invalid framerate specified");
    if (edit.change_frame_rate)
        edit.frame_rate = rate;
    return true;
}
