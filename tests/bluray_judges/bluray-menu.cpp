// Plays a Blu-ray disc like a viewer with a remote control, Java menus included. See README.md.
#include "picture.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <libbluray/bluray.h>
#include <libbluray/keys.h>
#include <libbluray/log_control.h>
#include <libbluray/overlay.h>

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto quiet_for = std::chrono::milliseconds(700); // nothing new for so long: the disc waits for the viewer
constexpr auto patience = std::chrono::seconds(60);
constexpr auto for_java = std::chrono::seconds(25); // to begin on a busy machine, before an empty screen is believed
// In bytes. At this size settle stops reading, so playback stands still there while it waits for
// the screen.
constexpr size_t enough_for_a_picture = 600'000;
// The most that one read adds, so film_ passes enough_for_a_picture by less than this.
constexpr size_t unit = 6144;

// Also the list of words that main accepts as steps, apart from "watch".
const std::map<std::string, uint32_t> keys = {{"up", BD_VK_UP}, {"down", BD_VK_DOWN}, {"left", BD_VK_LEFT},
    {"right", BD_VK_RIGHT}, {"enter", BD_VK_ENTER}, {"menu", BD_VK_ROOT_MENU}, {"popup", BD_VK_POPUP}};

// What the disc draws over the film. The Java machine calls from threads of its own.
class Screen {
public:
    // The library takes a plain function and a pointer; the pointer brings the call back to its
    // Screen.
    static void draw(void* screen, const BD_ARGB_OVERLAY* event) { static_cast<Screen*>(screen)->handle(*event); }

    Clock::time_point changed()
    {
        const std::lock_guard lock(mutex_);
        return changed_;
    }

    // Looks at the top byte, the opacity: a canvas that is open but fully transparent counts as
    // empty, as does one that was closed.
    bool is_empty()
    {
        const std::lock_guard lock(mutex_);
        for (const uint32_t pixel : pixels_)
            if (pixel >> 24)
                return false;
        return true;
    }

    bool save(const std::string& path)
    {
        const std::lock_guard lock(mutex_);
        return write_png(path, pixels_, width_, height_);
    }

private:
    void handle(const BD_ARGB_OVERLAY& event)
    {
        const std::lock_guard lock(mutex_);
        // Other planes don't count as a menu and must not put off the moment when the screen is
        // quiet.
        if (event.plane != BD_OVERLAY_IG)
            return;
        changed_ = Clock::now();
        if (event.cmd == BD_ARGB_OVERLAY_INIT) {
            width_ = event.w;
            height_ = event.h;
            pixels_.assign(size_t(width_) * height_, 0);
        } else if (event.cmd == BD_ARGB_OVERLAY_CLOSE) {
            // Without pixels is_empty is true, so a closed menu is not taken for one that is still
            // shown.
            pixels_.clear();
        } else if (event.cmd == BD_ARGB_OVERLAY_DRAW && event.x + event.w <= width_ && event.y + event.h <= height_) {
            for (int row = 0; row < event.h; row++)
                std::memcpy(&pixels_[size_t(event.y + row) * width_ + event.x], event.argb + size_t(row) * event.stride,
                    event.w * 4);
        }
    }

    std::mutex mutex_;
    std::vector<uint32_t> pixels_;
    int width_ = 0, height_ = 0;
    Clock::time_point changed_ = Clock::now();
};

class Viewer {
public:
    // The library keeps the address of screen_, so a Viewer must stay where it is until the disc
    // is closed. Asking for an event with nullptr sets up the event queue, which has to happen
    // before bd_play.
    explicit Viewer(BLURAY* disc) : disc_(disc)
    {
        bd_register_argb_overlay_proc(disc, &screen_, Screen::draw, nullptr);
        bd_get_event(disc, nullptr);
    }

    bool start() { return bd_play(disc_); }

    void press(uint32_t key)
    {
        // Forgets the film read before the key, so that place can't report a picture from before
        // it.
        arrive();
        bd_user_input(disc_, -1, key | BD_VK_KEY_PRESSED);
        bd_user_input(disc_, -1, key | BD_VK_KEY_TYPED);
        bd_user_input(disc_, -1, key | BD_VK_KEY_RELEASED);
    }

    // Until a film has given enough for a picture and the menu is drawn or gone, or nothing comes any more.
    void settle()
    {
        for (const auto begin = Clock::now(); Clock::now() < begin + patience && !failed_;)
            if (film_.size() >= enough_for_a_picture || !read()) {
                if (is_quiet())
                    return;
                std::this_thread::sleep_for(std::chrono::milliseconds(5));
            }
    }

    // To the end of what plays now.
    void watch()
    {
        const int item = item_;
        playing_ = true;
        // Ends when the item changes, the playlist or title is over, or no film comes. Film is
        // thrown away while the same item plays; what the last read brought of the next item stays
        // for settle.
        while (playing_ && read() && item_ == item)
            film_.clear();
    }

    // An error goes before everything else, and a menu before the film behind it. The menu is
    // saved as a picture, the film told by its numbers and a colour.
    std::string place(const std::string& picture)
    {
        if (failed_)
            return "error";
        if (!screen_.is_empty())
            return "menu, " + (screen_.save(picture) ? picture : "which can't be saved");
        if (film_.empty())
            return "nothing";
        char text[80];
        std::snprintf(text, sizeof text, "title %d playlist %05d item %d chapter %d, picture ", title_, playlist_,
            item_, chapter_);
        return text + colour_of_first_picture(film_);
    }

    bool failed() const { return failed_; }

private:
    void arrive()
    {
        film_.clear();
        moved_ = Clock::now();
    }

    bool is_quiet()
    {
        // Neither film nor menu on a disc with Java may mean that the Java machine is still
        // starting, so the long wait applies. As soon as either appears, the short one does.
        const bool may_be_java = film_.empty() && screen_.is_empty() && bd_get_disc_info(disc_)->bdj_detected;
        const auto wait = may_be_java ? Clock::duration(for_java) : quiet_for;
        // Counts from the later of the two: a key at 10.0 s and a menu drawn at 10.4 s give quiet
        // after 11.1 s.
        return std::max(moved_, screen_.changed()) + wait < Clock::now();
    }

    // False when there was no film to read.
    bool read()
    {
        uint8_t data[unit];
        BD_EVENT event;
        const int got = bd_read_ext(disc_, data, sizeof data, &event);
        // Events are handled before the data is kept. A change of playlist or item empties film_
        // first, and what this read brought then begins the new film.
        for (; event.event != BD_EVENT_NONE; bd_get_event(disc_, &event))
            handle(event);
        if (got > 0)
            film_.insert(film_.end(), data, data + got);
        return got > 0;
    }

    void handle(const BD_EVENT& event)
    {
        const int value = int(event.param);
        switch (event.event) {
        case BD_EVENT_ERROR:
            failed_ = true;
            break;
        case BD_EVENT_TITLE:
            title_ = value;
            break;
        case BD_EVENT_PLAYLIST:
            playlist_ = value;
            arrive();
            break;
        case BD_EVENT_PLAYITEM:
            item_ = value;
            arrive();
            break;
        case BD_EVENT_CHAPTER:
            chapter_ = value;
            break;
        case BD_EVENT_SEEK:
            arrive();
            break;
        case BD_EVENT_PLAYLIST_STOP:
        case BD_EVENT_END_OF_TITLE: // comes again and again
            film_.clear();
            playing_ = false;
            break;
        case BD_EVENT_STILL_TIME:
            // A viewer would have to wait through a still picture; skipping it lets the disc go on
            // at once.
            bd_read_skip_still(disc_);
            break;
        }
        if (event.event != BD_EVENT_IDLE)
            std::fprintf(stderr, "%s %d\n", bd_event_name(event.event), value);
    }

    BLURAY* disc_;
    Screen screen_;
    std::vector<uint8_t> film_;
    Clock::time_point moved_ = Clock::now();
    int title_ = 0, playlist_ = 0, item_ = 0, chapter_ = 0;
    bool playing_ = false;
    bool failed_ = false;
};

} // namespace

int main(int argc, char** argv)
{
    const bool log = argc > 1 && std::string(argv[1]) == "--log";
    // log adds 1 when it is true and so steps over the option. The first word is then the disc,
    // the second the folder for pictures.
    const std::vector<std::string> words(argv + 1 + log, argv + argc);
    const auto is_step = [](const std::string& word) { return word == "watch" || keys.contains(word); };
    // The size is tested first, since begin() + 2 must not go past the end.
    if (words.size() < 2 || !std::all_of(words.begin() + 2, words.end(), is_step)) {
        std::fprintf(
            stderr, "usage: bluray-menu [--log] DISC PICTURES [up|down|left|right|enter|menu|popup|watch]...\n");
        return 2;
    }
    // From here on messages for people go to stdout, because stderr leads nowhere without --log.
    if (!log && !std::freopen("/dev/null", "w", stderr))
        return 2;
    std::filesystem::create_directories(words[1]);
    // Java reads this when it starts, so it is set before the disc is opened. Its own warnings
    // would otherwise mix with the lines printed here. The 0 keeps a value that the user has set.
    setenv("JAVA_TOOL_OPTIONS", "-Xlog:disable", 0);
    bd_set_debug_mask(DBG_CRIT | DBG_BDJ | DBG_HDMV);
    BLURAY* const disc = bd_open(std::filesystem::absolute(words[0]).c_str(), nullptr); // Java has a folder of its own
    if (!disc || !bd_get_disc_info(disc)->bluray_detected) {
        std::printf("%s: no Blu-ray disc\n", words[0].c_str());
        return 2;
    }
    Viewer viewer(disc);
    bool good = viewer.start();
    // Step 1 stands in the place of the folder's name and means the start, without a key. Pictures
    // are numbered from there: 0.png for the start, 1.png for the first word after the folder.
    for (size_t step = 1; step < words.size() && good; step++) {
        const std::string what = step == 1 ? "start" : words[step];
        if (what == "watch")
            viewer.watch();
        else if (keys.contains(what))
            viewer.press(keys.at(what));
        viewer.settle();
        std::printf(
            "%s -> %s\n", what.c_str(), viewer.place(words[1] + "/" + std::to_string(step - 1) + ".png").c_str());
        // Sends each line out at once, so that the steps done so far can be read even if a later
        // one hangs.
        std::fflush(stdout);
        good = !viewer.failed();
    }
    // Closed while viewer still exists, since the library may draw on its screen until then.
    bd_close(disc);
    // 1 means that the disc didn't start or reported an error, 2 that nothing could be tried.
    return good ? 0 : 1;
}
