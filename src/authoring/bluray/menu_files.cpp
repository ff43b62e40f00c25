/*
 * Draws the menu's pages and writes them into the disc's folder as pictures, along with small text
 * files that hold places, names and clip numbers. WriteMenuFiles runs three steps in order, the
 * background, the buttons and the titles, and the first step that returns false ends the run. The
 * steps take for granted what HasMenu tests: a first page whose first button is no link between
 * pages. So HasMenu has to be true before WriteMenuFiles is called. A button is drawn with its
 * whole page and then cut out, so its picture carries the background behind it.
 */
#include "authoring/bluray/menu_files.h"

#include "authoring/menus/draw_menu_page.h"
#include "foundation/texts/format.h"
#include "image/files/image_files.h"

#include <algorithm>
#include <map>

namespace {

constexpr int32_t kWidth = 1920;
constexpr int32_t kHeight = 1080;

// The weights add up to 256, so the shift by 8 brings the sum back to 0 to 255: white stays 255,
// and pure red becomes 76 * 255 >> 8 = 75. The bytes are blue, green, red and a fourth, which is
// left as it is.
void MakeGrey(LImageBuffer& picture)
{
    for (int32_t y = 0; y < picture.GetHeight(); y++) {
        uint8_t* pixel = picture.GetRow(y);
        for (int32_t x = 0; x < picture.GetWidth(); x++, pixel += 4)
            pixel[0] = pixel[1] = pixel[2] = uint8_t((76 * pixel[2] + 155 * pixel[1] + 25 * pixel[0]) >> 8);
    }
}

// The picture is encoded in memory first. When that fails, Fail sets the reason and returns false,
// so callers get a plain false for either kind of failure and find the reason in the folder.
bool WritePicture(BlurayFolder& folder, const std::string& name, const LImageBuffer& picture)
{
    LMemoryStream file;
    return SaveToMemory(picture, file, ImageFileType::JPEG) ? folder.Write(name, file.Bytes())
                                                            : folder.Fail("The disc's menu can't be drawn.");
}

void CutOut(const LImageBuffer& page, const MenuButton& button, LImageBuffer& picture)
{
    LNullTaskProgress progress;
    picture.Create(LImageFormat(LPixelFormat::BGRA32, button.width, button.height));
    picture.FillOpaqueBlack();
    LImageBuffer::CopyRect(progress, page, picture, 0, 0, button.x, button.y, button.width, button.height);
}

bool WriteBackground(BlurayFolder& folder, const MenuPage& page)
{
    LImageBuffer picture;
    DrawMenuBackground(page, kWidth, kHeight, picture);
    for (const MenuItem& text : page.background_texts)
        DrawMenuItem(text, picture);
    return WritePicture(folder, "Background.jpg", picture);
}

// A button as it is, and as it is when a viewer has chosen it.
bool WriteButton(BlurayFolder& folder, const LImageBuffer& page, const MenuButton& button, const std::string& name)
{
    LImageBuffer picture;
    CutOut(page, button, picture);
    if (!WritePicture(folder, name + "_normal.jpg", picture))
        return false;
    // This changes the picture in place, so the normal one has to be written before.
    MakeGrey(picture);
    return WritePicture(folder, name + "_selected.jpg", picture);
}

// For a disc without a list of titles: the first button of the first page is the whole menu. The
// text has its left and top edge, a line each.
bool WritePlayButton(BlurayFolder& folder, const MenuPage& page)
{
    const MenuButton& button = page.buttons[0];
    LImageBuffer drawn, picture;
    DrawMenuPage(page, kWidth, kHeight, drawn);
    CutOut(drawn, button, picture);
    return WritePicture(folder, "PlayButton.jpg", picture) &&
           folder.WriteText("position.txt", LFormat("%d\n%d\n", button.x, button.y));
}

// Players can't write most languages, so the names are pictures like the rest. The rows of all pages have the places of
// the first one's.
bool WritePages(LTaskProgress& progress, BlurayFolder& folder, const std::vector<MenuPage>& pages)
{
    // Collects the rows of all pages, and its size numbers the pictures. The numbers run on from
    // page to page: with five rows on the first page, the second page begins with Button5.
    std::vector<MenuButton> rows;
    size_t rows_of_page = 0;
    std::map<MenuButton::PageLink, std::string> places; // of the buttons between pages, which are alike everywhere
    for (const MenuPage& page : pages) {
        if (progress.IsCancelled())
            return false;
        progress.SetText(LFormat("Page %d of %d", &page - pages.data() + 1, pages.size()), 1);
        LImageBuffer drawn;
        DrawMenuPage(page, kWidth, kHeight, drawn);
        for (const MenuButton& button : page.buttons) {
            const MenuButton::PageLink link = button.page_link;
            // Links are entered here once written, so Previous and Next are made from the first
            // page that has them. Rows are never entered, so each of them gets through.
            if (places.contains(link))
                continue;
            const bool is_row = link == MenuButton::kNoPageLink;
            const std::string name = is_row                              ? LFormat("Button%d", rows.size())
                                     : link == MenuButton::kPreviousPage ? "Previous"
                                                                         : "Next";
            if (!WriteButton(folder, drawn, button, name))
                return false;
            if (is_row)
                rows.push_back(button);
            else
                places[link] = LFormat("%d\n%d\n", button.x, button.y);
        }
        // At this point the rows are those of the first page alone; later pages add theirs.
        if (&page == &pages[0])
            rows_of_page = rows.size();
    }
    // There is a first row because HasMenu asks for one.
    const MenuButton& row = rows[0];
    // The free space between two rows: with rows at 200 and 280 that are 60 high, it is 20. With a
    // single row on the first page, rows[1] would be missing or belong to the next page, so the
    // gap is 0.
    const int32_t gap = rows_of_page > 1 ? rows[1].y - row.y - row.height : 0;
    const std::string color = LFormat("%.2x%.2x%.2x", row.color.red, row.color.green, row.color.blue);
    return folder.WriteText("titlepos.txt", LFormat("%d\n%d\n%d\n%d\n%s\n", row.x, row.y, gap, rows_of_page, color)) &&
           (pages.size() == 1 ||
               folder.WriteText("navipos.txt", places[MenuButton::kPreviousPage] + places[MenuButton::kNextPage]));
}

// Title i begins with clip first_clips[i], so the movie needs at least as many titles as there are
// entries. Both texts are in the same order.
bool WriteTitles(BlurayFolder& folder, const LMovieManager& movie, const std::vector<size_t>& first_clips)
{
    std::string names = LFormat("%d\n", first_clips.size());
    std::string clips;
    for (size_t i = 0; i < first_clips.size(); i++) {
        // A copy, as the name is changed for the file alone. Each name has one line; a line break
        // inside it would shift all names after it.
        std::string name = movie.GetTitles()[i].name;
        std::ranges::replace_if(
            name, [](char c) { return c == '\n' || c == '\r'; }, ' ');
        names += name + "\n";
        clips += LFormat("%d\n", first_clips[i]);
    }
    return folder.WriteText("titles.txt", names) && folder.WriteText("playitems.txt", clips);
}

} // namespace

bool HasMenu(const LMovieManager& movie)
{
    const std::vector<MenuPage>& pages = movie.GetDiscTitleSet().pages;
    return movie.WantsMenus() && !pages.empty() && !pages[0].buttons.empty() &&
           pages[0].buttons[0].page_link == MenuButton::kNoPageLink;
}

LTaskResult WriteMenuFiles(
    LTaskProgress& progress, const LMovieManager& movie, const std::vector<size_t>& first_clips, BlurayFolder& folder)
{
    const std::vector<MenuPage>& pages = movie.GetDiscTitleSet().pages;
    const bool is_list = movie.menu_mode == LMovieManager::MenuMode::Menu;
    progress.SetText("Building menu system...", 0);
    const std::function<bool()> steps[] = {
        [&] { return WriteBackground(folder, pages[0]); },
        [&] { return is_list ? WritePages(progress, folder, pages) : WritePlayButton(folder, pages[0]); },
        [&] { return !is_list || WriteTitles(folder, movie, first_clips); },
    };
    for (const auto& step : steps) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        // WritePages returns false both when it is cancelled and when it fails, so the progress
        // has to tell which it was.
        if (!step())
            return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Failed;
    }
    progress.SetText("", 1);
    return LTaskResult::Done;
}
