#pragma once

namespace platform {
class View;
}

// Offers the templates that the server has, and installs those that the person wants. True when there may be new ones.
bool RunTemplateDownload(platform::View* parent);
