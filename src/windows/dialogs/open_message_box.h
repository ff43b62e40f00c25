#pragma once

#include "windows/dialogs/message_box.h"

#include <functional>
#include <memory>

class LWindow;

// A question about work that goes on meanwhile. It goes with this object, when the work is done before the answer
// comes.
class LOpenMessageBox {
public:
    // Escape closes it without an answer.
    LOpenMessageBox(LMessageBox message, std::function<void(int button)> on_answer);
    ~LOpenMessageBox();
    LOpenMessageBox(const LOpenMessageBox&) = delete;
    LOpenMessageBox& operator=(const LOpenMessageBox&) = delete;

    bool IsOpen() const;

private:
    LMessageBox m_message;
    std::unique_ptr<LWindow> m_window;
};
