#pragma once

#include "windows/dialogs/dialog.h"

#include <string>
#include <vector>

// A question with several answers, each on a large button with a note.
class LChoiceDialog : public LDialog {
public:
    struct Choice {
        int32_t id;
        std::string title;
        std::string note;
    };

    struct Question {
        std::string title;   // of the window
        std::string message; // in large letters
        std::string detail;  // below it; may be empty
        std::vector<Choice> choices;
        int32_t defaultId = 0; // the choice that Return presses; the first one when none has this id
        bool closable = false; // with a close box, and a button "Close" instead of "Cancel"
    };

    LChoiceDialog(platform::View* parent, Question question) : m_parent(parent), m_question(std::move(question)) {}

    // The id of the choice, or -1.
    int32_t DoModal();

    void DisableCancel() { m_cancellable = false; } // only a choice ends the dialog

    bool showCancel = true; // false: only Escape and the close box cancel
    bool showAgainBox = false;
    bool showAgain = true; // the state of that check box, before and after
    std::string showAgainText = "Show this dialog again";

protected:
    void OnInitDialog() override;
    bool OnCancel() override { return m_cancellable; }
    void OnCommand(int32_t command, int32_t extra) override;
    void OnDestroy() override;

private:
    bool HasCancelButton() const { return m_cancellable && showCancel; }
    void CreateControls();
    int MeasureWidth() const;
    int PlaceControls(int width); // returns the height that they take

    platform::View* m_parent;
    Question m_question;
    int32_t m_answer = -1;
    bool m_cancellable = true;
};
