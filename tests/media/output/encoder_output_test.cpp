/*
 * Drives an encoder output for a PAL DVD film with sound it must refuse, and checks that the
 * failure sticks through frames and finishing and leaves no file.
 */
#include "media/output/encoder_output.h"

#include "media/noise.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

// A film whose sound can't be encoded isn't made without it.
TEST(EncoderOutput, FailsWithItsSound)
{
    const TemporaryFolder folder;
    VideoOutputSettings settings;
    settings.format = VideoFormat::Vob;
    settings.vob.pal = true;
    {
        EncoderOutput output(folder / "film.vob", settings, {});
        LVideoDescription film = DescribeDvdFilm(true);
        EXPECT_TRUE(output.OpenVideo(film));
        // The picture is opened first and succeeds, so the later failures come from the sound:
        // 12345 is no sample rate of AC-3.
        EXPECT_FALSE(output.OpenSound({12345, 2, 192}));
        LVideoFrame frame;
        MakeNoisyFrame(frame, film.format, 0);
        EXPECT_FALSE(output.WriteVideoFrame(frame));
        EXPECT_FALSE(output.Finish());
        EXPECT_NE(output.GetFailureReason().find("ac3"), std::string::npos);
    }
    EXPECT_EQ(OutputOf("ls -A " + folder.Path()), "");
}
