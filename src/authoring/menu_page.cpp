#include "authoring/menu_page.h"

#include "image/files/image_files.h"

LGuiFont MenuItem::MakeFont()
{
    LGuiFont font;
    font.Create(32);
    return font;
}

bool MenuPage::SetBackground(const std::string& path, Fit new_fit)
{
    fit = new_fit;
    const auto picture = std::make_shared<LImageBuffer>();
    const bool is_loaded = LoadFromFile(*picture, path) != 0;
    background = is_loaded ? picture : nullptr;
    return is_loaded;
}

MenuButton& MenuPage::AddButton(MenuButton button)
{
    buttons.push_back(std::move(button));
    const int count = int(buttons.size());
    for (int i = 0; i < count; i++) {
        buttons[i].up = buttons[i].left = i == 0 ? count : i;
        buttons[i].down = buttons[i].right = i + 1 == count ? 1 : i + 2;
    }
    return buttons.back();
}
