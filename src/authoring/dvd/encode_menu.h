#pragma once

#include "authoring/dvd/ifo_files.h"
#include "authoring/dvd/nav_packs.h"
#include "authoring/menu_page.h"
#include "video/settings/video_output_settings.h"

// Encodes the pages of a menu into its only VOB file: each page is a VOB of its own, and a chain.
struct EncodeMenuJob {
    const std::vector<MenuPage>& pages;
    VobFiles files;
    const VideoOutputSettings& settings;
    std::function<DvdCommand(const MenuTarget&)> get_command; // of a button

    // How it went.
    DvdMenu menu = {};
    std::string failure_reason = {};
};

LTaskResult EncodeMenu(LTaskProgress& progress, EncodeMenuJob& job);
