/*
 * Edits menus as a user would, with the templates that come with the program and with ones written
 * to the user's folder. An editor lists the templates when it is made, so files must be there
 * before. Then a template is chosen, texts and background are changed, and BuildPages turns this
 * into the pages that GetPage and DrawPage show. Save writes the current template, which a second
 * editor on the same movie reads back.
 */
#include "authoring/menucreator/menu_editor.h"

#include "authoring/current_template.h"
#include "foundation/files/file.h"
#include "image/files/image_files.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace files = std::filesystem;
using testing::ElementsAre;

namespace {

void MakePicture(const std::string& path)
{
    SaveToFile(LImageBuffer(LImageFormat(LPixelFormat::BGRA32, 8, 8)), path);
}

class MenuEditing : public testing::Test {
protected:
    // Deletes the folder with the user's templates, so that none is left from the test before.
    // Seven films are enough for a second page where five fit on one.
    MenuEditing()
    {
        files::remove_all(LGetUserTemplatesFolder());
        for (int i = 1; i <= 7; i++)
            m_movie.GetTitleSet(i).name = "Film " + std::to_string(i);
    }

    // The name serves as folder and as title. The content goes into the XML as it is, so a test
    // can also write a broken template.
    void AddTemplate(const std::string& name, const std::string& content)
    {
        const std::string folder = LGetUserTemplatesFolder() + "/" + name;
        files::create_directories(folder);
        for (const char* picture : {"back.png", "icon.png", "first.png", "second.png"})
            MakePicture(folder + "/" + picture);
        LReplaceFile(folder + "/template.xml",
            "<template><name>" + name + "</name><type>2</type><icon>./icon.png</icon>" + content + "</template>");
    }

    static std::vector<std::string> NamesOf(const MenuEditor& editor)
    {
        std::vector<std::string> names;
        for (const auto& menu_template : editor.GetTemplates())
            names.push_back(menu_template->name);
        return names;
    }

    // Builds the pages, too, as GetPage has to show those of the new template. A failed assertion
    // leaves only this function, and the test goes on.
    static void Choose(MenuEditor& editor, const std::string& name)
    {
        for (const auto& menu_template : editor.GetTemplates())
            if (menu_template->name == name)
                editor.Choose(menu_template.get());
        ASSERT_TRUE(editor.GetChosen()) << name;
        ASSERT_TRUE(editor.BuildPages()) << name;
    }

    LMovieManager m_movie;
};

TEST_F(MenuEditing, SavesAllThatAMenuNeedsAndNothingBefore)
{
    const TemporaryFolder pictures;
    const std::string own_picture = pictures / "sea.png";
    MakePicture(own_picture);
    AddTemplate("two",
        "<menu><background file=\"./back.png\"/><text><label fontfile=\"./font.ttf\">Title</label></text>"
        "<button><image file=\"./first.png\"/></button><button><image file=\"./second.png\"/></button>"
        "</menu><menu title=\"2\"><background file=\"./back.png\"/></menu>");
    // This isn't a real font. Only its way into the saved template matters here.
    LReplaceFile(LGetUserTemplatesFolder() + "/two/font.ttf", "font");
    const std::string current = LGetCurrentTemplateFolder();

    MenuEditor editor(m_movie);
    EXPECT_THAT(NamesOf(editor), ElementsAre("Play", "List of Films", "two", "No Menu"));
    Choose(editor, "two");
    // The ampersand has to be escaped in the saved XML and come back as it was.
    editor.SetText(MenuEditor::kTitle, "Sea & hills");
    editor.SetBackground(own_picture, std::make_shared<LImageBuffer>(LImageFormat(LPixelFormat::BGRA32, 8, 8)));
    EXPECT_TRUE(editor.BuildPages());
    EXPECT_EQ(editor.CountPages(), 2);
    // Choosing, editing and building leave the disk alone. Only Save creates the folder.
    EXPECT_FALSE(files::exists(current));

    LNobody person;
    EXPECT_EQ(editor.Save(person), LTaskResult::Done);
    for (const char* name : {"template.xml", "icon.png", "first.png", "second.png", "font.ttf"})
        EXPECT_TRUE(files::exists(current + "/" + name)) << name;

    // It can be edited again, also when the picture has moved.
    files::remove(own_picture);
    MenuEditor again(m_movie);
    EXPECT_EQ(NamesOf(again)[0], MenuEditor::kCurrentName);
    Choose(again, MenuEditor::kCurrentName);
    EXPECT_EQ(again.GetText(MenuEditor::kTitle), "Sea & hills");
    EXPECT_EQ(again.Save(person), LTaskResult::Done);
    // The path of the picture that is gone still finds the copy in the saved template.
    EXPECT_TRUE(files::exists(LFindTemplateFile(current, own_picture)));
    LXmlNode saved;
    ASSERT_TRUE(LReadCurrentTemplate(saved));
    // The second save started from the current template, yet the base is still the folder that the
    // first one came from.
    EXPECT_EQ(saved.FindChild("template")->FindChild("BaseFolder")->GetText(), LGetUserTemplatesFolder() + "/two");
}

// Each photo takes hundreds of megabytes.
TEST_F(MenuEditing, KeepsOnlyTheLastPicture)
{
    MenuEditor editor(m_movie);
    Choose(editor, "Play");
    // A weak pointer sees whether the editor still holds a picture without keeping it alive
    // itself.
    std::weak_ptr<const LImageBuffer> before;
    for (const char* path : {"/photos/1.jpg", "/photos/2.jpg"}) {
        const auto picture = std::make_shared<LImageBuffer>(LImageFormat(LPixelFormat::BGRA32, 8, 8));
        editor.SetBackground(path, picture);
        LImageBuffer page;
        // The pages hold the background as well, so the old picture can only go once they are
        // built anew.
        EXPECT_TRUE(editor.BuildPages() && editor.DrawPage(page));
        // In the first round the pointer is still empty, which counts as expired. The second round
        // is the one that tests something.
        EXPECT_TRUE(before.expired());
        before = picture;
    }
    EXPECT_FALSE(before.expired());
}

// The next camera card has a picture of that name, too.
TEST_F(MenuEditing, KeepsItsOwnPictureUntilAnotherIsChosen)
{
    const TemporaryFolder card;
    const std::string path = card / "button1.png"; // the template has one, too
    // Replaces the file under the same path, so that only the color tells which picture was used.
    const auto put_on_card = [&](uint32_t blue) {
        const auto picture = std::make_shared<LImageBuffer>(LImageFormat(LPixelFormat::BGRA32, 8, 8));
        picture->FillColor(0xFF000000 | blue);
        SaveToFile(*picture, path);
        return picture;
    };
    // The first byte of a BGRA pixel is blue.
    const auto blue_of = [](const MenuEditor& editor) { return int(*editor.GetPage()->background->GetData()); };
    const auto saved_blue = [&] {
        MenuEditor editor(m_movie);
        Choose(editor, MenuEditor::kCurrentName);
        return blue_of(editor);
    };
    LNobody person;
    MenuEditor editor(m_movie);
    Choose(editor, "List of Films");
    editor.SetBackground(path, put_on_card(10));
    ASSERT_EQ(editor.Save(person), LTaskResult::Done);
    // The file changes after the save and the editor isn't told, so the template must have a copy
    // of its own.
    put_on_card(200);
    EXPECT_EQ(saved_blue(), 10);

    MenuEditor again(m_movie);
    Choose(again, MenuEditor::kCurrentName);
    // The card holds 200 now. Saving must take the background from the template and not read the
    // old path again.
    ASSERT_EQ(again.Save(person), LTaskResult::Done);
    EXPECT_EQ(saved_blue(), 10) << "other changes leave it";
    // Choosing the same path again counts as a new choice, so the copy with 10 has to give way to
    // 100.
    again.SetBackground(path, put_on_card(100));
    EXPECT_TRUE(again.BuildPages());
    EXPECT_EQ(blue_of(again), 100);
    ASSERT_EQ(again.Save(person), LTaskResult::Done);
    EXPECT_EQ(saved_blue(), 100);
}

TEST_F(MenuEditing, ShowsThePagesOneByOne)
{
    MenuEditor editor(m_movie);
    Choose(editor, "List of Films");
    EXPECT_EQ(editor.CountPages(), 2);
    EXPECT_EQ(editor.GetPage()->buttons[0].label, "Film 1");
    editor.ShowNextPage(1);
    // There are only two pages, so the second step stays on the last one. Going round would show
    // Film 1 again.
    editor.ShowNextPage(1);
    EXPECT_EQ(editor.GetPage()->buttons[0].label, "Film 6");
    // The second page was shown until now, but the new template has its own pages.
    Choose(editor, "Play");
    EXPECT_EQ(editor.GetPage()->buttons.size(), 1u);
}

TEST_F(MenuEditing, TextsEndWhereThePageHasNoMoreRoom)
{
    MenuEditor editor(m_movie);
    Choose(editor, "Play");
    std::string title = "Sommerferien in Österreich";
    EXPECT_FALSE(editor.ShortenToFit(MenuEditor::kTitle, title));
    // The right side is put together first, so this makes three times the title, too long for the
    // page.
    title += " " + title + " " + title;
    EXPECT_TRUE(editor.ShortenToFit(MenuEditor::kTitle, title));
    editor.SetText(MenuEditor::kTitle, title);
    editor.SetAlign(MenuItem::kRight);
    ASSERT_TRUE(editor.BuildPages());
    const MenuItem& text = editor.GetPage()->texts[0];
    EXPECT_LE(text.font.MeasureText(title).width, text.width);
    // Not more than needed was cut off: two wide letters more wouldn't fit.
    EXPECT_GT(text.font.MeasureText(title + "WW").width, text.width);
    EXPECT_EQ(text.align, MenuItem::kRight);
    EXPECT_EQ(editor.GetPage()->texts[1].align, MenuItem::kRight);

    // Cutting off one letter at a time and measuring again would take about a million rounds.
    std::string document(1'000'000, 'a'); // pasted by mistake
    EXPECT_TRUE(editor.ShortenToFit(MenuEditor::kTitle, document));
}

TEST_F(MenuEditing, BrokenTemplatesDoNoHarm)
{
    // More buttons than a page may have, each far wider than any page.
    std::string buttons;
    for (int i = 0; i < 10'000; i++)
        buttons += "<button><image file=\"./first.png\"/><label>A</label><width>99999999</width></button>";
    AddTemplate("crowded", "<menu>" + buttons + "</menu>");
    AddTemplate("outside", "<menu><background file=\"../../../../etc/passwd\"/></menu>");
    AddTemplate("lonely", "<menu><text><image file=\"./gone.png\"/><label>A</label></text></menu>");
    AddTemplate("unfinished", "<menu");
    files::create_directories(LGetUserTemplatesFolder() + "/empty");

    MenuEditor editor(m_movie);
    // The unfinished template and the empty folder aren't offered at all.
    EXPECT_THAT(NamesOf(editor), ElementsAre("crowded", "Play", "List of Films", "lonely", "outside", "No Menu"));
    for (const auto& menu_template : editor.GetTemplates()) {
        editor.Choose(menu_template.get());
        // A missing picture or too many buttons still give a page. Only the background that leads
        // out of the template's folder makes building and drawing fail.
        EXPECT_EQ(editor.BuildPages(), menu_template->name != "outside");
        LImageBuffer picture;
        EXPECT_EQ(editor.DrawPage(picture), menu_template->name != "outside");
    }
    Choose(editor, "crowded");
    EXPECT_EQ(editor.GetPage()->buttons.size(), MenuPage::kMostDvdButtons);
}

} // namespace
