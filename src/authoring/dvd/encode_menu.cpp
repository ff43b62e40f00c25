/*
 * Draws the pages of a menu and encodes each as a short film of a still picture, with the frames
 * of its buttons as a sub-picture. Every page first goes to a file of its own, which is then
 * appended to the menu's file and deleted, while its VOBU is entered in the menu's table with a
 * new number and place. Page, VOB and chain numbers stay equal all the way, and commands rely on
 * that. Only when the file is complete and closed are the buttons written into its navigation
 * packs.
 */
#include "authoring/dvd/encode_menu.h"

#include "authoring/dvd/sub_picture.h"
#include "authoring/menus/draw_menu_page.h"
#include "authoring/menus/menu_page_size.h"
#include "authoring/step_progress.h"
#include "films/conversion/encoding_pipeline.h"
#include "films/conversion/still_image_source.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "media/dvd/nav_pack.h"

#include <algorithm>
#include <cstring>
#include <unistd.h>

namespace {

constexpr int32_t kDiscWidth = 720;

// The part of the screen that a button takes, in the disc's own pixels.
LRectangle FindPlace(const MenuButton& button, LImageSize page)
{
    // Only the width is scaled, since pages are drawn in the disc's height. On a page 1024 wide, x
    // = 512 becomes 360.
    const int32_t x = button.x * kDiscWidth / page.width;
    const int32_t width = button.width * kDiscWidth / page.width;
    // Left and top stay within the picture, right and bottom at least one past its start. A button
    // wholly beyond the right edge thus keeps the last column, 719 to 720.
    return {std::clamp(x, 0, kDiscWidth - 1), std::clamp(button.y, 0, page.height - 1),
        std::clamp(x + width, 1, kDiscWidth), std::clamp(button.y + button.height, 1, page.height)};
}

// Frames with a thin edge. The player colours them where a button is lit.
class Highlights : public SubPictureSource {
public:
    Highlights(const std::vector<LRectangle>& places, int32_t height)
        : m_picture(LImageFormat(LPixelFormat::Index8, kDiscWidth, height))
    {
        constexpr int32_t kEdge = 2;
        // Without buttons the only packet counts as given already, so Produce has nothing to
        // offer.
        m_is_given = places.empty();
        for (int32_t y = 0; y < height; y++)
            std::fill_n(m_picture.GetRow(y), kDiscWidth, 0);
        for (const LRectangle& place : places) {
            // The whole place gets the colour of the edge, then its inside is painted over. Where
            // places overlap, the later one wins.
            Fill(place, 2);
            Fill({place.left + kEdge, place.top + kEdge, place.right - kEdge, place.bottom - kEdge}, 1);
        }
    }

    int GetStreamCount() const override { return 1; }
    bool Produce(int, int64_t, EncodedPacket& packet) override
    {
        // One packet is enough for a still page; the next call ends the stream.
        if (m_is_given)
            return false;
        packet.data = EncodeSubPicture(m_picture, std::nullopt);
        m_is_given = true;
        return !packet.data.empty();
    }

private:
    void Fill(const LRectangle& place, uint8_t index)
    {
        // The inside of a place narrower than both edges comes out with a negative size, and then
        // nothing is painted.
        for (int32_t y = place.top; y < place.bottom; y++)
            std::fill_n(m_picture.GetRow(y) + place.left, std::max(place.Width(), 0), index);
    }

    LImageBuffer m_picture;
    bool m_is_given;
};

// A button as the navigation pack has it.
void WriteButton(uint8_t* out, const MenuButton& button, const LRectangle& place, const DvdCommand& command, int count)
{
    constexpr int kFirstColors = 0x40;
    // Two numbers of 12 bits in three bytes: 100 to 299 becomes 06 41 2B.
    const auto write_range = [](uint8_t* to, int first, int last) {
        to[0] = uint8_t(first >> 4);
        to[1] = uint8_t(first << 4 | last >> 8);
        to[2] = uint8_t(last);
    };
    // The pack wants the last pixel itself, while a place ends one past it.
    write_range(out, place.left, place.right - 1);
    write_range(out + 3, place.top, place.bottom - 1);
    // The left edge is at most 719, which leaves this byte at 0x2C or less, so the bit for the
    // colours is free.
    out[0] |= kFirstColors;
    // A page may have lost its last buttons in FindButtons, and its neighbours may still point to
    // them. Of 5 buttons, one that leads up to 7 now leads to 5, and one that leads down to 7
    // leads to 1.
    out[6] = uint8_t(std::min(button.up, count));
    out[7] = uint8_t(button.down > count ? 1 : button.down);
    out[8] = uint8_t(std::min(button.left, count));
    out[9] = uint8_t(button.right > count ? 1 : button.right);
    std::ranges::copy(command, out + 10);
}

// What a page has to tell its player besides pictures.
struct PageButtons {
    // The three lists run in step: entry i of each belongs to button i + 1.
    std::vector<MenuButton> buttons;
    std::vector<LRectangle> places;
    std::vector<DvdCommand> commands;

    void Write(uint8_t* pack, int64_t start_time) const
    {
        constexpr size_t kPlace = dvd::nav::kPci + 96;
        constexpr size_t kButtons = 46; // from there on
        constexpr size_t kButtonSize = 18;
        constexpr uint32_t kForever = 0xFFFFFFFF;
        uint8_t* const out = pack + kPlace;
        WriteBig16(out, 1); // buttons of its own
        WriteBig32(out + 2, uint32_t(start_time));
        WriteBig32(out + 6, kForever);
        WriteBig32(out + 10, kForever);
        WriteBig16(out + 14, 0x1000); // one group for all screens
        // How many buttons there are, and how many can be chosen by their number.
        out[17] = out[18] = uint8_t(buttons.size());
        // Both belong to the first set of colours, the one that WriteButton picks for each button.
        WriteBig32(out + 22, 0x102304F0); // chosen
        WriteBig32(out + 26, 0x320104F0); // pressed
        for (size_t i = 0; i < buttons.size(); i++)
            WriteButton(out + kButtons + kButtonSize * i, buttons[i], places[i], commands[i], int(buttons.size()));
    }

    // Counted from 1, as players do. If no button is marked as selected, the first one is lit.
    int FindLitButton() const
    {
        const auto lit = std::ranges::find(buttons, true, &MenuButton::selected);
        return lit == buttons.end() ? 1 : int(lit - buttons.begin()) + 1;
    }
};

PageButtons FindButtons(const MenuPage& page, const EncodeMenuJob& job)
{
    PageButtons found;
    for (const MenuButton& button : page.buttons) {
        // Buttons beyond the limit are dropped before a command is asked for them.
        if (found.buttons.size() == MenuPage::kMostDvdButtons)
            break;
        found.buttons.push_back(button);
        found.places.push_back(FindPlace(button, GetDvdMenuPageSize(job.settings.vob)));
        found.commands.push_back(job.get_command(button.target));
    }
    return found;
}

// As many pictures as a VOBU has.
LTaskResult EncodePage(LTaskProgress& progress, EncodeMenuJob& job, const MenuPage& page,
    const std::vector<LRectangle>& places, const std::string& path)
{
    constexpr int64_t kDuration = 600;
    const VideoOutputSettings::Vob& format = job.settings.vob;
    const LImageSize size = GetDvdMenuPageSize(format);
    LImageBuffer drawn;
    LImageBuffer picture;
    DrawMenuPage(page, size.width, size.height, drawn);
    // The height stays as it is, so the picture is squeezed just as FindPlace does with the
    // buttons.
    drawn.ScaleTo(picture, kDiscWidth, size.height, false, LScaleMethod::Smooth);
    const LRational shape = format.widescreen ? LRational{16, 9} : LRational{4, 3};
    // Pixels of a picture 720 wide aren't square; this keeps the film's shape at 16:9 or 4:3.
    picture.SetPixelAspect(LRational::PixelAspectFromDisplayAspect(shape, kDiscWidth, size.height));

    // A copy, since the rates and the progressive pictures are for still pages only.
    VideoOutputSettings settings = job.settings;
    settings.vob.average_bitrate = 4000;
    settings.vob.max_bitrate = 9000;
    settings.vob.interlaced = false;
    const FilmExtras extras = {.sub_pictures = std::make_shared<Highlights>(places, size.height)};
    VideoConversionJob film;
    film.film.video = LMakeVideoSource<LStillImageVideoSource>(picture, kDuration, format.GetFrameRate());
    const int title = job.files.title_set;
    film.text = title == 0 ? "Encoding Root Title Menus" : LFormat("Encoding Title %d Menus", title);
    LTaskResult result = OpenEncodingPipeline(progress, film, settings, path, extras);
    if (result == LTaskResult::Done)
        result = RunVideoConversion(progress, film);
    job.failure_reason = film.failure_reason;
    return result;
}

// Moves a page to the end of the menu's file.
bool AppendPage(LFile& menu, const std::string& path)
{
    std::string bytes;
    const bool is_read = LReadFileBytes(path, bytes);
    // The page's file goes whether or not it could be read.
    unlink(path.c_str());
    return is_read && menu.Write(bytes.data(), bytes.size());
}

} // namespace

LTaskResult EncodeMenu(LTaskProgress& progress, EncodeMenuJob& job)
{
    const std::string path = LMakePath(job.files.folder, job.files.pattern);
    const VideoOutputSettings::Vob& format = job.settings.vob;
    std::vector<PageButtons> pages;
    VobuTable& vobus = job.menu.vobs.vobus;
    // The stream of sub-pictures is declared even if no page has buttons. Sound stays off.
    job.menu.vobs.streams = {.is_pal = format.pal, .is_widescreen = format.widescreen, .sub_pictures = 1};
    LFile file;
    const auto fail = [&] {
        // Without an error of the menu's own file, it was the page that failed.
        job.failure_reason = file.Error() == 0 ? "A page of the menu can't be read any more."
                                               : LFormat("\"%s\" can't be written: %s.", path, strerror(file.Error()));
        return LTaskResult::Failed;
    };
    if (!file.Open(path, O_WRONLY | O_CREAT | O_TRUNC))
        return fail();
    DiscSteps steps(progress, double(job.pages.size()));
    for (const MenuPage& page : job.pages) {
        // Added before encoding, since the places of the buttons are needed for the highlights.
        pages.push_back(FindButtons(page, job));
        const std::string page_path = path + ".page";
        StepProgress step = steps.Begin(1);
        const LTaskResult result = EncodePage(step, job, page, pages.back().places, page_path);
        if (result != LTaskResult::Done)
            return result;
        VobuTableEntry vobu;
        if (!ReadSingleVobu(page_path, vobu) || !AppendPage(file, page_path))
            return fail();
        vobu.vob_id = uint8_t(pages.size());
        // The VOBU was numbered within its own file. It now begins where the pages so far end, so
        // this is asked before it joins the table: after pages of 40 and 50 sectors, the third
        // starts at 90.
        vobu.start_sector = job.menu.vobs.GetSectorCount();
        vobu.file_offset = uint64_t(vobu.start_sector) * dvd::kPackSize;
        vobus.push_back(vobu);
        ProgramChain chain = {.cells = FindCells({vobu}), .stays = true};
        if (!pages.back().buttons.empty())
            chain.before = {dvd::NoteButton(pages.back().FindLitButton()), dvd::kLightNotedButton};
        // The page returns to its own chain, whose number is that of the page, and so shows until
        // a button is pressed.
        chain.after = {dvd::GoToChain(int(pages.size()))};
        job.menu.chains.push_back(chain);
    }
    // Closing may reveal a late write error, and the packs are changed in this same file next.
    if (!file.Close())
        return fail();
    StepProgress end(progress, 1, 0);
    // Each page has one VOBU, so the index of the pack is also that of the page.
    return UpdateNavPacks(end, job.files, job.menu.vobs, job.failure_reason, [&](uint8_t* pack, size_t page) {
        if (!pages[page].buttons.empty())
            pages[page].Write(pack, vobus[page].start_time);
    });
}
