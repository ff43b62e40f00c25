#pragma once

#include "services/related_programs.h"

#include <climits>
#include <string>
#include <vector>

// An announcement of the maker, as a line of the file that the server keeps for this program.
struct LPushNotificationData {
    enum class Action { None, WebPage, Install, Later };

    struct Button {
        Action action = Action::None;
        std::string label;
        std::string address;                     // of the page
        const RelatedProgram* program = nullptr; // to install and start
    };

    std::string id;
    std::string os; // empty: any
    int osmin = 0, osmax = INT_MAX;
    int appmin = 0, appmax = INT_MAX;
    int svnmin = 0, svnmax = INT_MAX;
    std::string datemin, datemax; // 2026-12-25; empty: no limit
    std::string body;
    Button button1, button2;

    // Whether it is meant for this computer, this program and today, and the person hasn't dealt with it.
    bool Matches() const;
};

// Without those that this program doesn't fully understand. The first empty line ends the file.
std::vector<LPushNotificationData> LReadPushNotifications(const std::string& path);

void MarkNotificationViewed(const LPushNotificationData& notification);
void RemindLaterNotification(const LPushNotificationData& notification);
