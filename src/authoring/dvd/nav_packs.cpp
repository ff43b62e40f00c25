/*
 * Gives the VOBUs of a finished film their cell numbers and then rewrites their navigation packs
 * inside the VOB files. DivideIntoCells has to run first, because the links written later stop at
 * the borders of a cell. UpdateNavPacks goes through the VOBU table in order: it reads a pack from
 * its place in the file, has it filled in from the table, hands it to the caller's edit and writes
 * it back to the same place.
 */
#include "authoring/dvd/nav_packs.h"

#include "authoring/dvd/ifo_fields.h"
#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/threads/threaded_task.h"
#include "media/dvd/nav_pack.h"

#include <algorithm>
#include <cstring>

namespace nav = dvd::nav;

// Walks through VOBUs and chapters side by side, so both have to be in order of time. The first
// VOBU stays in cell 1 even when a chapter begins there.
void DivideIntoCells(VobuTable& vobus, const ChapterList& chapters)
{
    // Times of VOBUs count 90 to the millisecond, so this is one millisecond of tolerance. A
    // chapter at 10,000 ms means 900,000; a VOBU at 899,950 still begins it, since 899,950 + 90
    // reaches that.
    constexpr int64_t kRounding = 90;     // chapters are whole milliseconds, pictures are not
    constexpr int64_t kShortest = 45'000; // what is left of the film
    size_t next = 0;
    uint8_t cell = 1;
    for (VobuTableEntry& vobu : vobus) {
        const int64_t time = vobu.start_time - vobus.front().start_time + kRounding;
        const size_t reached = next;
        // Passes over all chapters reached by now, so several within one VOBU make a single cell.
        // A chapter refused below for lying too close to the end is used up as well and doesn't
        // come back at the next VOBU.
        while (next < chapters.GetCount() && chapters.At(next) * 90 <= time)
            next++;
        if (next > reached && &vobu != &vobus.front() && vobus.back().end_time - vobu.start_time >= kShortest)
            cell++;
        vobu.cell_id = cell;
    }
}

namespace {

// Steps of fast play, in half seconds.
constexpr int kSteps[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 20, 60, 120, 240};
constexpr int64_t kHalfSecond = 45'000;
constexpr size_t kHalfSecondBack = nav::kPreviousVobu + 4;

// A VOBU among those of its cell. What lies beyond the cell is none of its business.
class Neighbours {
public:
    // Both searches are binary: the table must be sorted by VOB and, within it, by cell. The
    // iterators point into the table, which has to outlive this object unchanged.
    Neighbours(const VobuTable& vobus, size_t index) : m_vobu(vobus.begin() + ptrdiff_t(index))
    {
        const auto find_cell = [](const VobuTableEntry& vobu) { return std::pair(vobu.vob_id, vobu.cell_id); };
        const auto cell = std::ranges::equal_range(vobus, find_cell(*m_vobu), {}, find_cell);
        m_begin = cell.begin();
        m_end = cell.end();
        m_vob = std::ranges::equal_range(vobus, m_vobu->vob_id, {}, &VobuTableEntry::vob_id);
    }

    void Write(uint8_t* pack) const
    {
        const uint32_t next = m_vobu + 1 == m_end ? dvd::kNoVobu : Forward(m_vobu + 1);
        const uint32_t previous = m_vobu == m_begin ? dvd::kNoVobu : Back(m_vobu - 1);
        WriteBig32(pack + nav::kNextVobu, next);
        // The links to video have a value of their own for "none", so the one for VOBUs can't
        // simply be copied.
        WriteBig32(pack + nav::kNextVideo, next == dvd::kNoVobu ? dvd::kNoVideo : next);
        WriteBig32(pack + nav::kPreviousVobu, previous);
        WriteBig32(pack + nav::kPreviousVideo, previous == dvd::kNoVobu ? dvd::kNoVideo : previous);
        // The two lists are mirrored around the current VOBU: forward entries go down in the pack
        // as the steps grow, backward entries go up. The step of 1 thus lies at the named offset,
        // and that of 2 four bytes before it or behind it.
        for (size_t i = 0; i < std::size(kSteps); i++) {
            WriteBig32(pack + nav::kHalfSecondForward - 4 * i, FindForward(kSteps[i] * kHalfSecond));
            WriteBig32(pack + kHalfSecondBack + 4 * i, FindBack(kSteps[i] * kHalfSecond));
        }
    }

    int64_t GetElapsedTime() const { return m_vobu->start_time - m_begin->start_time; }
    int64_t GetVobStart() const { return m_vob.front().start_time; }
    int64_t GetVobEnd() const { return m_vob.back().end_time; }
    bool IsLastOfVob() const { return m_vobu + 1 == m_vob.end(); }

private:
    using Place = VobuTable::const_iterator;

    // Links are distances in sectors from this VOBU, not places on the disc. From sector 500 to
    // 740 the number is 240, with the flag that marks a valid link added.
    uint32_t Forward(Place to) const { return (to->start_sector - m_vobu->start_sector) | dvd::kIsThere; }
    uint32_t Back(Place to) const { return (m_vobu->start_sector - to->start_sector) | dvd::kIsThere; }

    uint32_t FindForward(int64_t distance) const
    {
        const int64_t time = m_vobu->start_time + distance;
        if (m_vobu + 1 == m_end || time >= (m_end - 1)->end_time)
            return dvd::kNoVobu;
        // A VOBU may last longer than the step. With one of 54,000 ticks, 45,000 further on is
        // still the same VOBU, and a link to itself would keep the player in place; the next one
        // is taken instead. The check above makes sure that there is a next one.
        return Forward(std::max(FindPlaying(m_vobu, m_end, time), m_vobu + 1));
    }
    uint32_t FindBack(int64_t distance) const
    {
        const int64_t time = m_vobu->start_time - distance;
        // Going back beyond the cell's first VOBU is refused here, which also keeps the search
        // below from stepping in front of its range.
        return time < m_begin->start_time ? dvd::kNoVobu : Back(FindPlaying(m_begin, m_vobu, time));
    }
    static Place FindPlaying(Place begin, Place end, int64_t time)
    {
        // Finds the first VOBU that starts after the time and takes the one before. With starts at
        // 0, 45,000 and 90,000, a time of 60,000 gives the second. The range must begin no later
        // than the time.
        return std::ranges::upper_bound(begin, end, time, {}, &VobuTableEntry::start_time) - 1;
    }

    Place m_vobu;
    Place m_begin;
    Place m_end;
    std::ranges::subrange<Place> m_vob;
};

void UpdateNavPack(uint8_t* pack, const DvdVobs& vobs, size_t index)
{
    constexpr uint32_t kNoSoundHere = 0x3FFF;
    const VobuTableEntry& vobu = vobs.vobus[index];
    const Neighbours neighbours(vobs.vobus, index);
    const uint32_t elapsed = EncodePlaybackTime(neighbours.GetElapsedTime(), vobs.streams.is_pal);
    WriteBig32(pack + nav::kPciSector, vobu.start_sector);
    WriteBig32(pack + nav::kStartTime, uint32_t(vobu.start_time));
    WriteBig32(pack + nav::kEndTime, uint32_t(vobu.end_time));
    // Only the last VOBU of a VOB tells an end here; the others have zero.
    WriteBig32(pack + nav::kSequenceEndTime, neighbours.IsLastOfVob() ? uint32_t(vobu.end_time) : 0);
    WriteBig32(pack + nav::kPciElapsedTime, elapsed);

    WriteBig32(pack + nav::kDsiSector, vobu.start_sector);
    // Counted from the pack itself, so a VOBU of 200 sectors ends at 199.
    WriteBig32(pack + nav::kEndAddress, vobu.sector_count - 1);
    WriteBig16(pack + nav::kVobId, vobu.vob_id);
    pack[nav::kCellId] = vobu.cell_id;
    WriteBig32(pack + nav::kDsiElapsedTime, elapsed);
    WriteBig32(pack + nav::kVobStartTime, uint32_t(neighbours.GetVobStart()));
    WriteBig32(pack + nav::kVobEndTime, uint32_t(neighbours.GetVobEnd()));
    neighbours.Write(pack);
    if (vobs.streams.has_sound && vobu.first_audio == 0)
        WriteBig16(pack + nav::kFirstSound, kNoSoundHere);
}

} // namespace

LTaskResult UpdateNavPacks(LTaskProgress& progress, const VobFiles& files, const DvdVobs& vobs,
    std::string& failure_reason, const EditNavPack& edit)
{
    progress.SetText("Updating VOB NAV Packs", 1);
    progress.SetDeterminate();
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    LFile file;
    int open_part = 0;
    std::string path;
    // Opens a part only when the VOBUs move on to it. Zero stands for no part yet, so parts have
    // to be numbered from 1.
    const auto open = [&](int part) {
        if (part == open_part)
            return true;
        // What was written to the old part is flushed while path still names it, so a failure is
        // reported for the right file.
        if ((open_part && !file.Flush()) || !file.Close())
            return false;
        open_part = part;
        path = LMakePath(files.folder, LFormat(files.pattern, files.title_set, part));
        return file.Open(path, O_RDWR);
    };
    const auto update = [&](size_t index) {
        const VobuTableEntry& vobu = vobs.vobus[index];
        const int64_t place = int64_t(vobu.file_offset);
        dvd::Pack pack;
        if (!open(vobu.file_number) || !file.Seek(place) || file.Read(pack.data(), pack.size()) != pack.size())
            return false;
        UpdateNavPack(pack.data(), vobs, index);
        // Comes after the fields above are set, so the caller can replace them too.
        if (edit)
            edit(pack.data(), index);
        // Reading has moved the position behind the pack, so it has to be set back before writing.
        return file.Seek(place) && file.Write(pack.data(), pack.size());
    };
    const auto fail = [&] {
        failure_reason = LFormat("\"%s\" can't be changed: %s.", path, strerror(file.Error()));
        return LTaskResult::Failed;
    };
    return LRunThreaded(progress, [&](LTaskProgress& thread_progress) {
        for (size_t i = 0; i < vobs.vobus.size(); i++) {
            // Cancelling undoes nothing: packs that are already rewritten stay so.
            if (thread_progress.IsCancelled())
                return LTaskResult::Cancelled;
            if (!update(i))
                return fail();
            thread_progress.SetProgress(double(i + 1) / double(vobs.vobus.size()));
        }
        return file.Flush() && file.Close() ? LTaskResult::Done : fail(); // a full share may tell only so
    });
}
