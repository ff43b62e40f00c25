#pragma once

#include "foundation/person.h"

class LWindow;

// Is asked in boxes, and watches long tasks in progress windows, over a window.
class LPersonAtWindow : public LPerson {
public:
    explicit LPersonAtWindow(LWindow& window) : m_window(window) {}

    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override;
    LTaskResult Watch(const LLongTask& task) override;
    void TellLeftOut(const std::vector<std::string>& missing, const std::vector<std::string>& not_needed) override;

private:
    LWindow& m_window;
};
