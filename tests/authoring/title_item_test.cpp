/*
 * Checks how chapters and subtitles, kept by each film from its own beginning, become those of a
 * whole title. TitleContents takes the films in order, and each OnClipStart moves on to the next
 * one and tells where it begins. MarkChapters then uses the result to flag pictures for key
 * frames.
 */
#include "authoring/title_item.h"

#include "support/grey_film.h"

#include <gmock/gmock.h>

TEST(TitleContents, ChaptersAndSubtitlesMoveWithTheirFilm)
{
    TitleItem first;
    first.chapters.Add(0);
    TitleItem second;
    for (const int64_t chapter : {0, 30'000})
        second.chapters.Add(chapter);
    second.subtitles = new SubtitleTrackSet;
    second.subtitles->tracks.push_back({SubtitleTrack::kText, "en", "English", "", {}});
    second.subtitles->tracks[0].AddItem({.start = 1000, .end = 3000, .text = "Hello"});

    TitleContents contents({first, second});
    ASSERT_EQ(contents.GetSubtitles()->tracks.size(), 1); // before any film has begun
    contents.OnClipStart(0);
    // The second film begins at 60 seconds, so its chapters 0 and 30'000 become 60'000 and 90'000,
    // and its subtitle moves from 1000 to 61'000.
    contents.OnClipStart(60'000);
    EXPECT_THAT(contents.GetChapters().GetTimes(), testing::ElementsAre(0, 60'000, 90'000));
    const SubtitleTrack& track = contents.GetSubtitles()->tracks[0];
    EXPECT_EQ(track.language, "en");
    ASSERT_EQ(track.items.size(), 1);
    EXPECT_EQ(track.items[0].start, 61'000);
    EXPECT_EQ(track.items[0].end, 63'000);
    EXPECT_EQ(second.subtitles->tracks[0].items[0].start, 1000); // the film's own stay as they are
}

TEST(TitleContents, PlaybackCanBeginWithTheFirstPictureOfAChapter)
{
    TitleItem film;
    film.chapters.Add(1010); // between two pictures
    film.chapters.Add(2000);
    const auto contents = std::make_shared<TitleContents>(std::vector<TitleItem>{film});
    contents->OnClipStart(0);
    const LVideoSource marked =
        MarkChapters(LMakeVideoSource<GreyFilm>(LImageFormat(LPixelFormat::BGRA32, 16, 16), 25, 3000), contents);
    LNullTaskProgress progress;
    LVideoFrame frame;
    std::vector<int64_t> starts;
    while (marked->ReadFrame(progress, frame, kNoTimeLimit))
        if (frame.GetFlags() & LVideoFrame::kWantsKeyFrame)
            starts.push_back(frame.GetTime());
    // At 25 pictures a second one comes every 40 ms. Chapter 1010 takes the first picture that
    // isn't earlier, 1040 and not 1000, while 2000 falls on a picture. The first picture is marked
    // without a chapter of its own.
    EXPECT_THAT(starts, testing::ElementsAre(0, 1040, 2000));
}
