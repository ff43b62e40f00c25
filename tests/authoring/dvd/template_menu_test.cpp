// The menus that come with the program, on a DVD.

#include "authoring/current_template.h"
#include "authoring/dvd/judged_disc.h"
#include "authoring/menus/disc_menu_template.h"
#include "authoring/menus/draw_menu_page.h"
#include "authoring/menus/menu_page_size.h"
#include "image/files/image_files.h"

#include <gmock/gmock.h>

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;

// Looks two levels deep, in the folders below the root. The result is the path of the source file
// outside the disc, or empty if there is none.
std::string FindVob(const LAbstractFileSystem& disc)
{
    for (const auto& folder : disc.GetRoot()->GetChildren())
        for (const auto& file : folder->GetChildren())
            if (file->Name() == "VIDEO_TS.VOB")
                return file->SourcePath();
    return "";
}

// 1: the same.
double CompareFirstPicture(const std::string& film, const std::string& picture)
{
    // The picture is scaled to the size of the film before the two are compared. The result is
    // printed to the error output, so that is read as well.
    const std::string output = OutputOf("ffmpeg -nostdin -i " + film + " -i " + picture +
                                        " -lavfi '[1][0:v]scale2ref[p][v];[v][p]ssim' -frames:v 1 -f null - 2>&1");
    const size_t result = output.find("All:");
    // A run without a result counts as 0, which fails the comparison instead of passing unnoticed.
    return result == std::string::npos ? 0 : std::strtod(output.c_str() + result + 4, nullptr);
}

TEST(TemplateMenuSlow, IsOnTheDiscAsInThePreview)
{
    // A page has room for five films, and each page but the first and last needs two more buttons
    // to turn pages. 40 films make 8 pages with 40 + 6 * 2 + 2 = 54 buttons.
    const struct {
        Format format;
        int films;
        const char* count;
    } cases[] = {
        {{.is_pal = false, .is_widescreen = false}, 1, "1 menus, 1 buttons, 0 problems"},
        {{.is_pal = false, .is_widescreen = true}, 5, "1 menus, 5 buttons, 0 problems"},
        {{.is_pal = true, .is_widescreen = false}, 6, "2 menus, 8 buttons, 0 problems"},
        {{.is_pal = true, .is_widescreen = true}, 40, "8 menus, 54 buttons, 0 problems"},
    };
    for (const auto& [format, films, count] : cases) {
        Disc disc(format);
        LMovieManager& movie = disc.Movie();
        movie.menu_mode = LMovieManager::MenuMode::Menu;
        for (int i = 1; i <= films; i++) {
            movie.GetTitleSet(i).items = {MakeFilm({.duration = 600})};
            movie.GetTitleSet(i).name = LFormat("Film %d of our holidays at the sea and in the hills", i);
        }
        DiscMenuTemplate menu_template;
        std::string missing_file;
        ASSERT_TRUE(menu_template.Load(LGetShippedTemplatesFolder() + "/gradient_list"));
        // The films and their names must be set by now, because the pages are made from them, and
        // Make needs the pages.
        ASSERT_TRUE(menu_template.BuildMenus(movie, missing_file)) << missing_file;
        disc.Make();
        const std::string walk = disc.Walk();
        EXPECT_THAT(walk, HasSubstr(count));
        // Film 6 is button (6 - 1) % 5 + 1 = 1 on page (6 - 1) / 5 + 1 = 2, so films come before
        // the buttons that turn pages.
        for (int i = 1; i <= films; i++)
            EXPECT_THAT(walk, ContainsRegex(LFormat("VMGM/%d button %d: [^>]* inside, [^>]* -> title %d chapter 1 ",
                                  (i - 1) / 5 + 1, (i - 1) % 5 + 1, i)));

        const TemporaryFolder folder;
        const LImageSize size = GetMenuPageSize(movie);
        LImageBuffer preview;
        DrawMenuPage(movie.GetDiscTitleSet().pages[0], size.width, size.height, preview);
        SaveToFile(preview, folder / "preview.png");
        // MPEG-2 loses detail, so the pictures can't be quite the same.
        EXPECT_GT(CompareFirstPicture(FindVob(disc.Author().disc), folder / "preview.png"), 0.97);
    }
}

} // namespace
