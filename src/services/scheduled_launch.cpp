#include "services/scheduled_launch.h"

#include "foundation/files/file.h"
#include "foundation/texts/format.h"
#include "platform/base/child_process.h"
#include "platform/base/files.h"
#include "platform/base/folders.h"

#include <ctime>
#include <unistd.h>

namespace {

std::string UnitName(const std::string& name)
{
    return "orvelle-schedule-" + name;
}

std::string UnitPath(const std::string& name, const char* kind)
{
    return LFormat("%s/systemd/user/%s.%s", platform::configFolder(), UnitName(name), kind);
}

bool Systemctl(const platform::Arguments& arguments)
{
    platform::Arguments command = {"systemctl", "--user", "--quiet"};
    command.insert(command.end(), arguments.begin(), arguments.end());
    return platform::run(command, {}, platform::Output::discard).succeeded();
}

// As the manager reads it: "%" stands for one of its own values, and a backslash begins an escape.
std::string Quote(const std::string& text)
{
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '%')
            quoted += "%%";
        else if (c == '"' || c == '\\' || uint8_t(c) < ' ')
            quoted += LFormat("\\x%02x", uint8_t(c));
        else
            quoted += c;
    }
    return quoted + "\"";
}

// Empty when that time never comes.
std::string MakeCalendar(const LaunchSchedule& schedule, LDateTime when)
{
    const time_t seconds = when;
    tm local;
    char text[40];
    const bool is_repeated = schedule.daily || schedule.weekly;
    if (!localtime_r(&seconds, &local) || (!is_repeated && when <= time(nullptr)))
        return "";
    strftime(text, sizeof text, is_repeated ? "*-*-* %H:%M:%S" : "%Y-%m-%d %H:%M:%S", &local);
    if (schedule.daily || !schedule.weekly)
        return text;

    constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    std::string days;
    for (int day = 0; day < 7; day++) {
        if (schedule.weekdayMask & 1 << day)
            days += (days.empty() ? "" : ",") + std::string(kDays[day]);
    }
    return days.empty() ? "" : days + " " + text;
}

} // namespace

bool ScheduleLaunch(const LaunchSchedule& schedule, const std::string& name, const std::string& program,
    const std::string& argument, LDateTime when)
{
    RemoveScheduledLaunch(name);
    const std::string calendar = MakeCalendar(schedule, when);
    // The colon: "$" in a path or an argument stands for itself.
    std::string command = Quote(":" + program) + " -scheduled_launch";
    if (!argument.empty())
        command += " " + Quote(argument);
    const bool is_scheduled =
        !calendar.empty() && platform::createFolders(platform::configFolder() + "/systemd/user", 0700) &&
        // A browser that it has opened goes on after its end.
        LReplaceFile(UnitPath(name, "service"),
            LFormat("[Unit]\nDescription=Orvelle\n\n[Service]\nExecStart=%s\nKillMode=process\n", command)) &&
        LReplaceFile(UnitPath(name, "timer"),
            LFormat("[Unit]\nDescription=Start of Orvelle\n\n[Timer]\nOnCalendar=%s\nAccuracySec=1s\n\n"
                    "[Install]\nWantedBy=timers.target\n",
                calendar)) &&
        Systemctl({"daemon-reload"}) && Systemctl({"enable", "--now", UnitName(name) + ".timer"});
    if (!is_scheduled)
        RemoveScheduledLaunch(name);
    return is_scheduled;
}

void RemoveScheduledLaunch(const std::string& name)
{
    if (access(UnitPath(name, "timer").c_str(), F_OK) == 0)
        Systemctl({"disable", "--now", UnitName(name) + ".timer"});
    const bool was_there = unlink(UnitPath(name, "timer").c_str()) == 0;
    if (unlink(UnitPath(name, "service").c_str()) == 0 || was_there)
        Systemctl({"daemon-reload"});
}
