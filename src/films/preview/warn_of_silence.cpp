/*
 * Pauses the film, explains in a modal box why no sound is heard, and plays on if the window is
 * still there.
 */
#include "films/preview/warn_of_silence.h"

#include "films/preview/video_preview_player.h"
#include "foundation/system/components.h"
#include "windows/window.h"

void LWarnOfSilence(LWindow& window, VideoPreviewPlayer& player)
{
    player.Pause();
    // Holding the view keeps it valid during the box; once it has no window, neither window nor
    // player is touched.
    const auto view = window.ContentView()->shared<LContentView>();
    const std::string missing = LExplainMissingComponent("pulse");
    const std::string advice =
        missing.empty()
            ? "Please check that your sound playback device is correctly configured, and that your speakers "
              "or headphones are connected."
            : missing;
    window.ShowWarningBox("Audio playback could not be started.\n\n" + advice, "Orvelle Disc Burning");
    if (!view->attachedWindow())
        return;
    player.Play();
    window.OnUpdate();
}
