#pragma once

class LWindow;
class VideoPreviewPlayer;

// Tells that no sound can be played, while the film waits. It goes on afterwards.
void LWarnOfSilence(LWindow& window, VideoPreviewPlayer& player);
