/*
 * Opens picture and sound together for a WMV film whose sound bitrate can't be had, and checks
 * that both writers tell the failure and no file stays.
 */
#include "media/output/open_film_output.h"

#include "media/noise.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>

// A film whose sound can't be encoded isn't made without it.
TEST(OpenAudioVideoOutput, FailsWithItsSound)
{
    const TemporaryFolder folder;
    FilmToWrite film = {
        .path = folder / "film.wmv", .settings = VideoOutputSettings(), .pictures = DescribeDvdFilm(true)};
    film.settings.format = VideoFormat::Wmv;
    film.settings.wmv.audio_bitrate = 1; // fewer than the encoder knows
    film.sample_rate = 48000;
    film.channels = 2;
    LNullTaskProgress progress;
    {
        // The writers end with this block, so the folder is looked at only after they are gone.
        const LFilmWriters writers = OpenAudioVideoOutput(progress, film);
        EXPECT_THAT(writers.video->GetFailureReason(), testing::HasSubstr("wmav2"));
        EXPECT_NE(writers.sound->GetError(), 0);
    }
    EXPECT_EQ(OutputOf("ls -A " + folder.Path()), "");
}
