// Plays a DVD-Video like a viewer who tries everything, and tells where each button, key and title leads.
//
// Every try is made by a fresh player in a process of its own, from inserting the disc on: a try that crashes or
// hangs the player is a result like any other, and the keys pressed before it are a recipe to see it again.

#include "player.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <functional>
#include <set>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

struct Action {
    enum Kind { Press, LeaveAlone, TitleEnds, MenuKey, TopMenuKey } kind;
    int button = 0;
};
using Path = std::vector<Action>;

struct Outcome {
    Place place;
    Page page;
    bool buttons_change = false;
};

struct Menu {
    Place place;
    Page page;
    Path path;
    std::vector<Place> goes; // for each button
    Outcome alone;
};

struct Chapter {
    Place start;
    Place next;
};

struct Contents {
    Place place;
    int titles = 0;
    int chapters[99] = {};
};

struct Title {
    bool reached = false;
    Path path;
    std::vector<Chapter> chapters;
    std::vector<Place> ends; // more than one when it matters how the title was entered
    Place menu_key;
    Place top_menu_key;
};

Path operator+(Path path, Action action)
{
    path.push_back(action);
    return path;
}

std::string text(const char* format, auto... values)
{
    char buffer[400];
    std::snprintf(buffer, sizeof buffer, format, values...);
    return buffer;
}

std::string clock_time(int64_t milliseconds)
{
    const int64_t seconds = milliseconds / 1000;
    return text(
        "%d:%02d:%02d.%03d", int(seconds / 3600), int(seconds / 60 % 60), int(seconds % 60), int(milliseconds % 1000));
}

std::string name(const Place& place)
{
    switch (place.kind) {
    case Place::Menu: {
        const std::string domain = place.title_set ? text("VTS%d", place.title_set) : "VMGM";
        return text("menu %s/%d", domain.c_str(), place.chain) + (place.cell > 1 ? text(" cell %d", place.cell) : "");
    }
    case Place::Title:
        return text("title %d chapter %d", place.title, place.chapter);
    case Place::Stopped:
        return "stop";
    case Place::Nothing:
        return "nothing";
    case Place::Stuck:
        return "stuck at a still picture without buttons";
    case Place::Endless:
        return "endless loop";
    case Place::Failed:
        return text("error (%s)", place.reason);
    case Place::Crashed:
        return "player crashed";
    }
    return {};
}

std::string name_and_time(const Place& place)
{
    return name(place) + (place.kind == Place::Title ? " at " + clock_time(place.milliseconds) : "");
}

bool is_broken(const Place& place)
{
    return place.kind == Place::Stuck || place.kind == Place::Endless || place.kind == Place::Failed ||
           place.kind == Place::Crashed;
}

class Walk {
public:
    Walk(const char* disc, unsigned seconds) : disc_(disc), seconds_(seconds) {}

    bool run();
    void print() const;
    void print_json() const;
    bool is_healthy() const { return problems_.empty(); }

private:
    template<class Result>
    Result try_alone(const std::function<Result(Player&)>& play, Place Result::*place) const;
    Contents read_contents() const;
    Outcome go(const Path& path) const;
    bool is_listed(const Place& place) const;
    bool arrive(const Outcome& outcome, const Path& path);
    void follow_end(const Path& path, int title);
    void explore_menu(size_t index);
    void explore_title(int number);
    void play_chapters(int number);

    void judge_button(const Menu& menu, unsigned number);
    void judge_arrows(const Menu& menu);
    void judge_title(int number);
    void judge();
    void problem(const std::string& what) { problems_.push_back(what); }

    const char* disc_;
    unsigned seconds_;
    bool load_title_set_ = true;
    Outcome first_;
    std::vector<Menu> menus_;
    std::vector<Title> titles_; // title 1 is the first
    std::vector<int> open_titles_;
    std::vector<std::string> problems_;
};

// Lets a player of its own try something. What kills or hangs it becomes the result's place.
template<class Result>
Result Walk::try_alone(const std::function<Result(Player&)>& play, Place Result::*place) const
{
    Result result;
    int ends[2];
    if (pipe(ends) != 0)
        std::exit(2);
    const pid_t child = fork();
    if (child < 0)
        std::exit(2);
    if (child == 0) {
        alarm(seconds_);
        const int nowhere = open("/dev/null", O_WRONLY);
        dup2(nowhere, STDOUT_FILENO);
        dup2(nowhere, STDERR_FILENO);
        Player player(disc_, load_title_set_);
        if (player.is_open())
            result = play(player);
        else
            (result.*place).kind = Place::Failed;
        const ssize_t written = write(ends[1], &result, sizeof result);
        _exit(written == sizeof result ? 0 : 1);
    }
    close(ends[1]);
    size_t have = 0;
    for (ssize_t got; have < sizeof result &&
                      (got = read(ends[0], reinterpret_cast<char*>(&result) + have, sizeof result - have)) > 0;)
        have += got;
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    if (have < sizeof result) {
        result = {};
        (result.*place).kind = WIFSIGNALED(status) && WTERMSIG(status) == SIGALRM ? Place::Endless : Place::Crashed;
    }
    return result;
}

Outcome Walk::go(const Path& path) const
{
    return try_alone<Outcome>(
        [&](Player& player) {
            Outcome outcome;
            outcome.place = player.start();
            for (const Action& action : path) {
                switch (action.kind) {
                case Action::Press:
                    outcome.place = player.press(action.button);
                    break;
                case Action::LeaveAlone:
                    outcome.place = player.wait(outcome.buttons_change);
                    break;
                case Action::TitleEnds:
                    outcome.place = player.play_out_title();
                    break;
                case Action::MenuKey:
                    outcome.place = player.call_menu(DVD_MENU_Root);
                    break;
                case Action::TopMenuKey:
                    outcome.place = player.call_menu(DVD_MENU_Title);
                    break;
                }
            }
            outcome.page = player.page();
            return outcome;
        },
        &Outcome::place);
}

// Whether the disc's list of titles has the one that plays.
bool Walk::is_listed(const Place& place) const
{
    return place.kind == Place::Title && place.title >= 1 && place.title <= int(titles_.size());
}

// Notes a menu or title that was not known yet. True when it was.
bool Walk::arrive(const Outcome& outcome, const Path& path)
{
    const Place& place = outcome.place;
    if (place.kind == Place::Menu) {
        for (const Menu& menu : menus_)
            if (name(menu.place) == name(place))
                return true;
        menus_.push_back({place, outcome.page, path, {}, {}});
        return false;
    }
    if (!is_listed(place))
        return true;
    Title& title = titles_[place.title - 1];
    if (title.reached)
        return true;
    title.reached = true;
    title.path = path;
    open_titles_.push_back(place.title);
    return false;
}

void Walk::follow_end(const Path& path, int number)
{
    const Path to_end = path + Action{Action::TitleEnds};
    const Outcome end = go(to_end);
    std::vector<Place>& ends = titles_[number - 1].ends;
    if (std::none_of(ends.begin(), ends.end(), [&](const Place& known) { return name(known) == name(end.place); }))
        ends.push_back(end.place);
    arrive(end, to_end);
}

void Walk::explore_menu(size_t index)
{
    const Menu menu = menus_[index];
    std::vector<Place> goes;
    for (unsigned button = 1; button <= menu.page.count; button++) {
        const Path path = menu.path + Action{Action::Press, int(button)};
        const Outcome outcome = go(path);
        goes.push_back(outcome.place);
        const bool known = arrive(outcome, path);
        if (known && is_listed(outcome.place))
            follow_end(path, outcome.place.title);
    }
    const Path waiting = menu.path + Action{Action::LeaveAlone};
    const Outcome alone = go(waiting);
    arrive(alone, waiting);
    menus_[index].goes = goes;
    menus_[index].alone = alone;
}

void Walk::explore_title(int number)
{
    const Path path = titles_[number - 1].path;
    follow_end(path, number);
    const Path menu_key = path + Action{Action::MenuKey};
    const Path top_menu_key = path + Action{Action::TopMenuKey};
    const Outcome menu = go(menu_key);
    const Outcome top_menu = go(top_menu_key);
    titles_[number - 1].menu_key = menu.place;
    titles_[number - 1].top_menu_key = top_menu.place;
    arrive(menu, menu_key);
    arrive(top_menu, top_menu_key);
}

void Walk::play_chapters(int number)
{
    std::vector<Chapter>& chapters = titles_[number - 1].chapters;
    for (size_t i = 0; i < chapters.size(); i++)
        chapters[i] = try_alone<Chapter>(
            [&](Player& player) {
                Chapter chapter;
                chapter.start = player.play_chapter(number, i + 1);
                if (chapter.start.kind == Place::Title)
                    chapter.next = player.play_out_chapter();
                return chapter;
            },
            &Chapter::start);
}

Contents Walk::read_contents() const
{
    return try_alone<Contents>(
        [](Player& player) {
            Contents contents;
            contents.titles = std::min(player.title_count(), 99);
            for (int i = 0; i < contents.titles; i++)
                contents.chapters[i] = player.chapter_count(i + 1);
            return contents;
        },
        &Contents::place);
}

bool Walk::run()
{
    Contents contents = read_contents();
    if (is_broken(contents.place)) {
        load_title_set_ = false;
        contents = read_contents();
    }
    if (contents.place.kind == Place::Failed)
        return false;
    titles_.resize(contents.titles);
    for (size_t i = 0; i < titles_.size(); i++)
        titles_[i].chapters.resize(contents.chapters[i]);

    first_ = go({});
    arrive(first_, {});
    for (size_t menu = 0, title = 0; menu < menus_.size() || title < open_titles_.size();) {
        if (menu < menus_.size())
            explore_menu(menu++);
        else
            explore_title(open_titles_[title++]);
    }
    for (size_t i = 0; i < titles_.size(); i++)
        play_chapters(i + 1);
    judge();
    return true;
}

// What a button's command asks for when it is a plain jump: the title on the disc, or the chapter.
struct Promise {
    int title = 0;
    int chapter = 0;
};

Promise promise(const uint8_t* command)
{
    if (command[0] != 0x30)
        return {};
    switch (command[1]) {
    case 2:
        return {command[5] & 0x7f, 1};
    case 5:
        return {0, (command[2] << 8 | command[3]) & 0x3ff};
    }
    return {};
}

bool is_exit(const uint8_t* command)
{
    return command[0] == 0x30 && command[1] == 1;
}

// Some buttons only set a register, for example the language of the sound: they lead nowhere on purpose.
bool only_sets_something(const uint8_t* command)
{
    return command[0] >> 5 >= 2;
}

bool is_inside(const Button& button, const Page& page)
{
    return button.left <= button.right && button.top <= button.bottom && button.right < page.width &&
           button.bottom < page.height;
}

void Walk::judge_button(const Menu& menu, unsigned number)
{
    const Button& button = menu.page.buttons[number - 1];
    const Place& goes = menu.goes[number - 1];
    const std::string who = text("%s button %u", name(menu.place).c_str(), number);

    if (!is_inside(button, menu.page))
        problem(who + text(" lies outside the picture: %u,%u to %u,%u", button.left, button.top, button.right,
                          button.bottom));

    const Promise promised = promise(button.command);
    std::string asked;
    if (promised.title > int(titles_.size()))
        asked = text(" asks for title %d, which is missing, and", promised.title);
    else if (promised.title)
        asked = text(" asks for title %d and", promised.title);
    else if (promised.chapter)
        asked = text(" asks for chapter %d and", promised.chapter);
    const bool dead = goes.kind == Place::Nothing && !only_sets_something(button.command);
    const bool stops = goes.kind == Place::Stopped && !is_exit(button.command);
    const bool elsewhere =
        goes.kind == Place::Title && (!is_listed(goes) || (promised.title && promised.title != goes.title) ||
                                         (promised.chapter && promised.chapter != goes.chapter));
    if (dead || stops || elsewhere || is_broken(goes) || (promised.title && goes.kind != Place::Title))
        problem(who + asked + " leads to: " + name(goes));
}

void Walk::judge_arrows(const Menu& menu)
{
    std::set<unsigned> reached = {menu.page.lit};
    std::vector<unsigned> open = {menu.page.lit};
    while (!open.empty()) {
        const unsigned number = open.back();
        open.pop_back();
        for (const unsigned neighbour : menu.page.buttons[number - 1].neighbours) {
            if (neighbour < 1 || neighbour > menu.page.count)
                problem(text("%s button %u: an arrow key leads to button %u, which is missing",
                    name(menu.place).c_str(), number, neighbour));
            else if (reached.insert(neighbour).second)
                open.push_back(neighbour);
        }
    }
    for (unsigned number = 1; number <= menu.page.count; number++)
        if (!reached.count(number))
            problem(text("%s button %u: no arrow key leads to it", name(menu.place).c_str(), number));
}

void Walk::judge_title(int number)
{
    const Title& title = titles_[number - 1];
    if (!title.reached)
        problem(text("title %d can't be reached", number));
    if (title.chapters.empty())
        problem(text("title %d has no chapters", number));
    for (const Place& end : title.ends)
        if (is_broken(end))
            problem(text("title %d ends and leads to: ", number) + name(end));
    for (const Place* key : {&title.menu_key, &title.top_menu_key})
        if (is_broken(*key))
            problem(text("a menu key in title %d leads to: ", number) + name(*key));

    for (size_t i = 0; i < title.chapters.size(); i++) {
        const int chapter = i + 1;
        const auto& [start, next] = title.chapters[i];
        const std::string who = text("title %d chapter %d", number, chapter);
        if (name(start) != who)
            problem(who + " leads to: " + name(start));
        else if (i > 0 && start.chain == title.chapters[i - 1].start.chain &&
                 start.milliseconds <= title.chapters[i - 1].start.milliseconds)
            problem(who + " starts at " + clock_time(start.milliseconds) + ", not after the chapter before it");
        else if (is_broken(next) ||
                 (i + 1 < title.chapters.size() && name(next) != text("title %d chapter %d", number, chapter + 1)))
            problem(who + " is followed by: " + name(next));
    }
}

void Walk::judge()
{
    if (first_.place.kind != Place::Menu && first_.place.kind != Place::Title)
        problem("first play leads to: " + name(first_.place));
    for (const Menu& menu : menus_) {
        for (unsigned number = 1; number <= menu.page.count; number++)
            judge_button(menu, number);
        judge_arrows(menu);
        if (is_broken(menu.alone.place))
            problem(name(menu.place) + " left alone leads to: " + name(menu.alone.place));
        if (menu.alone.buttons_change)
            problem(name(menu.place) + " changes its buttons while it is shown");
    }
    for (size_t i = 0; i < titles_.size(); i++)
        judge_title(i + 1);
}

std::string left_alone(const Menu& menu)
{
    const Place& place = menu.alone.place;
    return place.kind == Place::Nothing ? "stays" : name(place) == name(menu.place) ? "repeats" : name(place);
}

void Walk::print() const
{
    std::printf("first play -> %s\n", name(first_.place).c_str());
    size_t buttons = 0;
    for (const Menu& menu : menus_) {
        const std::string who = name(menu.place);
        std::printf("%s: %u buttons, %u lit, picture %ux%u, left alone -> %s\n", who.c_str(), menu.page.count,
            menu.page.lit, menu.page.width, menu.page.height, left_alone(menu).c_str());
        for (unsigned i = 0; i < menu.page.count; i++) {
            const Button& button = menu.page.buttons[i];
            const unsigned* to = button.neighbours;
            std::printf("%s button %u: at %u,%u size %dx%d %s, up %u down %u left %u right %u -> %s\n", who.c_str(),
                i + 1, button.left, button.top, int(button.right - button.left) + 1,
                int(button.bottom - button.top) + 1, is_inside(button, menu.page) ? "inside" : "OUTSIDE", to[0], to[1],
                to[2], to[3], name_and_time(menu.goes[i]).c_str());
            buttons++;
        }
    }
    for (size_t i = 0; i < titles_.size(); i++) {
        const Title& title = titles_[i];
        for (size_t k = 0; k < title.chapters.size(); k++) {
            const auto& [start, next] = title.chapters[k];
            const std::string who = text("title %zu chapter %zu", i + 1, k + 1);
            if (name(start) == who)
                std::printf("%s -> %s\n", name_and_time(start).c_str(), name(next).c_str());
            else
                std::printf("%s leads to: %s\n", who.c_str(), name_and_time(start).c_str());
        }
        for (const Place& end : title.ends)
            std::printf("title %zu ends -> %s\n", i + 1, name(end).c_str());
        if (title.reached)
            std::printf("title %zu keys: menu -> %s, top menu -> %s\n", i + 1, name(title.menu_key).c_str(),
                name(title.top_menu_key).c_str());
    }
    for (const std::string& what : problems_)
        std::printf("problem: %s\n", what.c_str());
    std::printf(
        "%zu titles, %zu menus, %zu buttons, %zu problems\n", titles_.size(), menus_.size(), buttons, problems_.size());
}

std::string quoted(const std::string& plain)
{
    std::string out = "\"";
    for (const char c : plain) {
        if (c == '"' || c == '\\')
            out += '\\';
        out += static_cast<unsigned char>(c) < ' ' ? ' ' : c;
    }
    return out + '"';
}

std::string json(const Place& place)
{
    std::string out = "{\"name\":" + quoted(name(place));
    if (place.kind == Place::Title)
        out += text(",\"title\":%d,\"chapter\":%d,\"milliseconds\":%lld", place.title, place.chapter,
            (long long)place.milliseconds);
    if (place.kind == Place::Title || place.kind == Place::Menu)
        out += text(",\"titleSet\":%d,\"chain\":%d,\"cell\":%d,\"sector\":%u", place.title_set, place.chain, place.cell,
            place.sector);
    return out + "}";
}

template<class List>
std::string json_list(const List& list, const auto& item)
{
    std::string out;
    for (const auto& element : list)
        out += (out.empty() ? "" : ",") + item(element);
    return "[" + out + "]";
}

std::string json(const Menu& menu)
{
    std::string buttons;
    for (unsigned i = 0; i < menu.page.count; i++) {
        const Button& button = menu.page.buttons[i];
        const unsigned* to = button.neighbours;
        buttons += text("%s{\"left\":%u,\"top\":%u,\"right\":%u,\"bottom\":%u,\"inside\":%s,\"up\":%u,\"down\":%u,"
                        "\"toLeft\":%u,\"toRight\":%u,",
            i ? "," : "", button.left, button.top, button.right, button.bottom,
            is_inside(button, menu.page) ? "true" : "false", to[0], to[1], to[2], to[3]);
        buttons += "\"goes\":" + json(menu.goes[i]) + "}";
    }
    return "{\"place\":" + json(menu.place) +
           text(",\"width\":%u,\"height\":%u,\"lit\":%u", menu.page.width, menu.page.height, menu.page.lit) +
           ",\"leftAlone\":" + quoted(left_alone(menu)) + ",\"buttons\":[" + buttons + "]}";
}

std::string json(const Title& title)
{
    const auto chapter = [](const Chapter& c) {
        return "{\"start\":" + json(c.start) + ",\"next\":" + json(c.next) + "}";
    };
    const auto place = [](const Place& p) { return json(p); };
    return std::string("{\"reached\":") + (title.reached ? "true" : "false") +
           ",\"chapters\":" + json_list(title.chapters, chapter) + ",\"ends\":" + json_list(title.ends, place) +
           ",\"menuKey\":" + json(title.menu_key) + ",\"topMenuKey\":" + json(title.top_menu_key) + "}";
}

void Walk::print_json() const
{
    std::printf("{\"firstPlay\":%s,\n\"menus\":%s,\n\"titles\":%s,\n\"problems\":%s}\n", json(first_.place).c_str(),
        json_list(menus_, [](const Menu& menu) { return json(menu); }).c_str(),
        json_list(titles_, [](const Title& title) { return json(title); }).c_str(),
        json_list(problems_, quoted).c_str());
}

} // namespace

int main(int argc, char** argv)
{
    bool as_json = false;
    unsigned seconds = 10;
    const char* disc = nullptr;
    for (int i = 1; i < argc; i++) {
        if (!std::strcmp(argv[i], "--json"))
            as_json = true;
        else if (!std::strcmp(argv[i], "--seconds") && i + 1 < argc)
            seconds = std::strtoul(argv[++i], nullptr, 10);
        else
            disc = argv[i];
    }
    if (!disc || disc[0] == '-') {
        std::fprintf(stderr, "usage: dvd-walk [--json] [--seconds N] FOLDER-OR-ISO\n");
        return 2;
    }
    Walk walk(disc, seconds);
    if (!walk.run()) {
        std::fprintf(stderr, "dvd-walk: %s can't be opened as a DVD-Video\n", disc);
        return 2;
    }
    as_json ? walk.print_json() : walk.print();
    return walk.is_healthy() ? 0 : 1;
}
