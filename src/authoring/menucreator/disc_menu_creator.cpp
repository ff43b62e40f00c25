/*
 * Runs the window in which a person picks a menu template, changes its texts, alignment,
 * background and fit, and saves the result. A choice in the template list arrives in ShowTemplate,
 * while the other controls arrive in OnCommand; both pass their changes to the shared MenuEditor
 * and end in UpdatePreview, which builds the pages again and draws one. What was typed can be
 * carried from one template to the next, and three flags decide when. LoadOwnPicture has to run
 * before the window opens, and GetType has a meaning only after the window was accepted.
 */
#include "authoring/menucreator/disc_menu_creator.h"

#include "authoring/current_template.h"
#include "authoring/menucreator/template_chooser.h"
#include "authoring/menus/menu_page_size.h"
#include "controls/cool_button_container.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "image/files/image_files.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/file_panels.h"
#include "windows/help.h"
#include "windows/painting/picture_controls.h"

namespace {

enum : int32_t {
    kChooserGroup = 104,
    kMenuGroup = 105,
    kPreview = 106,
    kTitleLabel = 111,
    kTitle = 112,
    kSubtitleLabel = 113,
    kSubtitle = 114,
    kAlignLabel = 117,
    kAlignLeft = 118,
    kAlignCentre = 119,
    kAlignRight = 120,
    kPagesLabel = 123,
    kPreviousPage = 124,
    kNextPage = 125,
    kSeparator = 126,
    kFitGroup = 127,
    // The four fit buttons take 130 to 133, so no other control may use these ids.
    kFirstFit = 130, // in the order of MenuPage::Fit
    kOwnPicture = 134,
    // Sent when a field's text changes; OnInitDialog ties them to the fields.
    kTitleChanged = 5003,
    kSubtitleChanged = 5004,
};

constexpr int32_t kNoPagePicture = 366;

// Those of cameras take seconds. The person is told when it can't be loaded.
LTaskResult LoadPicture(platform::View* parent, const std::string& path, LImageBuffer& picture)
{
    // The task borrows this request and the caller's picture, so both must live until Run returns.
    ImageLoadRequest request{.path = path, .destination = picture};
    LProgressDialog progress("Loading Image");
    return progress.Run(parent, [&](LTaskProgress& task) { return LoadImageFile(task, request); });
}

class DiscMenuCreatorDialog : public LDialog {
public:
    // The page size is read from the movie before the movie is moved into the editor, which relies
    // on the order in which the members are declared.
    explicit DiscMenuCreatorDialog(LMovieManager movie)
        : m_page_size(GetMenuPageSize(movie))
        , m_editor(std::move(movie))
        , m_chooser(m_editor, [this] { ShowTemplate(); })
    {
    }

    // Before the window opens, so that it does so at once. False: cancelled.
    bool LoadOwnPicture(platform::View* parent);
    void CreateControls();
    // Needs a chosen template. An accepted OK ensures that, since OnOK refuses when BuildPages
    // fails, as it does with none chosen.
    LMovieManager::MenuMode GetType() const { return m_editor.GetChosen()->type; }

private:
    void OnInitDialog() override;
    // A failure met while the controls were still being set up was not told by ShowTemplate, so it
    // is told here, once the window is there.
    void OnWindowReady() override
    {
        if (!m_editor.BuildPages())
            TellWhatIsMissing();
    }
    void OnDestroy() override { m_chooser.Destroy(); }
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    void OnHelp() override { ShowHelpPage(ContentView(), "menucreation"); }
    bool OnOK() override;
    bool OnCancel() override;

    void ShowTemplate();
    void TakeText(MenuEditor::Text text); // as much of its field as the template has room for
    void OnTextChanged(MenuEditor::Text text);
    void ChooseOwnPicture();
    void ShowChange();
    bool UpdatePreview(); // false when there is nothing to show
    void TellWhatIsMissing();

    static int32_t FieldOf(MenuEditor::Text text) { return text == MenuEditor::kTitle ? kTitle : kSubtitle; }

    const LImageSize m_page_size;
    // Declared before the chooser, which keeps a reference to it.
    MenuEditor m_editor;
    TemplateChooser m_chooser;
    LPictureControl m_preview;
    LImageBuffer m_page; // as large as on the disc
    LCoolButtonContainer m_buttons;

    // Texts of the person go along from template to template; those of a template go with it.
    bool m_keeps_texts = false;
    // Set once a template with a subtitle has been shown; until then the fields are filled from
    // each editable template.
    bool m_has_texts = false;
    // True while the program itself writes into a field, so that OnTextChanged doesn't take that
    // for typing.
    bool m_is_filling = false;

    // Choosing a template or turning a page doesn't set it; ShowChange does.
    bool m_has_changes = false; // of the person, which a cancel would lose
};

// Chooses the first template for the time being and reads its background in advance if that is a
// camera's raw file. The picture is handed to the template under its path, so that it is already
// there when the pages are built.
bool DiscMenuCreatorDialog::LoadOwnPicture(platform::View* parent)
{
    const auto& templates = m_editor.GetTemplates();
    m_editor.Choose(templates.empty() ? nullptr : templates[0].get()); // that was saved last
    const std::string path = m_editor.GetBackground();
    if (ImageFileTypeFromPath(path) != ImageFileType::CameraRaw)
        return true;
    const auto picture = std::make_shared<LImageBuffer>();
    const LTaskResult result = LoadPicture(parent, path, *picture);
    if (result == LTaskResult::Done)
        m_editor.GetChosen()->SetPicture(path, picture);
    // A picture that failed to load doesn't keep the window from opening: the person can still
    // pick another template there.
    return result != LTaskResult::Cancelled;
}

void DiscMenuCreatorDialog::CreateControls()
{
    // An empty frame whose rectangle OnInitDialog gives to the template chooser.
    CreateGroupAt(kChooserGroup, {}, 18, 14, 301, 640);
    CreateGroupAt(kMenuGroup, {}, 325, 14, 702, 639);
    // The widest room for the preview; OnInitDialog narrows it to the shape of the page.
    CreatePaintControlAt(kPreview, 337, 40, 676, 306, {.ignoresMouse = true});
    CreateStaticTextAt(kTitleLabel, "Title:", {}, 337, 376, 120, 21);
    CreateTextInputAt(kTitle, {}, 463, 374, 230);
    CreateStaticTextAt(kSubtitleLabel, "Subtitle:", {}, 709, 376, 68, 21);
    CreateTextInputAt(kSubtitle, {}, 783, 374, 230);
    for (const int32_t id : {kTitle, kSubtitle})
        TextInputSetMaxLength(id, int32_t(MenuItem::kLongestLabel));
    CreateStaticTextAt(kAlignLabel, "Text Alignment:", {}, 337, 419, 120, 21);
    CreateButtonAt(kAlignLeft, {}, {.hasImage = true}, 463, 408, 80, 34);
    CreateButtonAt(kAlignCentre, "Center", {}, 554, 408, 80, 34);
    CreateButtonAt(kAlignRight, {}, {.hasImage = true}, 645, 408, 80, 34);
    CreateStaticTextAt(kPagesLabel, "Menu Preview:", {}, 337, 466, 120, 21);
    CreateButtonAt(kPreviousPage, "Prev", {}, 463, 455, 80, 34);
    CreateButtonAt(kNextPage, "Next", {}, 554, 455, 80, 34);
    CreateSeparatorAt(kSeparator, 337, 504, 676);
    CreateGroupAt(kFitGroup, "Background Image Widescreen Fit", 337, 520, 676, 56);
    // The words must follow the enum, because OnCommand turns the distance from kFirstFit back
    // into a Fit. The buttons start at 349, 513, 677 and 841.
    for (int32_t i = 0; const char* fit : {"None", "Crop", "Letterbox", "Stretch"}) {
        CreateRadioButtonAt(kFirstFit + i, fit, 349 + 164 * i, 546, 158, 21);
        i++;
    }
    CreatePushButtonAt(kOwnPicture, "Select custom image for this template...", 337, 586, 676, 21);
    CreateHelpButtonAt(18, 664);
    CreateOkButtonAt(922, 664, 100, "Save Menu");
    CreateCancelButtonAt(808, 664, 100);

    static constexpr LToolTipText kTips[] = {
        {kAlignLeft, "Align Left"},
        {kAlignCentre, "Center"},
        {kAlignRight, "Align Right"},
        {kPreviousPage, "Previous Page"},
        {kNextPage, "Next Page"},
    };
    SetItemToolTips(kTips, {});
}

void DiscMenuCreatorDialog::OnInitDialog()
{
    const LRectangle room = GetItemRect(kPreview);
    // Chooses 16:9 for pages wider than 3:2, a bound between the two shapes, since 853 x 480 isn't
    // exactly 16:9. That page gives 1706 > 1440, and a room 306 high becomes 544 wide; 640 x 480
    // gives 1280, hence 12:9 and 408.
    const int32_t width = room.Height() * (m_page_size.width * 2 > m_page_size.height * 3 ? 16 : 12) / 9;
    SetItemRect(kPreview, room.left + (room.Width() - width) / 2, room.top, width, room.Height());
    m_preview.Attach(this, kPreview);

    m_buttons.SetWindow(this);
    for (const int32_t id : {kAlignLeft, kAlignCentre, kAlignRight, kPreviousPage, kNextPage})
        m_buttons.SetBorderOnHover(id, false);
    ButtonSetImage(kAlignLeft, 362);
    ButtonSetImage(kAlignRight, 364);
    // The button was created across the whole width; it shrinks to its title and some margin, and
    // stays centred.
    const LRectangle button = GetItemRect(kOwnPicture);
    const int32_t button_width = GetItemTextWidth(kOwnPicture) + 4 * LCharactersWide(*this, 1.25f);
    SetItemRect(
        kOwnPicture, button.left + (button.Width() - button_width) / 2, button.top, button_width, button.Height());
    UpDownSetCommand(kTitle, kTitleChanged);
    UpDownSetCommand(kSubtitle, kSubtitleChanged);

    // Comes last because filling the grid can select a template and so call ShowTemplate, which
    // needs the preview attached and at its final size.
    m_chooser.Open(*this);
    m_chooser.Place(GetItemRect(kChooserGroup));
    m_chooser.FocusTemplates();
}

// Derives the state of the controls from the editor alone, so it can be called at any time;
// UpdatePreview does so after each build.
void DiscMenuCreatorDialog::OnUpdate()
{
    const auto enable = [this](std::initializer_list<int32_t> ids, bool is_enabled) {
        for (const int32_t id : ids)
            LSetViewEnabled(GetItem(id), is_enabled);
    };
    // False for a template of the type None too: it can be chosen, but its texts, alignment and
    // background can't be changed.
    const bool is_editable = m_editor.IsEditable();
    enable({kTitleLabel, kTitle}, is_editable && m_editor.HasText(MenuEditor::kTitle));
    enable({kSubtitleLabel, kSubtitle}, is_editable && m_editor.HasText(MenuEditor::kSubtitle));
    enable({kAlignLabel, kAlignLeft, kAlignCentre, kAlignRight, kFitGroup, kFirstFit, kFirstFit + 1, kFirstFit + 2,
               kFirstFit + 3, kOwnPicture},
        is_editable);
    enable({kPagesLabel, kPreviousPage, kNextPage}, m_editor.CountPages() > 1);
    enable({kCommandOK}, m_editor.GetChosen());
}

void DiscMenuCreatorDialog::OnCommand(int32_t command, int32_t extra)
{
    switch (command) {
    case kAlignLeft:
    case kAlignCentre:
    case kAlignRight:
        // The centre button stands for kTop, which is centred across the item, and not for
        // kCentre.
        m_editor.SetAlign(command == kAlignLeft    ? MenuItem::kLeft
                          : command == kAlignRight ? MenuItem::kRight
                                                   : MenuItem::kTop);
        ShowChange();
        break;
    case kPreviousPage:
    case kNextPage:
        // The editor stops at both ends: on the last of three pages, Next stays there. Turning a
        // page is no change, so m_has_changes is left alone.
        m_editor.ShowNextPage(command == kNextPage ? 1 : -1);
        UpdatePreview();
        break;
    case kFirstFit:
    case kFirstFit + 1:
    case kFirstFit + 2:
    case kFirstFit + 3:
        // For example, 132 - 130 = 2 is kLetterbox.
        m_editor.SetFit(MenuPage::Fit(command - kFirstFit));
        ShowChange();
        break;
    case kOwnPicture:
        ChooseOwnPicture();
        break;
    case kTitleChanged:
        OnTextChanged(MenuEditor::kTitle);
        break;
    case kSubtitleChanged:
        OnTextChanged(MenuEditor::kSubtitle);
        break;
    default:
        LDialog::OnCommand(command, extra);
    }
}

// Called by the chooser after the editor has got its new template. Either the texts in the fields
// go into the template, or the template's texts go into the fields.
void DiscMenuCreatorDialog::ShowTemplate()
{
    if (m_editor.IsEditable()) {
        // Without this, TakeText would measure against the pages of the template before.
        // UpdatePreview builds them again with the new texts.
        m_editor.BuildPages(); // which tell how long a text may be
        for (const MenuEditor::Text text : {MenuEditor::kTitle, MenuEditor::kSubtitle}) {
            if (m_keeps_texts && m_has_texts) {
                TakeText(text);
            } else {
                m_is_filling = true;
                SetItemText(FieldOf(text), m_editor.GetText(text));
                m_is_filling = false;
            }
        }
        m_has_texts |= m_editor.HasText(MenuEditor::kSubtitle);
        // Set after the loop, so the saved template first shows its own texts; from then on they
        // go along to the others.
        m_keeps_texts |= m_editor.GetChosen()->name == MenuEditor::kCurrentName; // the person has saved them
    }
    // Before the window is initialised the message is left to OnWindowReady.
    if (!UpdatePreview() && IsInitialised())
        TellWhatIsMissing();
}

// Shortens a copy and leaves the field as it is, so a template with more room can later take more
// of the same text.
void DiscMenuCreatorDialog::TakeText(MenuEditor::Text text)
{
    std::string value = GetItemText(FieldOf(text));
    m_editor.ShortenToFit(text, value);
    m_editor.SetText(text, value);
}

void DiscMenuCreatorDialog::OnTextChanged(MenuEditor::Text text)
{
    if (m_is_filling)
        return;
    // Typing makes the texts the person's own, even if the change is undone by hand.
    m_keeps_texts = true;
    TakeText(text);
    ShowChange();
}

void DiscMenuCreatorDialog::ChooseOwnPicture()
{
    std::string folder = LSettings::GetString("Settings", "ImageDir", LGetPicturesFolder());
    std::string path;
    // A zero byte ends the description and another the patterns. They are added as characters,
    // since a literal with a zero inside would be cut there when it becomes a string.
    const std::string filter = std::string("Supported Image Files") + '\0' + LoadableImagePatterns() + '\0';
    if (!LBrowseForFile(ContentView(), path, "Select a new background image for the menu", folder, filter, "jpg"))
        return;
    // Remembered even if the picture then can't be loaded; a cancelled choice has already
    // returned.
    LSettings::SetString("Settings", "ImageDir", folder);

    const auto picture = std::make_shared<LImageBuffer>();
    // On a failure or a cancel the template keeps its former background.
    if (LoadPicture(ContentView(), path, *picture) == LTaskResult::Done) {
        m_editor.SetBackground(path, picture);
        ShowChange();
    }
}

void DiscMenuCreatorDialog::ShowChange()
{
    m_has_changes = true;
    UpdatePreview();
}

// Answers whether the pages could be built, not whether one was drawn: when drawing alone fails,
// the icon appears, but the caller has no missing file to tell of.
bool DiscMenuCreatorDialog::UpdatePreview()
{
    const bool is_built = m_editor.BuildPages();
    if (is_built && m_editor.DrawPage(m_page)) {
        const LRectangle rect = GetItemRect(kPreview);
        LImageBuffer picture;
        // The page is drawn at its full size and then scaled, so texts and pictures shrink
        // together.
        m_page.ScaleTo(picture, rect.Width(), rect.Height(), false, LScaleMethod::Smooth);
        LGuiImage image;
        image.SetFromImageBuffer(picture, true);
        m_preview.SetImage(image);
        // Read from the built page, so the radio buttons follow a newly chosen template as well.
        // DrawPage has succeeded, hence there is a page.
        RadioSetCheck(kFirstFit + int32_t(m_editor.GetPage()->fit), true);
    } else {
        m_preview.SetImage(LGuiIcon(kNoPagePicture));
    }
    // The number of pages and what may be edited can have changed with the build.
    OnUpdate();
    return is_built;
}

// To be called right after a failed BuildPages, which leaves the path in the editor.
void DiscMenuCreatorDialog::TellWhatIsMissing()
{
    ShowErrorBox(LFormat("Could not generate menu preview. Please pick a different template\n\n%s can't be read.",
                     m_editor.GetMissingFile()),
        "Template Error");
}

// Builds once more, so that a template whose background can't be read isn't saved. The window
// closes only when saving is done; a failure is told, a cancel just returns to the window.
bool DiscMenuCreatorDialog::OnOK()
{
    if (!m_editor.BuildPages()) {
        TellWhatIsMissing();
        return false;
    }
    LPersonAtWindow person(*this);
    const LTaskResult result = m_editor.Save(person);
    if (result == LTaskResult::Failed)
        ShowErrorBox(LFormat("The menu can't be saved in %s.", LGetCurrentTemplateFolder()), "Save Menu");
    return result == LTaskResult::Done;
}

bool DiscMenuCreatorDialog::OnCancel()
{
    // Without changes it closes at once.
    return !m_has_changes || LAskTwoButtonsSecondDefault(ContentView(),
                                 "Do you want to discard the changes of the menu?", "Disc Menu", "Discard", "Cancel");
}

} // namespace

std::optional<LMovieManager::MenuMode> RunDiscMenuCreator(platform::View* parent, LMovieManager movie)
{
    DiscMenuCreatorDialog dialog(std::move(movie));
    // A cancel while the picture loads skips DoModal, and the answer is then empty, as after a
    // cancel in the window.
    const bool is_saved =
        dialog.LoadOwnPicture(parent) &&
        dialog.DoModal(
            parent, {.title = "Disc Menu Creator",
                        .width = 1040,
                        .height = 701,
                        .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); },
                        .soft_column = 100, // the templates
                        .soft_line = 100,   // and the preview
                        .most_given = {140, 240}});
    return is_saved ? std::optional(dialog.GetType()) : std::nullopt;
}
