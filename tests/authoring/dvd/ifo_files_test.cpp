/*
 * Builds the table file of a made-up film and checks that its time map leads to the right sectors.
 */
#include "authoring/dvd/ifo_files.h"

#include "foundation/big_endian.h"

#include <gtest/gtest.h>

// Players jump to a time with it. They have room for 2048 entries.
TEST(IfoFiles, TheTimeMapOfALongFilmHasWiderSteps)
{
    // The step is the smallest that keeps the entries within the limit: 7200 seconds in steps of 3
    // would need 2399, steps of 4 need 7200 / 4 - 1 = 1799.
    struct {
        int seconds, step, count;
    } const cases[] = {{1, 1, 0}, {2040, 1, 2039}, {3000, 2, 1499}, {7200, 4, 1799}, {5 * 3600, 9, 1999}};
    for (const auto& c : cases) {
        DvdTitleSet film;
        for (uint32_t i = 0; i * 0.6 < c.seconds; i++) {
            VobuTableEntry vobu;
            vobu.vob_id = 1;
            vobu.start_time = i * 54'000 + 18'000;
            vobu.end_time = vobu.start_time + 54'000;
            vobu.start_sector = i * 100;
            vobu.sector_count = 100;
            film.vobs.vobus.push_back(vobu);
        }
        film.chain.cells = FindCells(film.vobs.vobus);
        const IfoTable file = MakeTitleSetIfo(film);
        const uint8_t* const map =
            file.GetBytes().data() + ReadBig32(&file.GetBytes()[212]) * IfoTable::kSectorSize + 12;
        EXPECT_EQ(map[0], c.step) << c.seconds;
        EXPECT_EQ(ReadBig16(map + 2), c.count) << c.seconds;
        for (int entry = 1; entry <= c.count; entry++) {
            // Each unit has 100 sectors and lasts 0.6 seconds, so a sector tells its time.
            const double time = ReadBig32(map + 4 * entry) / 100 * 0.6;
            EXPECT_GE(time + 1e-6, entry * c.step);
            // The entry is the first unit that starts at its time or after it.
            EXPECT_LT(time, entry * c.step + 0.6);
        }
    }
}
