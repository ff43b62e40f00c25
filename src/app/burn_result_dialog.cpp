#include "app/burn_result_dialog.h"

#include "foundation/system/unattended.h"
#include "foundation/texts/format.h"
#include "painting/gui_font.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/help.h"
#include "windows/resizable.h"

#include <algorithm>
#include <vector>

namespace {

enum : int32_t { kIntroduction = 101, kErrorLabel, kError, kDetails };

std::string TextOf(const BurnErrorEntry& entry)
{
    const bool says_it_all =
        entry.code == kVerificationFailed || entry.code == kTextsMissing || entry.code == kNoErrors;
    if (says_it_all && !entry.message.empty())
        return entry.message;
    const std::string text = BurnErrorCode::GetCodeMessage(entry.code);
    return entry.message.empty() ? text : LFormat("%s - %s", text, entry.message);
}

// A cause that the drive names itself; null for the others.
const char* FindAdviceOnSense(const BurnErrorCode& result, bool is_overburnt)
{
    const platform::SenseData& sense = result.sense;
    if (result != kWriteFailed)
        return nullptr;
    constexpr uint8_t kEndOfUserArea = 0x63, kPowerCalibration = 0x73;
    if (sense.key == 5 && sense.asc == kEndOfUserArea && sense.ascq == 0 && is_overburnt)
        return "Error writing an overburn disc - you have exceeded the maximum capacity of the disc, try again with "
               "less "
               "data";
    if (sense.key == 3 && sense.asc == kPowerCalibration)
        return "Error burning this disc - This error indicates you need to either lower the speed you selected to the "
               "burn "
               "the disc, or that your drive cannot reliably write to the particular brand of media you have "
               "loaded.\nPlease try using a lower speed especially if you selected the maximum speed, and if that also "
               "fails try a different brand of disc.";
    return nullptr;
}

// Nothing is wrong with the disc, but some names on it are others, players don't show them, or there was more to copy.
bool IsComplete(const BurnErrorCode& result)
{
    return result == kNoErrors && std::ranges::all_of(result.entries, [](const BurnErrorEntry& entry) {
        return entry.code == kNameChanged || entry.code == kTextsMissing || entry.code == kNoErrors;
    });
}

class BurnErrorsDialog : public LDialog, private LResizable {
public:
    BurnErrorsDialog(const BurnErrorCode& result, const char* work, std::string product)
        : m_result(result), m_work(work), m_product(std::move(product))
    {
    }

    void CreateControls()
    {
        if (IsComplete(m_result) && m_result.entries.front().code != kNameChanged) {
            const bool has_no_titles = m_result.entries.front().code == kTextsMissing;
            CreateStaticTextAt(kIntroduction,
                LFormat("Your %s is complete, but %s:", m_product,
                    has_no_titles ? "players can't show its titles" : "not quite as wanted"),
                {}, 18, 14, 444, 21);
            std::vector<std::string> rows;
            for (const BurnErrorEntry& entry : m_result.entries)
                rows.push_back(TextOf(entry));
            CreateDetails(has_no_titles ? "Missing Titles" : "Differences", rows, 44);
        } else if (IsComplete(m_result)) {
            const size_t count = m_result.entries.size();
            CreateStaticTextAt(kIntroduction,
                LFormat("Your %s is complete. %d %s changed to suit it:", m_product, count,
                    count == 1 ? "name was" : "names were"),
                {}, 18, 14, 444, 21);
            std::vector<std::string> rows;
            for (const BurnErrorEntry& entry : m_result.entries)
                rows.push_back(entry.message);
            CreateDetails("Changed Names", rows, 44);
        } else {
            CreateErrors();
        }
        CreateSeparatorAt(kButtonRowSeparator, 18, 345, 444);
        CreateHelpButtonAt(18, 361);
        CreateOkButtonAt(362, 361, 100);

        GetNativeWindow()->setStyle(GetNativeWindow()->style() | platform::kResizable);
        LResizable::window = this;
        minimumSize = GetClientSize();
        m_last_height = minimumSize.height;
        SetResizableHandler(this);
        SetMinClientSize(minimumSize.width, minimumSize.height);
        const int32_t around_rows = int32_t(60 * GetScaleFactor()), widest = int32_t(960 * GetScaleFactor());
        const platform::Window& native = *GetNativeWindow();
        const platform::Rect room = native.contentRectForFrame(native.screen().visibleFrame); // "OK" stays in sight
        SetWindowSize(std::min(std::clamp(m_widest_row + around_rows, minimumSize.width, widest),
                          int32_t(room.width * GetScaleFactor())),
            std::min(minimumSize.height, int32_t(room.height * GetScaleFactor())));
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "burn_errors"); }

    void CreateErrors()
    {
        CreateStaticTextAt(
            kIntroduction, LFormat("There were errors %s your %s.", m_work, m_product), {}, 18, 14, 444, 21);
        CreateStaticTextAt(kErrorLabel, "Error Message:", {}, 18, 40, 444, 21);
        const bool only_details = m_result == kNoErrors && !m_result.entries.empty();
        const std::string advice = FindAdvice(m_result);
        CreateStaticTextAt(kError,
            !advice.empty() ? advice
            : only_details  ? BurnErrorCode::GetCodeMessage(m_result.entries.front().code)
                            : TextOf(m_result),
            {}, 18, 66, 444, 63);
        LGuiFont bold;
        bold.CreateFont({}, {.bold = true}, 14 * GetScaleFactor());
        SetItemFont(GetItem(kError), bold);

        std::vector<std::string> rows;
        const LRectangle room = GetItemRect(kError);
        const bool is_cut = GetItemCaptionHeight(kError, room.Width()) > room.Height(); // paths can be long
        if (!advice.empty() || (is_cut && m_result.entries.empty()))
            rows.push_back(TextOf(m_result)); // the drive's words, or all of them
        if (m_result.entries.empty())
            AddSense(rows, m_result);
        for (const BurnErrorEntry& entry : m_result.entries) {
            rows.push_back(TextOf(entry));
            AddSense(rows, entry);
        }
        CreateDetails("Additional Error Information", rows, 136);
        SetItemToolTip(kDetails, "Non critical errors", {});
    }

    static void AddSense(std::vector<std::string>& rows, const BurnErrorEntry& entry)
    {
        if (entry.sense.key)
            rows.push_back(LFormat("Sense Data: %.2x %.2x %.2x", entry.sense.key, entry.sense.asc, entry.sense.ascq));
    }

    // Paths can be long: the column is as wide as the longest row, and so is the window as far as that is pleasant.
    void CreateDetails(const char* title, const std::vector<std::string>& rows, double y)
    {
        CreateListViewAt(kDetails, {.singleSelection = true, .horizontalScroller = true}, 18, y, 444, 336 - y);
        for (const std::string& row : rows)
            m_widest_row = std::max(m_widest_row, MeasureText(row));
        const int32_t characters = m_widest_row * 100 / LCharactersWide(*this, 100) + 4;
        const LVColDynamicGlobal columns[] = {{title, characters}, {nullptr, 0}};
        ListSetColumns(kDetails, columns);
        for (const std::string& row : rows)
            ListAddRow(kDetails, row);
    }

    bool OnResize(int32_t width, int32_t height) override
    {
        for (const int32_t id : {kIntroduction, kErrorLabel, kError, kDetails}) {
            const LRectangle rect = GetItemRect(id);
            const int32_t taller = id == kDetails ? height - m_last_height : 0;
            SetItemRect(id, rect.left, rect.top, width - 2 * rect.left, rect.Height() + taller);
        }
        m_last_height = height;
        PlaceDialogButtons(0, 0, width, height);
        return true;
    }

    const BurnErrorCode& m_result;
    const char* const m_work;
    const std::string m_product; // "Data DVD disc"
    int32_t m_last_height = 0;
    int32_t m_widest_row = 0;
};

} // namespace

std::string FindAdvice(const BurnErrorCode& result)
{
    const char* const advice = FindAdviceOnSense(result, false);
    return advice                   ? advice
           : result == kWriteFailed ? "The disc can't be written here. Try another disc or a lower speed."
                                    : "";
}

void TellBurnDetails(const BurnErrorCode& result)
{
    for (const BurnErrorEntry& entry : result.entries)
        if (entry.code != result.code || entry.message != result.message)
            LTellUnattended({}, TextOf(entry));
}

void ShowBurnResult(LPerson& person, platform::View* parent, const char* success_text, const BurnErrorCode& result,
    std::optional<DiskType> disk_type, bool is_overburnt, bool is_image)
{
    if (result == kCanceled)
        return;
    constexpr const char* kCaption = "Orvelle Disc Burning";
    if (const char* const advice = FindAdviceOnSense(result, is_overburnt)) {
        person.Ask({.text = advice, .caption = kCaption, .kind = LQuestion::Kind::Error});
        return;
    }
    if (result == kNoErrors && result.entries.empty()) {
        person.Ask({.text = result.message.empty() ? success_text : result.message, .caption = kCaption});
        return;
    }
    const char* work = "burning";
    std::string product = "disc";
    if (!disk_type) {
        work = "erasing";
    } else if (is_image) {
        work = "saving";
        product = "image file";
    } else if (disk_type != kDiscImage) {
        product = LFormat("%s disc", GetDiskTypeName(*disk_type));
    }
    BurnErrorsDialog dialog(result, work, product);
    const char* const complete = is_image ? "The Image File Is Complete" : "The Disc Is Complete";
    dialog.DoModal(
        parent, {.title = IsComplete(result) ? complete : "Burning Errors",
                    .width = 480,
                    .height = 398,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
