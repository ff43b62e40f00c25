// Prints what is on a Blu-ray disc, and proves that its chapters lead to pictures. See README.md.
#include "picture.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include <libbluray/bluray.h>
#include <libbluray/log_control.h>

namespace {

constexpr size_t packets_for_a_picture = 20'000; // some 4 MB
constexpr int furthest_off = 100;                // milliseconds from a chapter to its picture
// Decides the exit code of main.
int problems = 0;

void problem(const std::string& what)
{
    std::printf("problem: %s\n", what.c_str());
    problems++;
}

// Kept until a line is complete, because the library can complain in the middle of one that is
// being printed.
std::vector<std::string> complaints;

void library_complains(const char* message)
{
    std::string text = message;
    text.erase(std::remove(text.begin(), text.end(), '\n'), text.end());
    complaints.push_back(text);
}

void print_complaints()
{
    for (const std::string& complaint : complaints)
        problem("the library says: " + complaint);
    complaints.clear();
}

// Takes ticks of 90 kHz, 90 to the millisecond, and adds 45 to round to the nearest: 5'445'045
// ticks are 60'500.5 ms and become 0:01:00.501.
std::string time_text(uint64_t ticks)
{
    const auto milliseconds = unsigned((ticks + 45) / 90);
    char text[32];
    std::snprintf(text, sizeof text, "%u:%02u:%02u.%03u", milliseconds / 3'600'000, milliseconds / 60'000 % 60,
        milliseconds / 1000 % 60, milliseconds % 1000);
    return text;
}

std::string title_text(const BLURAY_TITLE* title)
{
    if (!title)
        return "nothing";
    return (title->bdj ? "Java object " : "movie object ") + std::to_string(title->id_ref);
}

// Reads on from where the disc stands, so the caller seeks first. At the end of the title or on an
// error the result is shorter, perhaps empty.
std::vector<uint8_t> read_some(BLURAY* disc)
{
    std::vector<uint8_t> clip(packets_for_a_picture * 192);
    size_t size = 0;
    for (int got; size < clip.size() && (got = bd_read(disc, clip.data() + size, int(clip.size() - size))) > 0;
         size += got)
        ;
    clip.resize(size);
    return clip;
}

// The time stamp (90 kHz) of the first picture; -1 when there is none.
int64_t time_of_first_picture(const std::vector<uint8_t>& clip)
{
    // Blu-ray puts 4 bytes before each transport packet of 188, which makes 192. The loop begins
    // behind the first 4 and stops before a packet that is cut off.
    for (size_t at = 4; at + 188 <= clip.size(); at += 192) {
        const uint8_t* const packet = clip.data() + at;
        // The mask keeps the bit for the start of a unit and the upper five bits of the stream's
        // number, and lets the error and priority bits pass. Together with the next byte this asks
        // for stream 0x1011, the main video.
        const bool starts_video = (packet[1] & 0x5f) == 0x50 && packet[2] == 0x11;
        // Steps over the adaptation field when there is one; its length byte doesn't count itself,
        // hence the + 1.
        const uint8_t* const picture = packet + 4 + (packet[3] & 0x20 ? packet[4] + 1 : 0);
        // The header must lie within this packet up to the end of the stamp, and its flag must say
        // that there is a stamp.
        if (starts_video && picture + 14 <= packet + 188 && picture[7] & 0x80)
            return int64_t(picture[9] >> 1 & 7) << 30 | picture[10] << 22 | (picture[11] >> 1) << 15 |
                   picture[12] << 7 | picture[13] >> 1;
    }
    return -1;
}

void judge_chapter(BLURAY* disc, const BLURAY_TITLE_INFO& list, unsigned index)
{
    const BLURAY_TITLE_CHAPTER& chapter = list.chapters[index];
    const BLURAY_CLIP_INFO& clip = list.clips[chapter.clip_ref];
    const std::string name = "chapter " + std::to_string(index + 1);
    std::printf("%s: at %s in clip %s", name.c_str(), time_text(chapter.start).c_str(), clip.clip_id);
    // A seek that fails gives no content, and so ends below as a chapter without a picture.
    const std::vector<uint8_t> content = bd_seek_chapter(disc, index) >= 0 ? read_some(disc) : std::vector<uint8_t>();
    const std::string colour = colour_of_first_picture(content);
    if (colour.empty()) {
        std::printf("\n");
        print_complaints();
        return problem(name + " shows no picture");
    }
    // Chapters count from the start of the playlist, time stamps by the clip's own clock. With a
    // clip that begins at 60 s in the playlist and at 600 s on its clock, a chapter at 90 s has
    // its picture at 630 s.
    const int64_t wanted = int64_t(clip.in_time + chapter.start - clip.start_time);
    // The division drops fractions, so 9'089 ticks late count as 100 ms and pass, while 9'090 are
    // 101 and a problem.
    const int64_t off = (time_of_first_picture(content) - wanted) / 90;
    std::printf(", picture %s %+d ms\n", colour.c_str(), int(off));
    print_complaints();
    if (off < -furthest_off || off > furthest_off)
        problem(name + " begins at another place");
}

// The index is a place in the list that bd_get_titles made, not the number of the playlist. The
// title has to be selected before the chapters are judged, because seeking and reading work on the
// selected one.
void judge_playlist(BLURAY* disc, unsigned index)
{
    BLURAY_TITLE_INFO* const list = bd_get_title_info(disc, index, 0);
    if (!list || !bd_select_title(disc, index))
        return problem("playlist " + std::to_string(index) + " can't be opened");
    std::printf("playlist %05u: %s, %u clips, %u chapters\n", list->playlist, time_text(list->duration).c_str(),
        list->clip_count, list->chapter_count);
    for (unsigned i = 0; i < list->clip_count; i++) {
        const BLURAY_CLIP_INFO& clip = list->clips[i];
        std::printf("clip %s: at %s for %s, %u packets", clip.clip_id, time_text(clip.start_time).c_str(),
            time_text(clip.out_time - clip.in_time).c_str(), clip.pkt_count);
        for (unsigned k = 0; k < clip.video_stream_count; k++)
            std::printf(", video %02x/%u/%u", clip.video_streams[k].coding_type, clip.video_streams[k].format,
                clip.video_streams[k].rate);
        for (unsigned k = 0; k < clip.audio_stream_count; k++)
            std::printf(", sound %02x/%u/%u", clip.audio_streams[k].coding_type, clip.audio_streams[k].format,
                clip.audio_streams[k].rate);
        std::printf("\n");
    }
    for (unsigned i = 0; i < list->chapter_count; i++)
        judge_chapter(disc, *list, i);
    if (!list->chapter_count)
        problem("no chapters");
    bd_free_title_info(list);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::fprintf(stderr, "usage: bluray-titles DISC\n");
        return 2;
    }
    bd_set_debug_mask(DBG_CRIT);
    // Set before the disc is opened, so that complaints about opening it are caught as well.
    bd_set_debug_handler(library_complains);
    BLURAY* const disc = bd_open(argv[1], nullptr);
    const BLURAY_DISC_INFO* const info = disc ? bd_get_disc_info(disc) : nullptr;
    if (!info || !info->bluray_detected) {
        std::fprintf(stderr, "%s: no Blu-ray disc\n", argv[1]);
        return 2;
    }
    std::printf("disc \"%s\": first play %s, menu key %s, %u titles\n", info->udf_volume_id ? info->udf_volume_id : "",
        title_text(info->first_play).c_str(), title_text(info->top_menu).c_str(), info->num_titles);
    // Has to run before judge_playlist, whose index refers to this list. The 0 sets no shortest
    // length, so short playlists are judged too.
    const unsigned playlists = bd_get_titles(disc, TITLES_ALL, 0);
    print_complaints();
    for (unsigned i = 0; i < playlists; i++)
        judge_playlist(disc, i);
    if (!playlists)
        problem("no playlists");
    bd_close(disc);
    // Once more after closing, so that what the library says then still counts in the sum and the
    // exit code.
    print_complaints();
    std::printf("%u playlists, %d problems\n", playlists, problems);
    return problems ? 1 : 0;
}
