#pragma once

#include "windows/dialogs/tool_window.h"

// "About Orvelle": the program and its version; its licence with the notices of the libraries in it; their people.
class LAboutBox : public LToolWindow {
public:
    void Open(platform::View* parent); // one that is open comes to the front

    void OnInitDialog() override;
    void OnCommand(int32_t command, int32_t extra) override;

private:
    enum Tab { kAboutTab, kLicenceTab, kCreditsTab };

    void CreateAboutItems();
    void ShowTab(Tab tab);
    void ShowAboutItems(bool show);
};
