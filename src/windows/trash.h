#pragma once

namespace platform {
class View;
}

// Deletes for good what the person has thrown away, on all volumes, under a progress window. False when something is
// left.
bool LEmptyTrash(platform::View* parent);
