/*
 * Checks four small things, each on its own: the shared handle of a source, the end of a film's
 * last picture, the handing over of a frame and the order of subtitles.
 */
#include "support/grey_film.h"
#include "video/sources/subtitle_tracks.h"
#include "video/sources/video_source.h"
#include "video/sources/video_writer.h"

#include <gtest/gtest.h>

namespace {

// Tells when it goes.
class Witness : public LVideoSourceBase {
public:
    explicit Witness(int& alive) : m_alive(alive) { m_alive++; }
    ~Witness() override { m_alive--; }
    bool ReadFrame(LTaskProgress&, LVideoFrame&, uint32_t) override { return false; }
    bool Seek(int64_t) override { return true; }

private:
    int& m_alive;
};

TEST(VideoSource, LivesAsLongAsItsHandles)
{
    // Must stand before the handles: locals go in reverse order, and a Witness still held at the
    // end would write to it.
    int alive = 0;
    LVideoSource source = LMakeVideoSource<Witness>(alive);
    LVideoSource other = std::move(source); // copies: neither is ever empty
    EXPECT_TRUE(source.IsValid());
    source = LVideoSource();
    EXPECT_EQ(alive, 1);
    EXPECT_EQ(source->GetError(), kVideoNone);
    other = source;
    EXPECT_EQ(alive, 0);
    EXPECT_EQ(other, LVideoSource()); // one empty source for all
}

TEST(VideoSource, KnowsWhenItsLastPictureIsOver)
{
    // At 25 pictures a second one lasts 40 ms, so 4960 ends at 5000, with or without a duration;
    // at 0.05 it lasts 20000, so 40000 ends at 60000. A duration far beyond the last picture adds
    // just 10000 here.
    struct {
        double rate;
        int64_t duration, last, end;
    } const cases[] = {
        {25, 5000, 4960, 5000}, {25, 0, 4960, 5000}, {25, 60000, 4960, 14960}, // most of the file is missing
        {0.05, 60000, 40000, 60000},                                           // slides
    };
    for (const auto& c : cases)
        EXPECT_EQ(GreyFilm({}, c.rate, c.duration).FindEndAfter(c.last), c.end) << c.rate << ", " << c.duration;
}

TEST(VideoFrame, MovesItsPictureAndLeavesNothing)
{
    LVideoFrame frame, other;
    frame.GetImage().Create({LPixelFormat::BGRA32, 4, 2});
    frame.SetTime(40);
    frame.SetFlags(LVideoFrame::kWantsKeyFrame);
    other.MoveFrom(frame);
    EXPECT_FALSE(frame.IsValid());
    EXPECT_EQ(frame.GetTime(), 0);
    EXPECT_EQ(frame.GetFlags(), 0u);
    EXPECT_TRUE(other.IsValid());
    EXPECT_EQ(other.GetTime(), 40);
    EXPECT_EQ(other.GetFlags(), LVideoFrame::kWantsKeyFrame);
}

TEST(SubtitleTrack, KeepsItemsInTheOrderOfTheirStarts)
{
    SubtitleTrack track;
    // Both b and c start at 20 and must keep the order in which they were added.
    for (const auto& [start, text] : {std::pair(20, "b"), {10, "a"}, {20, "c"}, {30, "d"}})
        track.AddItem({start, start + 5, text});
    std::string texts;
    for (const SubtitleItem& item : track.items)
        texts += item.text;
    EXPECT_EQ(texts, "abcd");
}

} // namespace
