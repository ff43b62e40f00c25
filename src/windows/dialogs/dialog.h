#pragma once

#include "foundation/texts/short_string.h"
#include "windows/layout/layout_table.h"
#include "windows/window.h"

#include <functional>
#include <memory>

// Describes a dialog: its title, the least size of its content in points, and who makes its controls.
struct LDialogGenData {
    // Makes the controls at pixels counted from the origin; for a dialog also the separator and the buttons below it.
    using Creator = std::function<void(LWindow& window, int32_t origin_x, int32_t origin_y, bool is_dialog)>;

    LStringShortTemplate<char> title;
    int32_t width = 0;
    int32_t height = 0;
    Creator createControls = {};
    bool closable = true;
    // Where it gives way on a screen that is too small for it: controls that lie across this column or this line become
    // smaller, those beyond move. Points. What is too large even so is scrolled.
    int32_t soft_column = 0;
    int32_t soft_line = 0;
    platform::Size most_given = {10'000, 10'000};
};

// The controls of a window that has become smaller by so much give way at this place, as above.
void LGiveWay(const platform::View& content, platform::Point soft, platform::Size missing);

// The base of every window whose controls are placed by a layout. Its window is made by one of the functions below;
// when a modal run ends, the window goes and the layout is empty again, so that the object can be run once more.
class LDialog : public LWindow {
public:
    LDialog() : m_layout(std::make_shared<LGUILayoutRootTable>(*this, LGUILayoutRootTable::Mode::Dialog)) {}

    // Each makes the window, runs it over the parent's, and tells whether it ended with OK. A dialog that is open
    // already only comes to the front.
    bool DoModal(platform::View* parent, const LDialogGenData& description);
    bool DoModalSized(platform::View* parent, int32_t half_width, int32_t half_height); // points
    bool DoModalSizedInDialogUnits(platform::View* parent, float width, float height);

    // Makes the window but doesn't show it. One that is open already comes to the front.
    void CreateFromGenData(const LDialogGenData& description, platform::View* owner = nullptr);

    bool RunModal(LWindow* parent, ShowAt place) override;
    void FitToScreen() override;

    // Places what is in the layout. Pixels of the client area.
    virtual void LayoutControls(int32_t x, int32_t y, int32_t width, int32_t height);

    // What the row of buttons adds below the layout.
    virtual int32_t GetExtraHeight() const;

protected:
    LGUILayoutTable& Layout() { return *m_layout; }
    LPixelSize SizeFor(const LDialogGenData& description); // what its content needs, and the layout

    bool m_as_panel = false; // a small window that belongs to another one

private:
    bool BringToFront();                                                     // false when there is no window yet
    platform::Size MissingOnScreen(const LDialogGenData& description) const; // points
    void CreateOver(platform::View* owner);

    std::shared_ptr<LGUILayoutRootTable> m_layout;
};
