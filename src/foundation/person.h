#pragma once

#include "foundation/threads/task_progress.h"

#include <functional>
#include <string>
#include <vector>

// A question with up to three buttons, or a message.
struct LQuestion {
    enum class Kind { Information, Warning, Error };

    std::string text, caption;
    std::vector<std::string> buttons = {"OK"};
    int by_return = 0;           // the button that Return presses
    int if_closed = -1;          // the answer of Escape and the x where there is no "Cancel"; -1: the second button
    int if_nobody = 0;           // the answer of a script's run; also -1, when that is a case of its own
    std::string for_script = {}; // what a script hears in its place: why not everything went as it was asked for
    Kind kind = Kind::Information;
    bool* never_again = nullptr; // its check box; once set, nobody is asked
    std::string never_again_text = "Do not tell me this again";
};

struct LLongTask {
    std::string title;
    std::function<LTaskResult(LTaskProgress&)> run;
    bool tells_time_left = false;
    bool writes_disc = false;                  // which is lost when the computer sleeps
    std::string stop_question = {};            // before a cancel that ruins a disc
    std::function<bool()> would_ruin_now = {}; // none: it always would
    bool is_for_disc = false;                  // that is written next: not while stop_question is still open
};

// Whoever sits at the computer: before a window, or nobody, while a script runs.
class LPerson {
public:
    virtual ~LPerson() = default;

    virtual bool IsThere() const = 0;               // then other dialogs may open, too
    virtual int Ask(const LQuestion& question) = 0; // the number of the button, from 0 on
    virtual LTaskResult Watch(const LLongTask& task) = 0;

    // Each with its reason. A disc is complete without what isn't needed; without what is missing it only looks so.
    virtual void TellLeftOut(const std::vector<std::string>& missing, const std::vector<std::string>& not_needed) = 0;
};

// As many lines as a message has room for.
std::string Shorten(const std::vector<std::string>& lines);

// A script: it goes on as every question says for that case, and hears at its end what was left out. Somebody may watch
// its tasks all the same.
class LNobody : public LPerson {
public:
    explicit LNobody(LPerson* watching = nullptr) : m_watching(watching) {}

    bool IsThere() const override { return false; }
    int Ask(const LQuestion& question) override;
    LTaskResult Watch(const LLongTask& task) override;
    void TellLeftOut(const std::vector<std::string>& missing, const std::vector<std::string>& not_needed) override;

    void Cancel() { m_is_cancelled = true; } // the task that runs, and those to come

    std::vector<std::string> missing, not_needed;

private:
    LPerson* m_watching;
    bool m_is_cancelled = false;
};
