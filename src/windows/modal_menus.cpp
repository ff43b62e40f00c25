#include "windows/modal_menus.h"

namespace {

int modal_runs = 0;

} // namespace

void LDisableMenusForModal()
{
    ++modal_runs;
}

void LEnableMenusAfterModal()
{
    if (modal_runs > 0)
        --modal_runs;
}

bool LMenusAreDisabled()
{
    return modal_runs > 0;
}
