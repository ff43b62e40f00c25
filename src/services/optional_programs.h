#pragma once

#include "controls/wizard.h"
#include "services/related_programs.h"

#include <string_view>
#include <vector>

// Programs that are not there yet, for the person to tick. What is ticked opens in the software centre, one after the
// other. A mask names programs by their place in RelatedPrograms.

std::vector<const RelatedProgram*> FindMissingPrograms(); // as many as a page has room for

void ShowOptionalProgramsWizard(platform::View* parent);
void RunRelatedInstallWizard(unsigned mask, platform::View* parent = nullptr); // nothing for 0
bool StartRelatedInstallProcess(unsigned mask);                                // the same in a process of its own
void HandleInstallRelatedSwitch(std::string_view hexadecimal);                 // what that process does

// The rows of programs in a window, from the given line on, in points.
class OptionalProgramRows {
public:
    explicit OptionalProgramRows(LWindow& window) : m_window(window) {}

    void Create(double x, double y, double width);
    bool OnCommand(int32_t command); // "Select all"
    void Update();
    void Clear();
    size_t Count() const { return m_programs.size(); }
    double Height() const; // points
    unsigned Mask() const; // of what is ticked

private:
    LWindow& m_window;
    std::vector<const RelatedProgram*> m_programs;
};

class OptionalProgramsPage : public LWizardPage {
public:
    // In the wizard of an installation "Skip" takes the place of "Cancel".
    explicit OptionalProgramsPage(bool is_first_run) : m_is_first_run(is_first_run), m_rows(*this) {}

    void AddTo(LWizard& wizard);
    const unsigned& Mask() const { return m_mask; } // once the page was left

    void OnInitDialog() override;
    void OnSetActive() override;
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    bool OnOK() override;
    bool OnCancel() override;

private:
    const bool m_is_first_run;
    bool m_is_skipped = false;
    unsigned m_mask = 0;
    OptionalProgramRows m_rows;
};

// Offers the missing programs unasked. "Ask Me Later" sets the count of runs, after which it comes, back to 0.
class OptionalProgramsDialog : public LDialog {
public:
    OptionalProgramsDialog() : m_rows(*this) {}

    void OnInitDialog() override;
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    bool OnOK() override;
    bool OnCancel() override;

private:
    OptionalProgramRows m_rows;
};
