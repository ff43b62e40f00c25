#pragma once

#include "foundation/threads/thread.h"
#include "platform/base/loop.h"
#include "services/push_notification.h"

class LInfoBar;
class LWindow;

// Shows at most one of the maker's announcements in a run of the program. Does nothing without the person's consent.
class LPushNotificationClient {
public:
    static constexpr uint32_t kFiveMinutes = 300'000;

    // Nobody is disturbed at the start, nor in the very first run.
    void Start(LWindow& owner, LInfoBar& info_bar, uint32_t delay = kFiveMinutes);
    void Stop();

    bool OnCommand(int32_t command); // true for those of the info bar's buttons

private:
    // Fetches them once a week and reads them; what is shown is up to the main thread.
    class Reader : public LThread {
    public:
        ~Reader() override { StopAndWait(); }

        uint32_t delay = 0;
        std::vector<LPushNotificationData> notifications; // once it has finished

    private:
        void Run() override;
    };

    void ShowNext();
    void Press(const LPushNotificationData& shown, const LPushNotificationData::Button& button);

    LWindow* m_owner = nullptr;
    LInfoBar* m_info_bar = nullptr;
    LPushNotificationData m_shown; // without an id when none is
    Reader m_reader;
    platform::Token m_next_step;
};
