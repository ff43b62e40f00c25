#pragma once

#include "films/preview/video_frame_presenter.h"
#include "platform/base/loop.h"
#include "sound/sound_player.h"

// Hears what becomes of a film that is shown, on the main thread. Times are milliseconds.
class FramePresenterListener {
public:
    virtual void OnFrameShown(int64_t /* time */) {}
    virtual void OnEnded() {}
    virtual void OnReadStopped() {}   // the rest of the film can't be read
    virtual void OnNoSoundDevice() {} // the film is played in silence

protected:
    ~FramePresenterListener() = default;
};

// Plays a film with its sound into a view. Everything is asked for on the main thread, and nothing waits there for the
// film, which may lie on a slow disc.
class VideoPreviewPlayer : private LQueuedNotifyDataHandler, private LSoundPlayerNotify {
public:
    VideoPreviewPlayer(std::shared_ptr<LThreadImageNotify> view, FramePresenterListener& listener);
    ~VideoPreviewPlayer() override { Close(); }

    // Shows the first picture. False when the film has an error, or the system gives no thread.
    bool Open(const LVideoSource& film, const LSoundSource& sound);
    void Close();

    void Play();
    void Pause();
    void Seek(int64_t position); // goes on playing from there, or shows the picture

    bool IsPlaying() const { return m_is_playing; }

private:
    void Start(); // the sound, and with it the pictures
    void OnNotifyData(int32_t code, const void* data, int64_t number) override;
    void OnStop() override;
    void OnNoDevice() override;

    const std::shared_ptr<LThreadImageNotify> m_view;
    FramePresenterListener& m_listener;
    std::shared_ptr<VideoFramePresenter> m_presenter; // null while nothing is open
    LSoundSource m_sound;
    LSoundPlayer m_sound_player;
    bool m_is_playing = false;
    platform::Token m_awake; // while it plays
};
