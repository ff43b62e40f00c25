#pragma once

#include "authoring/menucreator/menu_editor.h"
#include "windows/dialogs/embedded_window.h"

#include <functional>

// The templates to choose from, with what the chosen one is for. It stands at the left of the Disc Menu Creator.
class TemplateChooser : public LEmbeddedWindow {
public:
    TemplateChooser(MenuEditor& editor, std::function<void()> on_choice)
        : m_editor(editor), m_on_choice(std::move(on_choice))
    {
    }

    void Open(LWindow& host);
    void Place(const LRectangle& place); // pixels of the host
    void FocusTemplates();

private:
    void CreateControls();
    void OnInitDialog() override;
    void OnCommand(int32_t command, int32_t extra) override;

    void RefreshGrid(); // the same template stays chosen
    void PlaceDownloadButton(int32_t maximum_width);

    MenuEditor& m_editor;
    const std::function<void()> m_on_choice;
};
