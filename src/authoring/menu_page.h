#pragma once

#include "image/buffers/image_buffer.h"
#include "painting/gui_color.h"
#include "painting/gui_font.h"

#include <memory>
#include <string>
#include <vector>

// A page of a disc's menu. Places and sizes are pixels of the page, which are square: 1920 x 1080 on Blu-ray; on a DVD
// 640 x 480 and 853 x 480 (NTSC), 768 x 576 and 1024 x 576 (PAL).

// A picture with a text on it. It may lack either.
struct MenuItem {
    enum Align { kTop, kCentre, kBottom, kLeft, kRight }; // the first and third are centred across
    static constexpr size_t kLongestLabel = 259;          // bytes

    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    std::shared_ptr<const LImageBuffer> image = nullptr;
    std::string label = {}; // cut where it is drawn
    Align align = kCentre;
    LGuiFont font = MakeFont();
    LGuiColor color = {{255, 255, 255}};

    static LGuiFont MakeFont(); // 32 pixels high
};

// What playback goes to: a chapter of a title, or a page of a menu. All are counted from 1.
struct MenuTarget {
    int title = 0;   // 0: the disc itself, which has only pages
    int menu = 0;    // the page; 0 for a chapter
    int chapter = 0; // 0 for a page

    bool operator==(const MenuTarget&) const = default;
};

struct MenuButton : MenuItem {
    enum PageLink { kNoPageLink, kNextPage, kPreviousPage };

    MenuTarget target = {};
    PageLink page_link = kNoPageLink; // to a neighbour, for pages that belong together
    bool selected = false;            // lit when the page appears

    // The buttons to which the arrow keys lead, counted from 1.
    int up = 0;
    int down = 0;
    int left = 0;
    int right = 0;
};

struct MenuPage {
    static constexpr size_t kMostDvdButtons = 36;
    enum Fit { kUnscaled, kCrop, kLetterbox, kStretch };

    std::shared_ptr<const LImageBuffer> background = nullptr;
    Fit fit = kUnscaled;
    std::vector<MenuItem> texts = {};
    std::vector<MenuItem> background_texts = {}; // those that don't belong to a title; Blu-ray's picture has only them
    std::vector<MenuButton> buttons = {};

    // The arrow keys go from button to button in this order, and from the last to the first.
    MenuButton& AddButton(MenuButton button);
};
