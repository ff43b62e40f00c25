// A DVD-Video player without picture and sound: it follows the disc's navigation and says where playback is.
#pragma once

#include <cstdint>
#include <string>

#include <dvdnav/dvdnav.h>

// Where playback has come to. Plain data: it travels through a pipe.
struct Place {
    enum Kind { Menu, Title, Stopped, Nothing, Stuck, Endless, Failed, Crashed };

    Kind kind = Nothing;
    int title_set = 0; // 0 is the disc's own menu
    int chain = 0;     // program chain, program and cell, counted from 1
    int program = 0;
    int cell = 0;
    int title = 0;
    int chapter = 0;
    int64_t milliseconds = 0; // since the start of the program chain
    uint32_t sector = 0;      // of the navigation pack, counted within the title set's or menu's VOBs
    char reason[120] = {};    // why playback failed
};

struct Button {
    unsigned left, top, right, bottom; // the edges belong to the button
    unsigned neighbours[4];            // where the keys up, down, left and right lead
    uint8_t command[8];
};

struct Page {
    static constexpr unsigned most_buttons = 36;

    unsigned width = 0, height = 0; // of the picture
    unsigned lit = 0;               // the button that is highlighted on arrival
    unsigned count = 0;
    Button buttons[most_buttons] = {};
};

class Player {
public:
    // The library can name the program chain of the disc's own menu only once a title set has been loaded. That is
    // done beforehand, unless the disc is too broken for it.
    explicit Player(const char* disc, bool load_title_set = true);
    ~Player();

    bool is_open() const { return nav_ != nullptr; }
    int title_count();
    int chapter_count(int title);

    // Each of these plays on until a title runs, a menu shows buttons, or playback can't go on.
    Place start();
    Place press(int button);
    Place call_menu(DVDMenuID_t menu);
    Place play_chapter(int title, int chapter);

    // Jumps close to the end of the title (or only of its chapter) and plays on into what follows.
    Place play_out_title() { return play_out(false); }
    Place play_out_chapter() { return play_out(true); }

    // Leaves the page alone. buttons_change tells whether other buttons appear while it is shown.
    Place wait(bool& buttons_change);

    Page page();

private:
    enum class Event { Navigation, NewCell, Still, Stop, Error, TooMany };

    Event next();
    Place settle();
    Place play_out(bool chapter_only);
    bool seek_near_end(bool chapter_only);
    Place where();
    bool has_buttons();
    Place failure(Place::Kind kind, const std::string& reason = {}) const;

    dvdnav_t* nav_ = nullptr;
    uint8_t block_[2048];
    int title_set_ = 0;
    int cell_ = 0;
    int still_seconds_ = 0;
    int64_t events_ = 0;
    bool jumped_ = false;
    Place last_; // in a title
};
