#pragma once

#include "authoring/movie_author.h"
#include "discrec/filesystems/image_file.h"
#include "foundation/files/file.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/format.h"
#include "support/command.h"
#include "support/grey_film.h"
#include "support/memory_sound.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"
#include "video/settings/video_output_settings.h"

#include <gtest/gtest.h>

struct Film {
    int64_t duration = 4000;
    std::vector<int64_t> chapters = {};
    bool has_sound = true;
};

inline TitleItem MakeFilm(const Film& film, int first_second = 0)
{
    const auto pictures = std::make_shared<GreyFilm>(LImageFormat(LPixelFormat::YUV420, 160, 120), 25, film.duration);
    pictures->StartWithSecond(first_second);
    TitleItem item;
    item.clip.sources.video = LVideoSource(pictures);
    item.clip.duration = film.duration;
    if (film.has_sound)
        item.clip.sources.sound = MakeSound(48000, 2, 48 * film.duration, Tone(440, 48000));
    for (const int64_t chapter : film.chapters)
        item.chapters.Add(chapter);
    return item;
}

struct Format {
    bool is_pal = true;
    bool is_widescreen = false;
    bool is_two_pass = false;
};

inline void SetFormat(const Format& format)
{
    VideoOutputSettings settings(VideoFormat::Vob);
    settings.vob.pal = format.is_pal;
    settings.vob.widescreen = format.is_widescreen;
    settings.vob.two_pass = format.is_two_pass;
    settings.Save();
}

// A disc that is authored and written into an image, and what the judges say of it.
class Disc {
public:
    explicit Disc(const Format& format)
    {
        SetFormat(format);
        m_author.Create(LMovieAuthor::Kind::Dvd, m_folder / "work", "FILMS", VideoOutputSettings::kSection);
    }

    LMovieManager& Movie() { return m_author.movie; }
    LMovieAuthor& Author() { return m_author; }

    void Make()
    {
        ASSERT_EQ(RunAuthoring(m_progress, m_author), LTaskResult::Done) << m_author.result.message;
        DiscImage image;
        DiscImageNotes notes;
        DamagedFiles damaged;
        ASSERT_EQ(image.Plan(m_progress, m_author.disc, {.disc_type = kVideoDvd}, notes), LTaskResult::Done);
        LFile file;
        ASSERT_TRUE(file.Open(m_folder / "disc.iso", O_RDWR | O_CREAT));
        ASSERT_EQ(WriteImageFile(m_progress, image, file.Descriptor(), damaged), LTaskResult::Done);
    }

    std::string Walk() const { return OutputOf(DVD_WALK " " + (m_folder / "disc.iso") + " || true"); }
    std::string CheckTables() const
    {
        return OutputOf(DVD_TABLES " " + (m_folder / "disc.iso") + " || true") +
               OutputOf(DVD_TABLES " " + (m_folder / "work/*") + " || true");
    }

    // The second of its film that is seen where playback lands, as "title 1 chapter 2: 45" for the third.
    std::string LookAtPictures() const { return OutputOf(DVD_PICTURES " " DVD_WALK " " + (m_folder / "work/*")); }

private:
    TemporaryFolder m_folder;
    RecordingProgress m_progress;
    LMovieAuthor m_author;
};
