#pragma once

namespace platform {
class View;
}

// Asks for the type and the name of a new disc. True on "Create": the choice is in the settings then.
bool RunNewDiscDialog(platform::View* parent, bool can_be_switched_off);
