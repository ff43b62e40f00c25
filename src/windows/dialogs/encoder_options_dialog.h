#pragma once

#include "windows/dialogs/dialog.h"

// The base of the dialogs with the options of an audio encoder. Where OK starts something, it says so.
class LEncoderOptionsDialog : public LDialog {
public:
    void SetOkText(std::string_view text) { m_ok_text = text; }

protected:
    void OnInitDialog() override { ButtonSetText(kCommandOK, m_ok_text); }

private:
    LStringShortTemplate<char> m_ok_text = "OK";
};
