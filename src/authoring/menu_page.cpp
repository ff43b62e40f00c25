/*
 * Builds menu buttons and keeps the ring of arrow-key links between them.
 */
#include "authoring/menu_page.h"

LGuiFont MenuItem::MakeFont()
{
    LGuiFont font;
    font.Create(32);
    return font;
}

MenuButton& MenuPage::AddButton(MenuButton button)
{
    buttons.push_back(std::move(button));
    const int count = int(buttons.size());
    for (int i = 0; i < count; i++) {
        // With three buttons, the first gets up 3 and down 2, the last up 2 and down 1; a lone
        // button leads to itself.
        buttons[i].up = buttons[i].left = i == 0 ? count : i;
        buttons[i].down = buttons[i].right = i + 1 == count ? 1 : i + 2;
    }
    return buttons.back();
}
