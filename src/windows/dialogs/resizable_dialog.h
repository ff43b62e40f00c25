#pragma once

#include "windows/dialogs/dialog.h"
#include "windows/key_handler.h"
#include "windows/resizable.h"

// A dialog that can be resized, and opens where and as large as it was when it closed.
class LResizableDialog : public LDialog, public LKeyHandler, public LResizable {
public:
    // Sizes are dialog units. True when it ended with OK.
    bool DoModal(platform::View* parent, const std::string& section, LPixelSize size, LPixelSize minimum);

    void Close() override { EndDialog(m_as_panel ? kCommandOK : kCommandCancel); }
    void Destroy() override;

protected:
    bool OnResize(int32_t width, int32_t height) override;

private:
    std::string m_section; // of the settings
};
