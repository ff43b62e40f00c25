/*
 * Counts nested modal runs, so that the main menu works again only once the outermost run has
 * ended.
 */
#include "windows/modal_menus.h"

#include "windows/menus/main_menu.h"

namespace {

int modal_runs = 0;

} // namespace

void LDisableMenusForModal()
{
    ++modal_runs;
    LEnableMainMenu(false);
}

void LEnableMenusAfterModal()
{
    if (modal_runs > 0)
        --modal_runs;
    LEnableMainMenu(modal_runs == 0);
}

bool LMenusAreDisabled()
{
    return modal_runs > 0;
}
