/*
 * Stands in for a person while a script runs: questions get their prepared answer, and tasks go to
 * a watcher if there is one, or else run with a progress that shows nothing. Reasons for what was
 * left out gather in missing and not_needed, from questions as well as from TellLeftOut.
 */
#include "foundation/person.h"

#include "foundation/system/unattended.h"
#include "foundation/threads/main_thread_progress.h"
#include "platform/base/loop.h"

#include <algorithm>

namespace {

class UnseenProgress : public LMainThreadProgress {
public:
    UnseenProgress(const std::string& title, const bool& is_cancelled) : m_title(title), m_stop(is_cancelled) {}

    void ShowError(std::string_view text) override { LTellUnattended(m_title, text); }

private:
    void HandleEvents() override
    {
        // Handles what the loop has ready without waiting for more. The flag is read afterwards,
        // so a Cancel made by one of those events counts at once.
        while (platform::runOnce(0))
            ;
        m_cancelled = m_stop;
    }

    const std::string& m_title;
    // A reference, since Cancel may set the flag while the task runs; a copy would miss that.
    const bool& m_stop;
};

} // namespace

std::string Shorten(const std::vector<std::string>& lines)
{
    constexpr size_t kMost = 10;
    std::string text;
    for (size_t i = 0; i < std::min(lines.size(), kMost); i++)
        text += (i ? "\n" : "") + lines[i];
    // Twelve lines give the first ten and "... and 2 more"; exactly ten stay as they are.
    return lines.size() > kMost ? text + LFormat("\n... and %d more", lines.size() - kMost) : text;
}

int LNobody::Ask(const LQuestion& question)
{
    if (!question.for_script.empty())
        missing.push_back(question.for_script);
    return question.if_nobody;
}

LTaskResult LNobody::Watch(const LLongTask& task)
{
    if (m_watching)
        return m_watching->Watch(task);
    UnseenProgress progress(task.title, m_is_cancelled);
    return task.run(progress);
}

void LNobody::TellLeftOut(const std::vector<std::string>& more_missing, const std::vector<std::string>& more_not_needed)
{
    missing.insert(missing.end(), more_missing.begin(), more_missing.end());
    not_needed.insert(not_needed.end(), more_not_needed.begin(), more_not_needed.end());
}
