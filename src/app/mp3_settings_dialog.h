#pragma once

struct MP3EncoderSettings;

namespace platform {
class View;
}

// Asks how MP3 files are made, beginning with these settings. True on OK: they are changed and stored then.
bool LRunMP3EncoderOptionsDialog(MP3EncoderSettings& settings, platform::View* parent);
