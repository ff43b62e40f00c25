/*
 * Joins sources with LMakeConcatSource and checks length, format and samples of the whole, also
 * with a part that cannot sound and with no parts at all.
 */
#include "sound/concat.h"

#include "support/memory_sound.h"
#include "support/sound_checks.h"

#include <gmock/gmock.h>

TEST(SoundConcat, PlaysOneSourceAfterTheOther)
{
    constexpr int kRate = 44100;
    const auto level = [](float value) { return [value](int64_t, int) { return value; }; };
    // The middle part is made of a bare number, not of a sound; its 500 ms become 22050 silent
    // frames, so 44100 + 22050 + 44100 = 110250.
    const LSoundSource whole = LMakeConcatSource(
        {{MakeSound(kRate, 1, kRate, level(0.25))}, {LSoundSource(3), 500}, {MakeSound(kRate, 1, kRate, level(0.5))}},
        kRate, 1);
    ASSERT_EQ(whole->GetLength(), 110250);
    const std::vector<float> sound = CheckSoundSource(whole);
    for (size_t i = 0; i < sound.size(); i++)
        ASSERT_EQ(sound[i], i < 44100 ? 0.25 : i < 66150 ? 0 : 0.5) << i;
}

TEST(SoundConcat, HasOneFormat)
{
    const LSoundSource whole = LMakeConcatSource(
        {{MakeSound(22050, 1, 22050, Tone(300, 22050))}, {MakeSound(44100, 2, 44100, Tone(300, 44100))}}, 44100, 2);
    EXPECT_EQ(whole->GetChannels(), 2);
    // Each part lasts a second and takes 44100 frames at the common rate; resampling may be a few
    // off.
    EXPECT_NEAR(double(whole->GetLength()), 2 * 44100, 10);
    CheckSoundSource(whole, {.difference = 1e-4});
}

TEST(SoundConcat, OfNothingIsSilent)
{
    const LSoundSource none = LMakeConcatSource({}, 44100, 2);
    EXPECT_EQ(none->GetLength(), 0);
    EXPECT_THAT(ReadSound(none, 100), testing::Each(0));
}
