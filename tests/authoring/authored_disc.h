/*
 * Provides generated films and a complete way from a movie to a disc image for the authoring
 * tests. MakeFilm turns a Film into a title item, which a test puts into the movie of an
 * AuthoredDisc before it calls Make. Make authors into a temporary work folder and then writes the
 * result to an image beside it, so both can be examined as long as the object lives.
 * ImpatientProgress serves tests that cancel authoring at a chosen point.
 */
#pragma once

#include "authoring/movie_author.h"
#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_file.h"
#include "foundation/files/file.h"
#include "support/grey_film.h"
#include "support/memory_sound.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"
#include "video/settings/video_output_settings.h"

#include <atomic>
#include <gtest/gtest.h>

// Times are in milliseconds. Tests name only the fields that differ, in the order declared here,
// as designated initializers demand.
struct Film {
    int64_t duration = 4000;
    std::vector<int64_t> chapters = {};
    bool has_sound = true;
    double frame_rate = 25;
    LImageSize size = {160, 120};
};

inline TitleItem MakeFilm(const Film& film, int first_second = 0)
{
    const auto pictures = std::make_shared<GreyFilm>(
        LImageFormat(LPixelFormat::YUV420, film.size.width, film.size.height), film.frame_rate, film.duration);
    pictures->StartWithSecond(first_second);
    TitleItem item;
    item.clip.sources.video = LVideoSource(pictures);
    item.clip.duration = film.duration;
    // At 48000 Hz a millisecond has 48 frames, so 4000 ms need 192000. Without sound the source
    // stays unset.
    if (film.has_sound)
        item.clip.sources.sound = MakeSound(48000, 2, 48 * film.duration, Tone(440, 48000));
    for (const int64_t chapter : film.chapters)
        item.chapters.Add(chapter);
    return item;
}

// A disc that is authored and written into an image.
class AuthoredDisc {
public:
    explicit AuthoredDisc(LMovieAuthor::Kind kind)
    {
        m_author.Create(kind, m_folder / "work", "FILMS", VideoOutputSettings::kSection);
    }

    LMovieManager& Movie() { return m_author.movie; }
    LMovieAuthor& Author() { return m_author; }

    // A failed assertion leaves only this method; the calling test goes on.
    void Make()
    {
        ASSERT_EQ(RunAuthoring(m_progress, m_author), LTaskResult::Done) << m_author.result.message;
        DiscImage image;
        DiscImageNotes notes;
        DamagedFiles damaged;
        const DiskType type = m_author.movie.is_blu_ray ? kVideoBluRay : kVideoDvd;
        ASSERT_EQ(image.Plan(m_progress, m_author.disc, {.disc_type = type}, notes), LTaskResult::Done);
        LFile file;
        ASSERT_TRUE(file.Open(GetImage(), O_RDWR | O_CREAT));
        DiscImageStream stream([&](ImageOutput& out) { image.Write(out, damaged); });
        ASSERT_EQ(WriteImageFile(m_progress, stream, image.ByteCount(), file.Descriptor()), LTaskResult::Done);
    }

    std::string GetImage() const { return m_folder / "disc.iso"; }
    // The stars stand for two levels of folders and are expanded only where the path is unquoted
    // in a command. File functions can't use it.
    std::string GetFolder() const { return m_folder / "work/*/*"; } // for a shell

private:
    // Declared first and therefore destroyed last, after the author that works in it.
    TemporaryFolder m_folder;
    RecordingProgress m_progress;
    LMovieAuthor m_author;
};

// Gives up as soon as a text is shown.
class ImpatientProgress : public RecordingProgress {
public:
    explicit ImpatientProgress(std::string text) : m_text(std::move(text)) {}

    void SetText(std::string_view text, int) override
    {
        if (text == m_text)
            m_is_cancelled = true;
    }
    bool IsCancelled() override { return m_is_cancelled; }
    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override
    {
        // Once cancelled, it stays so, and no further wait begins.
        return m_is_cancelled ? LWaitResult::Cancelled : RecordingProgress::WaitForSignal(signal, milliseconds);
    }

private:
    const std::string m_text;
    std::atomic<bool> m_is_cancelled = false;
};
