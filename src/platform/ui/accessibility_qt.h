#pragma once

// For this folder only.

namespace platform {

// From now on assistive programs learn what our views show.
void describeViews();

} // namespace platform
