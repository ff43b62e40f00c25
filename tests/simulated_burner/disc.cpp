#include "simulated_burner/disc.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sstream>
#include <unistd.h>

static const DiscType kTypes[] = {
    // name, profile, blocks, CD, writable, erasable, overwritable, grows
    {"cd-rom", 0x08, 330000, true, false, false, false},
    {"cd-r", 0x09, 359847, true, true, false, false},
    {"cd-rw", 0x0a, 359847, true, true, true, false},
    {"dvd-rom", 0x10, 2294922, false, false, false, false},
    {"dvd-r", 0x11, 2298496, false, true, false, false},
    {"dvd-ram", 0x12, 2295072, false, true, true, true},
    {"dvd-rw-overwrite", 0x13, 2297888, false, true, true, true, true},
    {"dvd-rw", 0x14, 2297888, false, true, true, false},
    {"dvd-r-dl", 0x15, 4171712, false, true, false, false},
    {"dvd+rw", 0x1a, 2295104, false, true, true, true, true},
    {"dvd+r", 0x1b, 2295104, false, true, false, false},
    {"dvd+r-dl", 0x2b, 4173824, false, true, false, false},
    {"bd-rom", 0x40, 12219392, false, false, false, false},
    {"bd-r", 0x41, 12219392, false, true, false, false},
    {"bd-re", 0x43, 11826176, false, true, true, true},
};

const DiscType* FindDiscType(const std::string& name)
{
    for (const DiscType& type : kTypes)
        if (name == type.name)
            return &type;
    return nullptr;
}

bool Disc::Load(const std::string& folder)
{
    *this = Disc();
    m_folder = folder;
    std::ifstream file(folder + "/disc.txt");
    std::string line, key;
    while (std::getline(file, line)) {
        std::istringstream words(line);
        words >> key;
        if (key == "type") {
            words >> key;
            type = FindDiscType(key);
            capacity = type ? type->capacity : 0;
        } else if (key == "capacity") {
            words >> capacity;
        } else if (key == "room") {
            words >> room;
        } else if (key == "track") {
            Track track;
            std::string kind;
            words >> track.session >> track.start >> track.length >> kind;
            track.has_emphasis = kind == "audio-with-emphasis";
            track.is_audio = kind == "audio" || track.has_emphasis;
            track.is_video = kind == "video";
            track.ends_unreadable = kind == "data-alone";
            words >> track.pause;
            tracks.push_back(track);
        } else if (key == "fail-at") {
            words >> fail_at;
        } else if (key == "lasts") {
            words >> lasts;
        } else if (key == "forgets") {
            words >> forgets;
        } else if (key == "taken-at") {
            words >> taken_at;
        } else if (key == "restarts-at") {
            words >> restarts_at;
        } else if (key == "stumbles-at") {
            words >> stumbles_at;
        } else if (key == "sleeps-at") {
            words >> sleeps_at;
        } else if (key == "scratch") {
            words >> scratch;
            if (!(words >> scratch_length))
                scratch_length = 1;
        } else if (key == "crackles") {
            words >> crackles;
        } else if (key == "in-one-go") {
            in_one_go = true;
        } else if (key == "counts-packets") {
            counts_packets = true;
        } else if (key == "packets") {
            words >> packets;
            if (!(words >> seam))
                seam = 7;
        } else if (key == "speed") {
            words >> speed;
        } else if (key == "shift") {
            words >> shift;
        } else if (key == "hides-lead-in") {
            hides_lead_in = true;
        } else if (key == "refuses-speed") {
            refuses_speed = true;
        } else if (key == "refuses-texts") {
            refuses_texts = true;
        } else if (key == "hides-texts") {
            hides_texts = true;
        } else if (key == "hides-start") {
            hides_start = true;
        } else if (key == "hides-tracks") {
            hides_tracks = true;
        } else if (key == "bare-sound") {
            bare_sound = true;
        } else if (key == "lists-ends") {
            lists_ends = true;
        } else if (key == "complete") {
            is_complete = true;
        } else if (key == "formatted") {
            is_formatted = true;
        } else if (key == "formatted-to") {
            words >> formatted_to;
            is_formatted = true;
        } else if (key == "protected") {
            is_protected = true;
        } else if (key == "unclosed") {
            is_unclosed = true;
        }
    }
    return type != nullptr;
}

static const char* KindOf(const Track& track)
{
    if (track.is_audio)
        return track.has_emphasis ? "audio-with-emphasis" : "audio";
    return track.is_video ? "video" : track.ends_unreadable ? "data-alone" : "data";
}

void Disc::Save() const
{
    std::ofstream file(m_folder + "/disc.txt.new");
    file << "type " << type->name << "\ncapacity " << capacity << "\n";
    if (room)
        file << "room " << room << "\n";
    for (const Track& track : tracks)
        file << "track " << track.session << " " << track.start << " " << track.length << " " << KindOf(track)
             << (track.pause ? " " + std::to_string(track.pause) : "") << "\n";
    if (fail_at >= 0)
        file << "fail-at " << fail_at << "\n";
    if (lasts >= 0)
        file << "lasts " << lasts << "\n";
    if (forgets >= 0)
        file << "forgets " << forgets << "\n";
    if (taken_at >= 0)
        file << "taken-at " << taken_at << "\n";
    if (restarts_at >= 0)
        file << "restarts-at " << restarts_at << "\n";
    if (stumbles_at >= 0)
        file << "stumbles-at " << stumbles_at << "\n";
    if (sleeps_at >= 0)
        file << "sleeps-at " << sleeps_at << "\n";
    if (scratch >= 0)
        file << "scratch " << scratch << " " << scratch_length << "\n";
    if (crackles >= 0)
        file << "crackles " << crackles << "\n";
    if (packets)
        file << "packets " << packets << " " << seam << "\n";
    if (speed)
        file << "speed " << speed << "\n";
    if (shift)
        file << "shift " << shift << "\n";
    file << (is_complete ? "complete\n" : "") << (is_formatted ? "formatted\n" : "")
         << (formatted_to >= 0 ? "formatted-to " + std::to_string(formatted_to) + "\n" : "")
         << (is_protected ? "protected\n" : "") << (is_unclosed ? "unclosed\n" : "")
         << (hides_lead_in ? "hides-lead-in\n" : "") << (hides_start ? "hides-start\n" : "")
         << (hides_tracks ? "hides-tracks\n" : "") << (refuses_speed ? "refuses-speed\n" : "")
         << (refuses_texts ? "refuses-texts\n" : "") << (hides_texts ? "hides-texts\n" : "")
         << (lists_ends ? "lists-ends\n" : "") << (bare_sound ? "bare-sound\n" : "") << (in_one_go ? "in-one-go\n" : "")
         << (counts_packets ? "counts-packets\n" : "");
    file.close();
    rename((m_folder + "/disc.txt.new").c_str(), (m_folder + "/disc.txt").c_str());
}

bool Disc::HasSeamIn(const Track& track, int32_t block, int32_t count) const
{
    for (int32_t at = block - track.start; packets > 0 && at < block - track.start + count; at++)
        if (at % (packets + seam) >= packets)
            return true;
    return false;
}

// Between two sessions lie a lead-out, a lead-in and a pregap.
int32_t Disc::NextWritable() const
{
    if (type->is_overwritable || tracks.empty())
        return 0;
    int32_t end = tracks.back().start + tracks.back().length;
    if (!type->is_cd)
        return (end + 15) / 16 * 16;
    return end + (tracks.back().session == 1 ? 11400 : 6900);
}

static std::string FileOf(const std::string& folder, bool is_audio)
{
    return folder + (is_audio ? "/disc.audio" : "/disc.img");
}

bool Disc::Write(int32_t block, const void* data, int32_t count, bool is_audio)
{
    size_t size = is_audio ? 2352 : 2048;
    int file = open(FileOf(m_folder, is_audio).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
    bool written = file >= 0 && pwrite(file, data, count * size, off_t(block) * off_t(size)) == ssize_t(count * size);
    if (file >= 0)
        close(file);
    return written;
}

void Disc::Read(int32_t block, void* data, int32_t count, bool is_audio) const
{
    size_t size = is_audio ? 2352 : 2048;
    memset(data, 0, count * size);
    int file = open(FileOf(m_folder, is_audio).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return;
    constexpr int kFrame = 4;
    const off_t start = off_t(block) * off_t(size) - (is_audio ? shift * kFrame : 0);
    const size_t missing = start < 0 ? std::min<size_t>(-start, count * size) : 0;
    ssize_t ignored = pread(file, static_cast<char*>(data) + missing, count * size - missing, start + off_t(missing));
    (void)ignored;
    close(file);
    if (forgets >= block && forgets < block + count)
        static_cast<char*>(data)[(forgets - block) * size] ^= 1;
}

void Disc::WriteText(const std::vector<uint8_t>& lead_in)
{
    constexpr size_t kCoded = 24, kPack = 18;
    std::string packs;
    for (size_t at = 0; at + kCoded <= lead_in.size(); at += kCoded) {
        std::string pack;
        for (size_t group = at; group < at + kCoded; group += 4) {
            const uint32_t bits =
                lead_in[group] << 18 | lead_in[group + 1] << 12 | lead_in[group + 2] << 6 | lead_in[group + 3];
            pack += {char(bits >> 16), char(bits >> 8), char(bits)};
        }
        if (pack == packs.substr(0, kPack))
            break;
        packs += pack;
    }
    if (!packs.empty())
        std::ofstream(m_folder + "/disc.cdtext", std::ios::binary) << packs;
}

void Disc::Erase(bool everything)
{
    tracks.clear();
    is_complete = false;
    is_formatted = false;
    is_unclosed = false;
    if (everything)
        unlink(FileOf(m_folder, false).c_str());
    unlink(FileOf(m_folder, true).c_str());
    unlink((m_folder + "/disc.cdtext").c_str());
}
