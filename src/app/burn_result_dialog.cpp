#include "app/burn_result_dialog.h"

#include "discrec/driver/disk_burn_settings.h"
#include "discrec/driver/media_types.h"
#include "foundation/texts/format.h"
#include "platform/ui/window.h"
#include "windows/dialogs/dialog.h"
#include "windows/dialogs/message_box.h"
#include "windows/painting/gui_font.h"
#include "windows/resizable.h"
#include "windows/unattended.h"

namespace {

enum : int32_t { kIntroduction = 101, kErrorLabel, kError, kDetails };

std::string TextOf(const BurnErrorEntry& entry)
{
    if (entry.code == kVerificationFailed && !entry.message.empty())
        return entry.message;
    const std::string text = BurnErrorCode::GetCodeMessage(entry.code);
    return entry.message.empty() ? text : LFormat("%s - %s", text, entry.message);
}

// A cause that the person can do something about; empty for the others.
const char* FindAdvice(const BurnErrorCode& result)
{
    const platform::SenseData& sense = result.sense;
    if (!(result == kWriteFailed))
        return nullptr;
    if (sense.key == 5 && sense.asc == 0x3f && sense.ascq == 0 && LDiskBurnSettings().Overburn)
        return "Error writing an overburn disc - you have exceeded the maximum capacity of the disc, try again with "
               "less "
               "data";
    if (sense.key == 3 && sense.asc == 0x49)
        return "Error burning this disc - This error indicates you need to either lower the speed you selected to the "
               "burn "
               "the disc, or that your drive cannot reliably write to the particular brand of media you have "
               "loaded.\nPlease try using a lower speed especially if you selected the maximum speed, and if that also "
               "fails try a different brand of disc.";
    return nullptr;
}

class BurnErrorsDialog : public LDialog, private LResizable {
public:
    BurnErrorsDialog(const BurnErrorCode& result, int disk_type) : m_result(result), m_disk_type(disk_type) {}

    void CreateControls()
    {
        CreateStaticTextAt(kIntroduction,
            LFormat("There were errors burning your %s disc.", GetDiskTypeName(m_disk_type)), {}, 18, 14, 444, 21);
        CreateStaticTextAt(kErrorLabel, "Error Message:", {}, 18, 40, 444, 21);
        const bool only_details = m_result == kNoErrors && !m_result.entries.empty();
        CreateStaticTextAt(kError,
            only_details ? BurnErrorCode::GetCodeMessage(m_result.entries.front().code) : TextOf(m_result), {}, 18, 66,
            444, 63);
        LGuiFont bold;
        bold.CreateFont({}, {.bold = true}, 14 * GetScaleFactor());
        SetItemFont(GetItem(kError), bold);
        CreateListViewAt(kDetails, {.singleSelection = true}, 18, 136, 444, 200);
        static constexpr LVColDynamicGlobal kColumns[] = {{"Additional Error Information", 90, {}, true}, {nullptr, 0}};
        ListSetColumns(kDetails, kColumns);
        SetItemToolTip(kDetails, "Non critical errors", {});
        if (m_result.entries.empty())
            AddSense(m_result);
        for (const BurnErrorEntry& entry : m_result.entries) {
            ListAddRow(kDetails, TextOf(entry));
            AddSense(entry);
        }
        CreateSeparatorAt(kButtonRowSeparator, 18, 345, 444);
        CreateOkButtonAt(362, 361, 100);

        GetNSWindow()->setStyle(GetNSWindow()->style() | platform::kResizable);
        LResizable::window = this;
        minimumSize = GetClientSize();
        m_last_height = minimumSize.height;
        SetResizableHandler(this);
        SetMinClientSize(minimumSize.width, minimumSize.height);
    }

private:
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

    void AddSense(const BurnErrorEntry& entry)
    {
        if (entry.sense.key)
            ListAddRow(
                kDetails, LFormat("Sense Data: %.2x %.2x %.2x", entry.sense.key, entry.sense.asc, entry.sense.ascq));
    }

    const BurnErrorCode& m_result;
    int m_disk_type;
    int32_t m_last_height = 0;
};

} // namespace

void AcceptCancelledVerification(LTaskResult written, BurnErrorCode& result)
{
    if (written == LTaskResult::Cancelled && result == kVerificationFailed)
        result = BurnErrorCode(kNoErrors, "User canceled the Disc Verification. Disc burned successfully.");
}

void ShowBurnResult(platform::View* parent, const char* success_text, const BurnErrorCode& result, int disk_type)
{
    if (result == kCanceled || result == kNotPossibleYet)
        return;
    if (const char* const advice = FindAdvice(result)) {
        LMessageBox box(parent, advice, "Orvelle Disc Burning");
        box.style = LMessageBox::Style::Critical;
        box.Run();
        return;
    }
    if (result == kNoErrors && result.entries.empty()) {
        LMessageBox(parent, result.message.empty() ? success_text : result.message, "Orvelle Disc Burning").Run();
        return;
    }
    BurnErrorsDialog dialog(result, disk_type);
    dialog.DoModal(
        parent, {.title = "Burning Errors",
                    .width = 480,
                    .height = 398,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
