#include "authoring/bluray/menu_files.h"

#include "authoring/menus/draw_menu_page.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "image/files/image_files.h"
#include "platform/graphics/installed_fonts.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int32_t kWidth = 1920;
constexpr int32_t kHeight = 1080;

void MakeGrey(LImageBuffer& picture)
{
    for (int32_t y = 0; y < picture.GetHeight(); y++) {
        uint8_t* pixel = picture.GetRow(y);
        for (int32_t x = 0; x < picture.GetWidth(); x++, pixel += 4)
            pixel[0] = pixel[1] = pixel[2] = uint8_t((76 * pixel[2] + 155 * pixel[1] + 25 * pixel[0]) >> 8);
    }
}

bool WritePicture(BlurayFolder& folder, const std::string& name, const LImageBuffer& picture)
{
    LMemoryStream file;
    return SaveToMemory(picture, file, ImageFileType::JPEG) ? folder.Write(name, file.Bytes())
                                                            : folder.Fail("The disc's menu can't be drawn.");
}

bool WriteBackground(BlurayFolder& folder, const MenuPage& page)
{
    LImageBuffer picture;
    DrawMenuBackground(page, kWidth, kHeight, picture);
    for (const MenuItem& text : page.background_texts)
        DrawMenuItem(text, picture);
    return WritePicture(folder, "Background.jpg", picture);
}

// A button with what lies under it.
void DrawButton(const MenuPage& page, const MenuButton& button, LImageBuffer& picture)
{
    LNullTaskProgress progress;
    LImageBuffer drawn;
    DrawMenuBackground(page, kWidth, kHeight, drawn);
    for (const MenuItem& text : page.texts)
        DrawMenuItem(text, drawn);
    DrawMenuItem(button, drawn);
    picture.Create(LImageFormat(LPixelFormat::BGRA32, button.width, button.height));
    picture.FillOpaqueBlack();
    LImageBuffer::CopyRect(progress, drawn, picture, 0, 0, button.x, button.y, button.width, button.height);
}

// As it is, and as it is when a viewer has chosen it.
bool WriteButton(BlurayFolder& folder, const MenuPage& page, const MenuButton& button, const std::string& name)
{
    LImageBuffer picture;
    DrawButton(page, button, picture);
    if (!WritePicture(folder, name + "_normal.jpg", picture))
        return false;
    MakeGrey(picture);
    return WritePicture(folder, name + "_selected.jpg", picture);
}

bool WritePlayButton(BlurayFolder& folder, const MenuPage& page)
{
    const MenuButton& button = page.buttons[0];
    LImageBuffer picture;
    DrawButton(page, button, picture);
    return WritePicture(folder, "PlayButton.jpg", picture) &&
           folder.WriteText("position.txt", LFormat("%d\n%d\n", button.x, button.y));
}

// The rows of all pages are alike, and the program writes the names of the titles on them.
bool WriteRows(BlurayFolder& folder, const MenuPage& page)
{
    std::vector<MenuButton> rows;
    for (const MenuButton& button : page.buttons) {
        if (button.page_link != MenuButton::kNoPageLink)
            continue;
        rows.push_back(button);
        rows.back().label.clear();
        if (!WriteButton(folder, page, rows.back(), LFormat("Button%d", rows.size() - 1)))
            return false;
    }
    constexpr const char* kAligns[] = {"top", "centre", "bottom", "left", "right"};
    const MenuButton& row = rows[0];
    const int32_t gap = rows.size() > 1 ? rows[1].y - row.y - row.height : 0;
    const std::string color = LFormat("%.2x%.2x%.2x", row.color.red, row.color.green, row.color.blue);
    return folder.WriteText(
        "titlepos.txt", LFormat("%d\n%d\n%d\n%s\n%d\n%s\n%s\n", row.x, row.y, gap, row.font.GetFamilyName(),
                            std::lround(row.font.Native().points()), color, kAligns[row.align]));
}

// The buttons "Previous" and "Next". The second page has both of them, unless it is the last one.
bool WritePageButtons(BlurayFolder& folder, const std::vector<MenuPage>& pages)
{
    std::string places;
    const auto write = [&](MenuButton::PageLink link, const char* name) {
        for (const MenuPage* page : {&pages[1], &pages[0]}) {
            const auto button = std::ranges::find(page->buttons, link, &MenuButton::page_link);
            if (button == page->buttons.end())
                continue;
            places += LFormat("%d\n%d\n", button->x, button->y);
            return WriteButton(folder, *page, *button, name);
        }
        return true;
    };
    return write(MenuButton::kPreviousPage, "Previous") && write(MenuButton::kNextPage, "Next") &&
           folder.WriteText("navipos.txt", places);
}

std::string FindLabel(const LMovieManager& movie, const AuthoringItem& title)
{
    std::string label = platform::joinAccents(title.name.empty() ? movie.volume_label : title.name);
    std::ranges::replace_if(
        label, [](char c) { return c == '\n' || c == '\r'; }, ' ');
    return label;
}

// The font of the preview, if it has all the letters. Names lose what no font has, and are cut where they leave the
// row.
bool WriteTitles(BlurayFolder& folder, const LMovieManager& movie, const std::vector<size_t>& first_clips)
{
    std::string letters;
    for (const AuthoringItem& title : movie.GetTitles())
        letters += FindLabel(movie, title);
    MenuItem row = movie.GetDiscTitleSet().pages[0].buttons[0];
    const std::string font_file =
        platform::findFontFile(row.font.GetFamilyName(), row.font.IsBold(), row.font.IsItalic(), letters);
    const int32_t height = row.font.GetHeight();
    if (row.font.LoadFromFile(font_file))
        row.font.SetHeight(height);

    std::string names = LFormat("%d\n", first_clips.size());
    std::string clips;
    for (size_t i = 0; i < first_clips.size(); i++) {
        row.label = TrimSpaces(platform::keepCharactersOfFont(font_file, FindLabel(movie, movie.GetTitles()[i])));
        if (row.label.empty())
            row.label = LFormat("Title %d", i + 1);
        names += FitMenuLabel(row) + "\n";
        clips += LFormat("%d\n", first_clips[i]);
    }
    return folder.WriteText("titles.txt", names) && folder.WriteText("playitems.txt", clips) &&
           folder.Copy(font_file, "00000.ttf");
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
        [&] { return is_list ? WriteRows(folder, pages[0]) : WritePlayButton(folder, pages[0]); },
        [&] { return !is_list || pages.size() == 1 || WritePageButtons(folder, pages); },
        [&] { return !is_list || WriteTitles(folder, movie, first_clips); },
    };
    for (const auto& step : steps) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        if (!step())
            return LTaskResult::Failed;
    }
    return LTaskResult::Done;
}
