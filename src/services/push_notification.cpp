#include "services/push_notification.h"

#include "foundation/files/file.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/system_info.h"
#include "foundation/texts/dates.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/texts/tokens.h"
#include "foundation/texts/url_encoding.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <optional>

namespace {

using Action = LPushNotificationData::Action;

constexpr std::string_view kKnownKeys[] = {"id", "os", "osmin", "osmax", "appmin", "appmax", "svnmin", "svnmax",
    "datemin", "datemax", "body", "btn1act", "btn2act", "btn1label", "btn2label", "btn1data", "btn2data", "vital"};

const RelatedProgram* FindByPackage(std::string_view package)
{
    for (const RelatedProgram& program : RelatedPrograms()) {
        if (program.package == package)
            return &program;
    }
    return nullptr;
}

class Line {
public:
    explicit Line(std::string_view text) : m_values(LParseQueryString(text)) {}

    // The last one counts.
    std::string Text(const std::string& key) const
    {
        const auto [first, end] = m_values.equal_range(key);
        return first == end ? "" : std::prev(end)->second;
    }

    int Number(const std::string& key, int otherwise) const
    {
        const std::string text = Text(key);
        return text.empty() ? otherwise : int(std::clamp<int64_t>(LStringToInt64(text), INT_MIN, INT_MAX));
    }

    // Its author names the keys without which it would be wrong to show it.
    bool NeedsMoreThanWeKnow() const
    {
        const std::string vital = Text("vital");
        std::string_view left = vital;
        while (!left.empty()) {
            const std::string_view key = LTakeUntilAny(left, ",");
            left.remove_prefix(std::min<size_t>(left.size(), 1));
            if (key.empty())
                return false;
            if (m_values.Find(key) &&
                std::find(std::begin(kKnownKeys), std::end(kKnownKeys), key) == std::end(kKnownKeys))
                return true;
        }
        return false;
    }

    // None when it does something that we can't do.
    std::optional<LPushNotificationData::Button> Button(const std::string& key) const
    {
        const std::string action = Text(key + "act");
        const std::string data = Text(key + "data");
        LPushNotificationData::Button button;
        button.label = Text(key + "label");
        if (action.empty())
            return LPushNotificationData::Button{};
        if (action == "later") {
            button.action = Action::Later;
        } else if (action == "webpage") {
            button.action = Action::WebPage;
            button.address = data;
        } else if (action == "install") {
            button.action = Action::Install;
            button.program = FindByPackage(Line(data).Text("key"));
        }
        const bool can_do = button.action != Action::None && (button.action != Action::Install || button.program);
        return can_do ? std::optional(button) : std::nullopt;
    }

private:
    LQueryMap m_values;
};

std::optional<LPushNotificationData> Parse(const Line& line)
{
    const auto button1 = line.Button("btn1");
    const auto button2 = line.Button("btn2");
    if (!button1 || !button2 || line.NeedsMoreThanWeKnow())
        return std::nullopt;
    LPushNotificationData data = {.id = line.Text("id"),
        .os = line.Text("os"),
        .osmin = line.Number("osmin", 0),
        .osmax = line.Number("osmax", INT_MAX),
        .appmin = line.Number("appmin", 0),
        .appmax = line.Number("appmax", INT_MAX),
        .svnmin = line.Number("svnmin", 0),
        .svnmax = line.Number("svnmax", INT_MAX),
        .datemin = line.Text("datemin"),
        .datemax = line.Text("datemax"),
        .body = line.Text("body"),
        .button1 = *button1,
        .button2 = button1->action == Action::None ? LPushNotificationData::Button{} : *button2};
    const bool can_be_shown = !data.id.empty() && data.id.find('/') == data.id.npos && !data.body.empty();
    return can_be_shown ? std::optional(data) : std::nullopt;
}

LSettingsKey KeyOf(const LPushNotificationData& notification)
{
    return LSettingsKey(LFormat("PushNotifications/%s/", notification.id));
}

bool WasDealtWith(const LPushNotificationData& notification)
{
    constexpr int64_t kTwelveHours = 43'200;
    const LSettingsKey key = KeyOf(notification);
    const int64_t reminded = LStringToInt64(key.GetString("RemindLater"));
    return LStringToInt64(key.GetString("Viewed")) > 0 || (reminded > 0 && reminded + kTwelveHours > time(nullptr));
}

bool IsWithin(int value, int lowest, int highest)
{
    return value >= lowest && value <= highest;
}

bool IsToday(const LPushNotificationData& notification)
{
    LDateTime first = 0, last = 0;
    if (!LParseDateTime(notification.datemin, "0:00:00", first) ||
        !LParseDateTime(notification.datemax, "23:59:59", last))
        return false;
    const LDateTime now = time(nullptr);
    return now >= first && (last == 0 || now <= last);
}

} // namespace

bool LPushNotificationData::Matches() const
{
    uint8_t major, minor, bugfix;
    LGetOSVersion(major, minor, bugfix);
    return !WasDealtWith(*this) && (os.empty() || os == "linux") && IsWithin(major * 100 + minor, osmin, osmax) &&
           IsWithin(int(std::lround(LStringToDouble(kProgramVersion) * 100)), appmin, appmax) &&
           IsWithin(kProgramBuild, svnmin, svnmax) && IsToday(*this);
}

std::vector<LPushNotificationData> LReadPushNotifications(const std::string& path)
{
    std::vector<LPushNotificationData> all;
    LBufferedFile file;
    if (!file.Open(path))
        return all;
    for (std::string line; file.ReadLine(line) && !line.empty();) {
        if (auto data = Parse(Line(line)))
            all.push_back(std::move(*data));
    }
    return all;
}

void MarkNotificationViewed(const LPushNotificationData& notification)
{
    KeyOf(notification).SetString("Viewed", std::to_string(time(nullptr)));
    KeyOf(notification).DeleteValue("RemindLater");
}

void RemindLaterNotification(const LPushNotificationData& notification)
{
    KeyOf(notification).SetString("RemindLater", std::to_string(time(nullptr)));
    KeyOf(notification).DeleteValue("Viewed");
}
