#pragma once

#include "platform/base/loop.h"
#include "windows/dialogs/dialog.h"

enum class LWindowNotice;

// A small window that belongs to another one without blocking it: it hides while its owner is miniaturised and closes
// with it. With automatic closing it goes as soon as the person turns elsewhere.
class LToolWindow : public LDialog {
public:
    LToolWindow() { m_as_panel = true; }

    void SetAutoClose(bool auto_close);

    // Shows the window and returns at once; so does DoModal.
    bool RunModal(LWindow* owner, ShowAt place) override;

    void EndDialog(int32_t result) override;
    void OnDeactivate() override;

protected:
    bool m_show = true; // false: it is made, but stays hidden

private:
    void FollowOwner(LWindowNotice notice);

    bool m_auto_close = false;
    platform::Token m_following;
};
