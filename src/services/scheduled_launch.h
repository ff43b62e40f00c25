#pragma once

#include "foundation/texts/dates.h"

#include <string>

// Has the user's service manager start a program at a later time, whether Orvelle runs then or not. The program gets
// "-scheduled_launch" and, if there is one, a further argument.
struct LaunchSchedule {
    bool daily = false;  // at this time of the day
    bool weekly = false; // the same, on some days of the week; neither: once, at this very time
    int weekdayMask = 0; // bit 0 is Sunday
};

// A second schedule with the same name, of letters and digits, takes the first one's place. False when the program
// won't be started; nothing is left behind then.
bool ScheduleLaunch(const LaunchSchedule& schedule, const std::string& name, const std::string& program,
    const std::string& argument, LDateTime when);
void RemoveScheduledLaunch(const std::string& name);
