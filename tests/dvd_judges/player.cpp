#include "player.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <tuple>

namespace {

constexpr int still_without_end = 255;
constexpr int64_t most_events = 20'000'000; // a double-layer disc has some 4 million blocks
constexpr int most_visits = 50;             // of one cell, without ever reaching a title or a button

void no_log(void*, dvdnav_logger_level_t, const char*, va_list) {}
const dvdnav_logger_cb silent = {no_log};

} // namespace

Player::Player(const char* disc, bool load_title_set)
{
    if (dvdnav_open2(&nav_, nullptr, &silent, disc) != DVDNAV_STATUS_OK) {
        nav_ = nullptr;
        return;
    }
    if (!load_title_set)
        return;
    for (int title = 1; title <= title_count(); title++)
        if (dvdnav_title_play(nav_, title) == DVDNAV_STATUS_OK)
            break;
    dvdnav_reset(nav_); // keeps the title set
}

Player::~Player()
{
    if (nav_)
        dvdnav_close(nav_);
}

int Player::title_count()
{
    int32_t count = 0;
    return dvdnav_get_number_of_titles(nav_, &count) == DVDNAV_STATUS_OK ? count : 0;
}

int Player::chapter_count(int title)
{
    int32_t count = 0;
    return dvdnav_get_number_of_parts(nav_, title, &count) == DVDNAV_STATUS_OK ? count : 0;
}

Place Player::start()
{
    return settle();
}

Place Player::press(int button)
{
    jumped_ = false;
    if (dvdnav_button_select_and_activate(nav_, dvdnav_get_current_nav_pci(nav_), button) != DVDNAV_STATUS_OK)
        return failure(Place::Failed, dvdnav_err_to_string(nav_));
    Place place = settle();
    if (!jumped_ && place.kind == Place::Menu)
        place.kind = Place::Nothing;
    return place;
}

Place Player::call_menu(DVDMenuID_t menu)
{
    if (dvdnav_menu_call(nav_, menu) != DVDNAV_STATUS_OK)
        return failure(Place::Nothing);
    return settle();
}

Place Player::play_chapter(int title, int chapter)
{
    if (dvdnav_part_play(nav_, title, chapter) != DVDNAV_STATUS_OK)
        return failure(Place::Failed, dvdnav_err_to_string(nav_));
    return settle();
}

Player::Event Player::next()
{
    while (++events_ < most_events) {
        uint8_t* block = block_;
        int32_t event = 0, length = 0;
        if (dvdnav_get_next_cache_block(nav_, &block, &event, &length) != DVDNAV_STATUS_OK)
            return Event::Error;
        if (block != block_)
            dvdnav_free_cache_block(nav_, block);

        switch (event) {
        case DVDNAV_NAV_PACKET:
            return Event::Navigation;
        case DVDNAV_STOP:
            return Event::Stop;
        case DVDNAV_STILL_FRAME:
            still_seconds_ = reinterpret_cast<dvdnav_still_event_t*>(block_)->length;
            return Event::Still;
        case DVDNAV_CELL_CHANGE:
            cell_ = reinterpret_cast<dvdnav_cell_change_event_t*>(block_)->cellN;
            return Event::NewCell;
        case DVDNAV_VTS_CHANGE:
            title_set_ = reinterpret_cast<dvdnav_vts_change_event_t*>(block_)->new_vtsN;
            break;
        case DVDNAV_HOP_CHANNEL:
            jumped_ = true;
            break;
        case DVDNAV_WAIT:
            dvdnav_wait_skip(nav_);
            break;
        }
    }
    return Event::TooMany;
}

Place Player::settle()
{
    std::map<std::tuple<int, int, int>, int> visits;
    for (;;) {
        switch (next()) {
        case Event::Navigation:
            if (dvdnav_is_domain_vts(nav_) || has_buttons())
                return where();
            break;
        case Event::NewCell: {
            const Place place = where();
            if (++visits[{place.title_set, place.chain, place.cell}] > most_visits)
                return failure(Place::Endless);
            break;
        }
        case Event::Still:
            if (has_buttons())
                return where();
            if (still_seconds_ == still_without_end)
                return failure(Place::Stuck);
            dvdnav_still_skip(nav_);
            break;
        case Event::Stop:
            return failure(Place::Stopped);
        case Event::Error:
            return failure(Place::Failed, dvdnav_err_to_string(nav_));
        case Event::TooMany:
            return failure(Place::Endless);
        }
    }
}

// False when playback is in the last moments already.
bool Player::seek_near_end(bool chapter_only)
{
    dvdnav_set_PGC_positioning_flag(nav_, !chapter_only);
    uint32_t position = 0, length = 0;
    if (dvdnav_get_position(nav_, &position, &length) != DVDNAV_STATUS_OK)
        return false;
    const uint32_t end_of_unit = position + dvdnav_get_current_nav_dsi(nav_)->dsi_gi.vobu_ea;
    return end_of_unit + 1 < length && dvdnav_sector_search(nav_, length - 1, SEEK_SET) == DVDNAV_STATUS_OK;
}

Place Player::play_out(bool chapter_only)
{
    Place last = where();
    bool arriving = seek_near_end(chapter_only);
    bool new_cell = false;
    for (;;) {
        switch (next()) {
        case Event::Navigation: {
            const Place now = where();
            if (now.kind == Place::Menu)
                return has_buttons() ? now : settle();
            if (now.title != last.title || (chapter_only && now.chapter != last.chapter))
                return now;
            if (!arriving && new_cell) {
                if (now.chain == last.chain && now.cell <= last.cell)
                    return now;
                arriving = seek_near_end(chapter_only);
            } else {
                arriving = false;
            }
            new_cell = false;
            last = now;
            break;
        }
        case Event::NewCell:
            new_cell = true;
            break;
        case Event::Still:
            dvdnav_still_skip(nav_);
            break;
        case Event::Stop:
            return failure(Place::Stopped);
        case Event::Error:
            return failure(Place::Failed, dvdnav_err_to_string(nav_));
        case Event::TooMany:
            return failure(Place::Endless);
        }
    }
}

Place Player::wait(bool& buttons_change)
{
    const Page arrival = page();
    buttons_change = false;
    for (;;) {
        switch (next()) {
        case Event::Navigation: {
            const Page now = page();
            if (now.count &&
                (now.count != arrival.count || std::memcmp(now.buttons, arrival.buttons, sizeof now.buttons)))
                buttons_change = true;
            break;
        }
        case Event::NewCell:
            return settle();
        case Event::Still:
            if (still_seconds_ == still_without_end)
                return failure(Place::Nothing);
            dvdnav_still_skip(nav_);
            break;
        case Event::Stop:
            return failure(Place::Stopped);
        case Event::Error:
            return failure(Place::Failed, dvdnav_err_to_string(nav_));
        case Event::TooMany:
            return failure(Place::Endless);
        }
    }
}

bool Player::has_buttons()
{
    const hl_gi_t& highlight = dvdnav_get_current_nav_pci(nav_)->hli.hl_gi;
    return (highlight.hli_ss & 3) && highlight.btn_ns;
}

Place Player::where()
{
    Place place;
    place.kind = dvdnav_is_domain_vts(nav_) ? Place::Title : Place::Menu;
    place.title_set = dvdnav_is_domain_vmgm(nav_) ? 0 : title_set_;
    place.cell = cell_;
    place.milliseconds = dvdnav_get_current_time(nav_) / 90;
    place.sector = dvdnav_get_current_nav_pci(nav_)->pci_gi.nv_pck_lbn;
    int32_t title = 0;
    dvdnav_current_title_program(nav_, &title, &place.chain, &place.program);
    if (place.kind == Place::Title) {
        // A program that no chapter begins with still belongs to the chapter before it.
        const bool listed = dvdnav_current_title_info(nav_, &place.title, &place.chapter) == DVDNAV_STATUS_OK;
        if (!listed && place.title_set == last_.title_set && place.chain == last_.chain) {
            place.title = last_.title;
            place.chapter = last_.chapter;
        }
        last_ = place;
    }
    return place;
}

Page Player::page()
{
    Page page;
    if (!has_buttons())
        return page;
    dvdnav_get_video_resolution(nav_, &page.width, &page.height);
    const hli_t& highlight = dvdnav_get_current_nav_pci(nav_)->hli;
    page.count = std::min<unsigned>(highlight.hl_gi.btn_ns, Page::most_buttons);
    int32_t lit = 0;
    dvdnav_get_current_highlight(nav_, &lit);
    page.lit = std::clamp<unsigned>(lit, 1, page.count);
    for (unsigned i = 0; i < page.count; i++) {
        const btni_t& from = highlight.btnit[i];
        page.buttons[i] = {
            from.x_start, from.y_start, from.x_end, from.y_end, {from.up, from.down, from.left, from.right}, {}};
        std::memcpy(page.buttons[i].command, from.cmd.bytes, sizeof from.cmd.bytes);
    }
    return page;
}

Place Player::failure(Place::Kind kind, const std::string& reason) const
{
    Place place;
    place.kind = kind;
    std::snprintf(place.reason, sizeof place.reason, "%s", reason.c_str());
    return place;
}
