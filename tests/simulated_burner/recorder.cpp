#include "simulated_burner/recorder.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

int g_seconds_asleep = 0;

namespace {

constexpr Sense kGood{};
constexpr Sense kBecomingReady{2, 0x04, 0x01};
constexpr Sense kNoDisc{2, 0x3a, 0x01};
constexpr Sense kTrayOpen{2, 0x3a, 0x02};
constexpr Sense kDiscChanged{6, 0x28, 0x00};
constexpr Sense kWriteError{3, 0x0c, 0x00};
constexpr Sense kReadError{3, 0x11, 0x05};
constexpr Sense kInvalidCommand{5, 0x20, 0x00};
constexpr Sense kInvalidField{5, 0x24, 0x00};
constexpr Sense kOutOfRange{5, 0x21, 0x00};
constexpr Sense kInvalidAddressForWrite{5, 0x21, 0x02};
constexpr Sense kWrongMode{5, 0x64, 0x00};
constexpr Sense kDoorLocked{5, 0x53, 0x02};
constexpr Sense kCannotWrite{5, 0x30, 0x05};

constexpr int32_t kBufferBlocks = 2048; // 4 MiB
constexpr int32_t kLeadIn = -11625;     // 97:27:00 in the time before the disc
constexpr int32_t kNothingWritten = INT32_MIN;

uint32_t Big16(const uint8_t* p)
{
    return p[0] << 8 | p[1];
}
uint32_t Big32(const uint8_t* p)
{
    return uint32_t(p[0]) << 24 | p[1] << 16 | p[2] << 8 | p[3];
}

void Put16(std::vector<uint8_t>& out, size_t at, uint32_t value)
{
    out[at] = value >> 8;
    out[at + 1] = value;
}

void Put32(std::vector<uint8_t>& out, size_t at, uint32_t value)
{
    Put16(out, at, value >> 16);
    Put16(out, at + 2, value);
}

// Minute, second, frame; block 0 lies two seconds into the disc.
void PutTime(std::vector<uint8_t>& out, size_t at, int32_t block)
{
    int32_t frames = block + 150;
    out[at] = 0;
    out[at + 1] = frames / 75 / 60;
    out[at + 2] = frames / 75 % 60;
    out[at + 3] = frames % 75;
}

// What the table of contents says of a track besides its place.
uint8_t ControlOf(const Track& track)
{
    constexpr uint8_t kEmphasis = 1, kData = 4;
    return track.is_audio ? track.has_emphasis * kEmphasis : kData;
}

// One feature of the recorder's configuration: code, version and flags, then the length and the data.
void AddFeature(
    std::vector<uint8_t>& out, uint16_t code, bool is_current, std::vector<uint8_t> data = {}, int version = 0)
{
    data.resize((data.size() + 3) / 4 * 4);
    out.insert(
        out.end(), {uint8_t(code >> 8), uint8_t(code), uint8_t(version << 2 | is_current), uint8_t(data.size())});
    out.insert(out.end(), data.begin(), data.end());
}

} // namespace

bool Recorder::Knows(uint16_t profile) const
{
    constexpr uint16_t kFirstBluRay = 0x40;
    return profile < kFirstBluRay || access((m_folder + "/dvd-recorder").c_str(), F_OK) != 0;
}

// Sees when a test has put another disc in, or taken it out.
void Recorder::LookAtDisc()
{
    struct stat status = {};
    std::string identity;
    if (stat((m_folder + "/disc.txt").c_str(), &status) == 0)
        identity = std::to_string(status.st_ino) + "." + std::to_string(status.st_mtim.tv_sec) + "." +
                   std::to_string(status.st_mtim.tv_nsec);
    if (identity == m_disc_identity)
        return;
    m_disc_identity = identity;
    m_has_disc = m_disc.Load(m_folder) && Knows(m_disc.type->profile);
    m_disc_changed = m_is_locked = m_has_disc; // the system locks the door, to hear of the button
    m_track_is_open = m_session_is_open = m_is_growing = false;
    m_cue_sheet.clear();
}

void Recorder::SaveDisc()
{
    const bool had_changed = m_disc_changed, is_growing = m_is_growing, was_locked = m_is_locked;
    m_disc.Save();
    LookAtDisc();
    m_disc_changed = had_changed;
    m_is_locked = was_locked;
    m_is_growing = is_growing;
}

Sense Recorder::Execute(const uint8_t* command, uint8_t* data, size_t size, size_t& answered)
{
    answered = 0;
    LookAtDisc();
    uint8_t code = command[0];
    bool tray_is_open = access((m_folder + "/tray-open").c_str(), F_OK) == 0;

    Answer out;
    Sense sense;
    bool needs_no_disc = true;
    switch (code) {
    case 0x12:
        sense = Inquiry(out);
        break;
    case 0x03:
        out.resize(18);
        out[0] = 0x70;
        out[7] = 10;
        break;
    case 0x5a:
        sense = ModeSense(command, out);
        break;
    case 0x55: // mode select
        if (size >= 8 + 50 && (data[8] & 0x3f) == 5)
            memcpy(m_write_parameters, data + 8, std::min(size - 8, sizeof m_write_parameters));
        break;
    case 0x46:
        sense = GetConfiguration(command, out);
        break;
    case 0x1b:
        sense = StartStop(command);
        break;
    case 0x1e: // lock the tray
        m_is_locked = command[4] & 1;
        if (m_is_locked)
            std::ofstream(m_folder + "/locked") << "";
        else
            unlink((m_folder + "/locked").c_str());
        break;
    case 0xbb: // speed of a CD
        std::ofstream(m_folder + "/told-speed") << Big16(command + 4);
        break;
    case 0xb6: // and of other discs
        if (m_has_disc && m_disc.refuses_speed)
            return kOutOfRange;
        if (size >= 28)
            std::ofstream(m_folder + "/told-speed") << Big32(data + 20);
        break;
    case 0x4a: // events
        out = {0, 6, 4, 0x10, 0, uint8_t(tray_is_open ? 1 : m_has_disc ? 2 : 0), 0, 0};
        break;
    default:
        needs_no_disc = false;
    }

    if (!needs_no_disc) {
        if (tray_is_open)
            return kTrayOpen;
        if (!m_has_disc)
            return kNoDisc;
        if (m_disc_changed) {
            m_disc_changed = false;
            return kDiscChanged;
        }
        const bool is_for_recorders = code == 0x2a || code == 0x51 || code == 0x52;
        if (is_for_recorders && access((m_folder + "/reader").c_str(), F_OK) == 0)
            return kInvalidCommand;
        switch (code) {
        case 0x00:
            return kGood; // test unit ready
        case 0x51:
            sense = ReadDiscInformation(out);
            break;
        case 0x52:
            sense = ReadTrackInformation(command, out);
            break;
        case 0x43:
            sense = ReadToc(command, out);
            break;
        case 0xad:
            sense = ReadDiscStructure(command, out);
            break;
        case 0x23:
            sense = ReadFormatCapacities(out);
            break;
        case 0xac:
            sense = GetPerformance(command, out);
            break;
        case 0x25: // capacity
            out.resize(8);
            Put32(out, 0, std::max(1, LeadOut()) - 1);
            Put32(out, 4, 2048);
            break;
        case 0x5c: // buffer capacity
            out.resize(12);
            out[1] = 10;
            Put32(out, 4, kBufferBlocks * 2048);
            Put32(out, 8, (kBufferBlocks - BlocksInBuffer()) * 2048);
            break;
        case 0x28:
            return ReadBlocks(Big32(command + 2), Big16(command + 7), false, data, size, answered);
        case 0xa8:
            return ReadBlocks(Big32(command + 2), Big32(command + 6), false, data, size, answered);
        case 0xbe: { // read CD: 2352 bytes of audio, or the user data alone
            const bool is_audio = ((command[1] >> 2) & 7) == 1, is_as_played = command[1] & 2;
            const int32_t block = Big32(command + 2), count = command[6] << 16 | Big16(command + 7);
            if (is_as_played && m_disc.bare_sound)
                return kInvalidField;
            sense = ReadBlocks(block, count, is_audio, data, size, answered);
            if (answered && is_audio && m_disc.crackles >= block && m_disc.crackles < block + count)
                memset(data + (m_disc.crackles - block) * 2352, is_as_played ? 0 : 0x7f, 2352);
            return sense;
        }
        case 0x2a:
            return Write(Big32(command + 2), Big16(command + 7), data, size);
        case 0xaa:
            return Write(Big32(command + 2), Big32(command + 6), data, size);
        case 0x54:
            return kGood; // power calibration
        case 0x53:        // reserve track
            m_writing_session_at_once = EndsByParameters();
            return kGood;
        case 0x5d:
            return TakeCueSheet(data, size);
        case 0x35:
            return Flush();
        case 0x5b:
            return CloseTrack(command);
        case 0xa1:
            return Blank(command);
        case 0x04:
            return Format();
        default:
            return kInvalidCommand;
        }
    }
    answered = std::min(size, out.size());
    if (answered)
        memcpy(data, out.data(), answered);
    return sense;
}

Sense Recorder::Inquiry(Answer& out)
{
    out.resize(96);
    memcpy(out.data(), "\x05\x80\x05\x32\x5b\x00\x00\x00ORVELLE SIMULATED BURNER1.00", 36);
    return kGood;
}

Sense Recorder::ModeSense(const uint8_t* command, Answer& out)
{
    out.resize(8);
    uint8_t page = command[2] & 0x3f;
    if (page == 0x2a) {
        Answer capabilities(2 + 30 + 8);
        capabilities[0] = 0x2a;
        capabilities[1] = capabilities.size() - 2;
        capabilities[2] = 0x3f; // reads all
        capabilities[3] = 0x37; // writes all
        capabilities[4] = 0xf1;
        capabilities[5] = 0x77;
        capabilities[6] = 0x29; // tray, can eject and lock
        Put16(capabilities, 8, 8468);
        Put16(capabilities, 12, kBufferBlocks * 2);
        Put16(capabilities, 14, 8468);
        Put16(capabilities, 18, 8468);
        Put16(capabilities, 20, 8468);
        Put16(capabilities, 28, 8468);
        Put16(capabilities, 30, 2); // speeds that follow
        Put16(capabilities, 34, 8468);
        Put16(capabilities, 38, 1411);
        out.insert(out.end(), capabilities.begin(), capabilities.end());
    } else if (page == 5) {
        m_write_parameters[0] = 5;
        m_write_parameters[1] = 50;
        out.insert(out.end(), m_write_parameters, m_write_parameters + 52);
    } else if (page == 1) {
        out.insert(out.end(), {1, 10, 0, 0x20, 0, 0, 0, 0, 0x20, 0, 0, 0});
    } else {
        return kInvalidField;
    }
    Put16(out, 0, out.size() - 2);
    return kGood;
}

Sense Recorder::GetConfiguration(const uint8_t* command, Answer& out)
{
    uint16_t profile = m_has_disc ? m_disc.type->profile : 0;
    auto is = [profile](std::initializer_list<uint16_t> profiles) {
        return std::find(profiles.begin(), profiles.end(), profile) != profiles.end();
    };
    Answer profiles;
    for (uint16_t known : {0x43, 0x41, 0x40, 0x2b, 0x1b, 0x1a, 0x15, 0x14, 0x13, 0x12, 0x11, 0x10, 0x0a, 0x09, 0x08})
        if (Knows(known))
            profiles.insert(profiles.end(), {uint8_t(known >> 8), uint8_t(known), uint8_t(known == profile), 0});

    Answer features;
    AddFeature(features, 0x0000, true, profiles);
    AddFeature(features, 0x0001, true, {0, 0, 0, 2, 1}, 2);
    AddFeature(features, 0x0003, true, {0x29});
    AddFeature(features, 0x0010, profile, {0, 0, 8, 0, 0, 16, 1, 0});
    AddFeature(features, 0x001e, is({0x08, 0x09, 0x0a}), {3}, 2);
    AddFeature(features, 0x001f, is({0x10, 0x11, 0x12, 0x14, 0x15, 0x1a, 0x1b, 0x2b}), {1, 0, 1}, 1);
    AddFeature(features, 0x0020, is({0x12, 0x1a, 0x43}), {0, 0x23, 0, 0, 0, 0, 8, 0, 0, 16, 1, 0}, 1);
    AddFeature(features, 0x0021, is({0x09, 0x0a, 0x11, 0x14, 0x15, 0x1b, 0x2b, 0x41}), {0, 0, 1, 1, 16}, 1);
    AddFeature(features, 0x0023, is({0x12, 0x1a, 0x41, 0x43}), {0, 0, 0, 0, 0}, 1);
    AddFeature(features, 0x002a, is({0x1a}), {1, 0}, 1);
    AddFeature(features, 0x002b, is({0x1b}), {1}, 0);
    AddFeature(features, 0x002d, is({0x09, 0x0a}), {0x4f, 0, 0x3f, 0xff}, 2);
    AddFeature(features, 0x002e, is({0x09, 0x0a}), {0x7f, 0, 0x10, 0}, 0);
    AddFeature(features, 0x002f, is({0x11, 0x14, 0x15}), {0x4e}, 2);
    AddFeature(features, 0x0037, is({0x0a}), {0, 0xff}, 0);
    AddFeature(features, 0x003b, is({0x2b}), {1}, 0);
    AddFeature(features, 0x0040, is({0x40, 0x41, 0x43}), std::vector<uint8_t>(28, 0xff), 0);
    AddFeature(features, 0x0041, is({0x41, 0x43}), std::vector<uint8_t>(20, 0xff), 1);
    AddFeature(features, 0x0107, true, {0x1f}, 4);

    // All features from one number on, only the current ones of them, or a single one.
    uint16_t from = Big16(command + 2);
    int request = command[1] & 3;
    out.assign(8, 0);
    Put16(out, 6, profile);
    for (size_t at = 0; at < features.size(); at += 4 + features[at + 3]) {
        uint16_t code = Big16(&features[at]);
        if (code < from || (request == 1 && !(features[at + 2] & 1)) || (request == 2 && code != from))
            continue;
        out.insert(out.end(), features.begin() + at, features.begin() + at + 4 + features[at + 3]);
    }
    Put32(out, 0, out.size() - 4);
    return kGood;
}

int32_t Recorder::LeadOut() const
{
    if (m_disc.type->is_overwritable)
        return m_disc.capacity;
    return m_disc.tracks.empty() ? 0 : m_disc.tracks.back().start + m_disc.tracks.back().length;
}

Sense Recorder::ReadDiscInformation(Answer& out)
{
    out.assign(34, 0);
    out[1] = 32;
    bool overwritable = m_disc.type->is_overwritable;
    int status = m_disc.is_complete || !m_disc.type->is_writable ? 2 : m_disc.IsBlank() ? 0 : 1;
    int last_session_state = status == 2 ? 3 : m_disc.is_unclosed;
    if (overwritable)
        status = m_disc.is_formatted ? 2 : 0, last_session_state = m_disc.is_formatted ? 3 : 0;
    else if (m_disc.IsBlank() && m_disc.is_formatted) // a BD-R with room to replace bad blocks
        status = 1;
    int sessions = std::max(1, m_disc.SessionCount() + (status == 1 && !m_disc.is_unclosed));
    int last_track = int(m_disc.tracks.size()) + (status != 2 && !overwritable);
    out[2] = (m_disc.type->is_erasable ? 0x10 : 0) | last_session_state << 2 | status;
    out[3] = 1;
    out[4] = sessions;
    out[5] = status == 1 ? last_track : 1;
    out[6] = std::max(1, last_track);
    constexpr int kPartly = 1, kDone = 3;
    out[7] = 0x20 | (!overwritable || !m_disc.is_formatted ? 0 : m_disc.formatted_to >= 0 ? kPartly : kDone);
    if (m_disc.type->is_cd) {
        if (status == 0) // where the lead-in begins; without it no texts can be written
            out[17] = m_disc.hides_lead_in ? 0xff : 97, out[18] = m_disc.hides_lead_in ? 0xff : 27;
        else
            PutTime(out, 16, m_disc.NextWritable());
        PutTime(out, 20, m_disc.capacity);
    } else {
        std::fill(out.begin() + 16, out.begin() + 24, 0xff);
    }
    return kGood;
}

Sense Recorder::ReadTrackInformation(const uint8_t* command, Answer& out)
{
    uint32_t address = Big32(command + 2);
    int number = int(address);
    int closed = int(m_disc.tracks.size());
    bool has_open = m_disc.type->is_writable && !m_disc.is_complete && !m_disc.type->is_overwritable;
    if ((command[1] & 3) == 0) { // by address
        number = 1;
        while (
            number <= closed && int32_t(address) >= m_disc.tracks[number - 1].start + m_disc.tracks[number - 1].length)
            number++;
        number = std::min(number, std::max(1, closed + has_open));
    }
    if (number == 0xff)
        number = closed + 1;

    out.assign(48, 0);
    out[1] = 46;
    out[2] = number;
    if (m_disc.type->is_overwritable) {
        if (number != 1)
            return kInvalidField;
        out[3] = 1;
        out[5] = 7;
        out[6] = 1;
        Put32(out, 24, m_disc.capacity);
        return kGood;
    }
    if (number >= 1 && number <= closed) {
        const Track& track = m_disc.tracks[number - 1];
        out[3] = track.session;
        out[5] = ControlOf(track);
        out[6] = track.is_audio ? 0x0f : 1;
        Put32(out, 8, track.start);
        Put32(out, 24, track.length);
        out[7] = 2;
        Put32(out, 28, track.start + track.length - 1);
        return kGood;
    }
    if (number != closed + 1 || !has_open)
        return kInvalidField;

    int32_t next = NextWritable();
    int32_t start = m_track_is_open ? m_open_track.start : next;
    out[3] = m_disc.SessionCount() + !m_session_is_open;
    out[5] = m_disc.type->is_cd ? 4 : 7;
    out[6] = (m_track_is_open ? 0 : 0x40) | 1;
    out[7] = 1; // the next address is valid
    Put32(out, 8, start);
    Put32(out, 12, next);
    const bool counts_packets = m_disc.counts_packets && !(m_write_parameters[2] & 0xf);
    Put32(out, 16, std::max(0, m_disc.capacity - next) / (counts_packets ? 2 : 1));
    Put32(out, 24, std::max(0, m_disc.capacity - start));
    return kGood;
}

Sense Recorder::ReadToc(const uint8_t* command, Answer& out)
{
    int format = command[2] & 0xf ? command[2] & 0xf : command[9] >> 6;
    bool in_time = command[1] & 2;
    if (m_disc.hides_tracks && format < 4)
        return kReadError;
    out.assign(4, 0);
    if (format == 4) { // what the disc says of itself before it is written
        if (!m_disc.type->is_cd || !m_disc.type->is_writable)
            return kInvalidField;
        out.resize(28);
        out[4] = 0xd0;
        out[6] = m_disc.type->is_erasable ? 0xc0 : 0x80;
        PutTime(out, 7, -11634);
        PutTime(out, 11, m_disc.capacity);
    } else if (format == 5) {
        std::ifstream text(m_folder + "/disc.cdtext", std::ios::binary);
        out.insert(out.end(), std::istreambuf_iterator<char>(text), {});
        if (out.size() == 4 || m_disc.hides_texts)
            return kInvalidField;
    } else {
        std::vector<Track> tracks = m_disc.tracks;
        if (m_disc.is_unclosed)
            std::erase_if(tracks, [this](const Track& track) { return track.session == m_disc.SessionCount(); });
        if (m_disc.type->is_overwritable)
            tracks = {Track{0, m_disc.capacity, false, 1}};
        if (tracks.empty())
            return kInvalidField;
        if (m_disc.lists_ends && tracks.size() > 2)
            tracks = {tracks.front(), tracks.back()};
        auto add_address = [&](size_t at, int32_t block) { in_time ? PutTime(out, at, block) : Put32(out, at, block); };
        if (format == 0) {
            out[2] = 1;
            out[3] = tracks.size();
            for (size_t i = 0; i <= tracks.size(); i++) {
                bool is_lead_out = i == tracks.size();
                size_t at = out.size();
                const Track& track = tracks[is_lead_out ? i - 1 : i];
                out.resize(at + 8);
                out[at + 1] = 0x10 | ControlOf(track);
                out[at + 2] = is_lead_out ? 0xaa : i + 1;
                add_address(at + 4, is_lead_out ? track.start + track.length : track.start);
            }
        } else if (format == 1) {
            out.resize(12);
            out[2] = 1;
            out[3] = tracks.back().session;
            size_t first = 0;
            while (tracks[first].session != tracks.back().session)
                first++;
            out[5] = 0x14;
            out[6] = first + 1;
            add_address(8, tracks[first].start);
        } else if (format == 2) {
            out[2] = 1;
            out[3] = tracks.back().session;
            auto add = [&](int session, const Track& track, int point, int32_t block, int minute) {
                size_t at = out.size();
                out.resize(at + 11);
                out[at] = session;
                out[at + 1] = 0x10 | ControlOf(track);
                out[at + 3] = point;
                if (minute >= 0) {
                    out[at + 8] = minute;
                } else if (!in_time) { // as in virtual machines
                    Put32(out, at + 7, block);
                } else {
                    Answer time(4);
                    PutTime(time, 0, block);
                    std::copy(time.begin() + 1, time.end(), out.begin() + at + 8);
                }
            };
            for (int session = 1; session <= tracks.back().session; session++) {
                int first = 0, last = 0;
                for (size_t i = 0; i < tracks.size(); i++)
                    if (tracks[i].session == session)
                        first = first ? first : i + 1, last = i + 1;
                if (!last)
                    continue;
                const Track& end = tracks[last - 1];
                add(session, end, 0xa0, 0, first);
                add(session, end, 0xa1, 0, last);
                add(session, end, 0xa2, end.start + end.length, -1);
                for (int i = first; i <= last; i++)
                    add(session, tracks[i - 1], i, tracks[i - 1].start, -1);
            }
        } else {
            return kInvalidField;
        }
    }
    Put16(out, 0, out.size() - 2);
    return kGood;
}

Sense Recorder::ReadDiscStructure(const uint8_t* command, Answer& out)
{
    if (m_disc.type->is_cd)
        return kInvalidField;
    switch (command[7]) {
    case 1: // copyright
        out.assign(8, 0);
        out[4] = m_disc.is_protected;
        break;
    case 0: // physical format
        out.assign(4 + 2048, 0);
        Put32(out, 8, 0x30000);
        Put32(out, 12, 0x30000 + m_disc.capacity - 1);
        break;
    default:
        return kInvalidField;
    }
    Put16(out, 0, out.size() - 2);
    return kGood;
}

Sense Recorder::ReadFormatCapacities(Answer& out)
{
    out.assign(12, 0);
    bool is_formatted = m_disc.is_formatted || !m_disc.type->is_overwritable;
    // A CD-RW would be formatted for packets, with gaps of 7 blocks between 32.
    const int32_t formatted = m_disc.formatted_to >= 0 ? m_disc.formatted_to : m_disc.capacity;
    Put32(out, 4, m_disc.type->is_cd ? m_disc.capacity / 39 * 32 : formatted);
    out[8] = is_formatted ? 2 : 1;
    Put16(out, 10, 2048);
    std::vector<uint8_t> formats;
    if (m_disc.type->is_overwritable)
        formats = m_disc.type->profile == 0x1a   ? std::vector<uint8_t>{0x26}
                  : m_disc.type->profile == 0x13 ? std::vector<uint8_t>{0x00, 0x13, 0x15}
                  : m_disc.type->profile == 0x43 ? std::vector<uint8_t>{0x00, 0x30, 0x31}
                                                 : std::vector<uint8_t>{0x00, 0x01};
    for (uint8_t format : formats) {
        size_t at = out.size();
        out.resize(at + 8);
        const int32_t spare_blocks = format == 0x31 ? 393216 : 0, before = format == 0x13 ? formatted : 0;
        Put32(out, at, m_disc.capacity + spare_blocks - before);
        out[at + 4] = format << 2;
    }
    out[3] = out.size() - 4;
    return kGood;
}

Sense Recorder::GetPerformance(const uint8_t* command, Answer& out)
{
    int speed = m_disc.type->is_cd ? 8468 : m_disc.type->profile >= 0x40 ? 71920 : 22160;
    out.assign(8, 0);
    if (command[10] == 3) { // write speeds
        out.resize(24);
        Put32(out, 12, m_disc.capacity - 1);
        Put32(out, 16, speed);
        Put32(out, 20, speed);
    } else {
        out.resize(24);
        Put32(out, 12, speed);
        Put32(out, 16, m_disc.capacity - 1);
        Put32(out, 20, speed);
    }
    Put32(out, 0, out.size() - 4);
    return kGood;
}

Sense Recorder::ReadBlocks(int32_t block, int32_t count, bool is_audio, uint8_t* data, size_t size, size_t& answered)
{
    size_t block_size = is_audio ? 2352 : 2048;
    if (block < 0 || block + count > LeadOut() || size < count * block_size)
        return kOutOfRange;
    if (m_disc.formatted_to >= 0 && block + count > m_disc.formatted_to)
        return kOutOfRange;
    if (m_disc.taken_at >= block && m_disc.taken_at < block + count) {
        std::ofstream(m_folder + "/tray-open").put('\n');
        return kTrayOpen;
    }
    if (m_disc.stumbles_at >= block && m_disc.stumbles_at < block + count) {
        m_disc.stumbles_at = -1;
        m_disc_changed = true;
        return kNoAnswer;
    }
    if (m_disc.restarts_at >= block && m_disc.restarts_at < block + count) {
        const bool is_again = std::exchange(m_has_restarted, true);
        m_disc.restarts_at = is_again ? -1 : block + count;
        m_disc_changed = true;
        return is_again ? kBecomingReady : kDiscChanged; // some say the one first, some the other
    }
    if (m_disc.scratch >= 0 && m_disc.scratch + m_disc.scratch_length > block && m_disc.scratch < block + count)
        return kReadError;
    if (!m_disc.type->is_overwritable) {
        int32_t in_tracks = 0;
        for (const Track& track : m_disc.tracks) {
            const bool is_first = &track == &m_disc.tracks.front();
            if (is_first && m_disc.hides_start && block < track.start)
                return kOutOfRange;
            const int32_t start = is_first ? 0 : track.start; // a song may be hidden before the first one
            const int32_t end = track.start + track.length;
            in_tracks += std::max(0, std::min(block + count, end) - std::max(block, start));
            if (block >= end || block + count <= start)
                continue;
            if (track.is_audio != is_audio || track.is_video || block + count > end - (track.ends_unreadable ? 2 : 0) ||
                m_disc.HasSeamIn(track, block, count))
                return kWrongMode;
        }
        if (in_tracks < count) // between two sessions
            return m_disc.type->is_cd ? kReadError : kOutOfRange;
    }
    m_disc.Read(block, data, count, is_audio);
    answered = count * block_size;
    return kGood;
}

// The recorder's buffer takes data at once until it is full, and then as fast as it writes. A buffer that ran empty
// while a track was open is noted, so that a test can tell whether the program keeps the recorder fed.
void Recorder::KeepSpeed(int32_t count)
{
    if (!m_disc.speed)
        return;
    using namespace std::chrono;
    auto now = steady_clock::now();
    if (m_written_until < now) {
        if (m_written_until != steady_clock::time_point())
            std::ofstream(m_folder + "/underruns", std::ios::app) << count << "\n";
        // Writing begins when the buffer is half full.
        m_written_until = now + microseconds(int64_t(kBufferBlocks) / 2 * 1000000 / m_disc.speed);
    }
    m_written_until += microseconds(int64_t(count) * 1000000 / m_disc.speed);
    auto full = microseconds(int64_t(kBufferBlocks) * 1000000 / m_disc.speed);
    std::this_thread::sleep_until(m_written_until - full);
}

int32_t Recorder::BlocksInBuffer() const
{
    std::chrono::duration<double> left = m_written_until - std::chrono::steady_clock::now();
    return int32_t(std::clamp(left.count() * m_disc.speed, 0.0, double(kBufferBlocks)));
}

Sense Recorder::Write(int32_t block, int32_t count, const uint8_t* data, size_t size)
{
    if (!m_disc.type->is_writable || (m_disc.is_complete && !m_disc.type->is_overwritable))
        return kCannotWrite;
    if (!count)
        return kGood;
    constexpr int kAtOnce = 2;
    if (m_disc.in_one_go && (m_write_parameters[2] & 0xf) != kAtOnce)
        return kWrongMode;
    bool is_audio = size / count == 2352;
    if (m_disc.fail_at >= 0 && block <= m_disc.fail_at && block + count > m_disc.fail_at)
        return kWriteError;
    if (block == 0 && m_disc.lasts >= 0)
        m_has_failed = m_disc.lasts-- == 0;
    if (block + count > m_disc.capacity + m_disc.room)
        return kOutOfRange;
    if (block >= 0)
        KeepSpeed(count);

    if (m_disc.type->is_overwritable && !IsFormattedTo(block, block + count))
        return kInvalidAddressForWrite;
    if (m_disc.sleeps_at >= std::max(0, block) && m_disc.sleeps_at < block + count) {
        m_disc.sleeps_at = -1;
        g_seconds_asleep += 3600;
        m_disc.Write(block - count, std::vector<uint8_t>(size).data(), count, is_audio);
        return kDiscChanged;
    }
    if (m_disc.type->is_overwritable)
        return m_disc.Write(block, data, count, false) ? kGood : kWriteError;

    if (!m_cue_sheet.empty())
        return WriteByCueSheet(block, count, data, size / count);
    if (block != NextWritable())
        return kInvalidAddressForWrite;
    if (!m_track_is_open) {
        m_open_track = {.start = block,
            .is_audio = is_audio,
            .session = m_disc.SessionCount() + !m_session_is_open,
            .has_emphasis = is_audio && (m_write_parameters[3] & 1)};
        m_track_is_open = true;
    }
    m_open_track.length += count;
    return m_disc.Write(block, data, count, is_audio) ? kGood : kWriteError;
}

// Everything from the lead-in to the lead-out comes in one piece.
Sense Recorder::WriteByCueSheet(int32_t block, int32_t count, const uint8_t* data, size_t block_size)
{
    constexpr int32_t kFirstPause = -150;
    constexpr size_t kTextBlock = 96;
    const bool is_text = block_size == kTextBlock;
    const bool begins = m_written_to == kNothingWritten;
    if (begins ? block != (is_text ? kLeadIn : kFirstPause) : block != m_written_to)
        return kInvalidAddressForWrite;
    m_written_to = block + count;
    if (is_text) {
        m_lead_in.insert(m_lead_in.end(), data, data + count * kTextBlock);
        return m_written_to <= kFirstPause ? kGood : kInvalidAddressForWrite;
    }
    if (block < 0) {
        const int32_t before = std::min(count, -block);
        block += before, count -= before, data += before * block_size;
    }
    return !count || m_disc.Write(block, data, count, block_size == 2352) ? kGood : kWriteError;
}

// Entries of 8 bytes: kind of track, number, index, form of the data, and the time.
Sense Recorder::TakeCueSheet(const uint8_t* data, size_t size)
{
    constexpr int kLeadOutNumber = 0xaa;
    std::vector<Track> tracks;
    int32_t pause_start = -1;
    for (const uint8_t* entry = data; entry + 8 <= data + size; entry += 8) {
        const int number = entry[1], index = entry[2];
        const int32_t block = (entry[5] * 60 + entry[6]) * 75 + entry[7] - 150;
        constexpr uint8_t kWithText = 0x40;
        if (number == 0 && (entry[3] & kWithText) && m_disc.refuses_texts)
            return kInvalidField;
        if (number == 0)
            continue;
        if (index == 1 && !tracks.empty())
            tracks.back().length = block - tracks.back().start;
        if (number == kLeadOutNumber) {
            if (tracks.empty() || block > m_disc.capacity + m_disc.room)
                return kInvalidField;
            m_cue_sheet = tracks;
            m_writing_session_at_once = true;
            m_written_to = kNothingWritten;
            m_lead_in.clear();
            return kGood;
        }
        if (index == 0)
            pause_start = block;
        if (index != 1)
            continue;
        if (number != int(tracks.size()) + 1 || block < 0 || pause_start > block)
            return kInvalidField;
        const int32_t pause = tracks.empty() || pause_start < 0 ? 0 : block - pause_start;
        const bool is_audio = !(entry[0] & 0x40);
        tracks.push_back(
            {.start = block, .is_audio = is_audio, .pause = pause, .has_emphasis = is_audio && (entry[0] & 0x10)});
        pause_start = -1;
    }
    return kInvalidField;
}

Sense Recorder::Flush()
{
    if (std::exchange(m_has_failed, false))
        return kWriteError;
    const bool track_by_track = m_disc.type->is_cd && (m_write_parameters[2] & 0xf) == 1;
    if (!m_cue_sheet.empty()) {
        for (Track& track : m_cue_sheet) {
            track.length = std::min(track.length, m_written_to - track.start);
            if (track.length > 0)
                m_disc.tracks.push_back(track);
        }
        m_cue_sheet.clear();
        m_disc.WriteText(m_lead_in);
    } else if (m_writing_session_at_once) {
        CloseOpenTrack();
    } else if (track_by_track && m_track_is_open) {
        m_open_track.ends_unreadable = !m_open_track.is_audio;
        CloseOpenTrack();
        m_session_is_open = true;
    }
    if (m_is_growing)
        SaveDisc();
    if (m_writing_session_at_once) {
        m_disc.is_complete = !LeavesRoomForSessions();
        m_written_until = {};
        SaveDisc();
        m_writing_session_at_once = false;
    }
    return kGood;
}

int32_t Recorder::NextWritable() const
{
    constexpr int32_t kPause = 150; // the recorder writes it itself
    if (m_track_is_open)
        return m_open_track.start + m_open_track.length;
    if (m_session_is_open)
        return m_disc.tracks.back().start + m_disc.tracks.back().length + kPause;
    return m_disc.NextWritable();
}

// Whether a CD or DVD-R stays open for another session is in the write parameters; for the others, in the command that
// closes the session.
bool Recorder::EndsByParameters() const
{
    const int profile = m_disc.type->profile;
    return m_disc.type->is_cd || profile == 0x11 || profile == 0x14 || profile == 0x15;
}

bool Recorder::LeavesRoomForSessions() const
{
    return (m_write_parameters[3] & 0xc0) == 0xc0;
}

void Recorder::CloseOpenTrack()
{
    if (!m_track_is_open)
        return;
    m_track_is_open = false;
    m_written_until = {};
    m_disc.tracks.push_back(m_open_track);
}

Sense Recorder::CloseTrack(const uint8_t* command)
{
    int what = command[2] & 7;
    m_is_growing = false;
    m_open_track.ends_unreadable = m_disc.type->is_cd && !m_open_track.is_audio;
    CloseOpenTrack();
    if (what == 1 && m_session_is_open)
        return kGood;
    m_session_is_open = false;
    bool asks_for_last = what == 5 || what == 6;
    if (asks_for_last || (what >= 2 && EndsByParameters() && !LeavesRoomForSessions()))
        m_disc.is_complete = true;
    SaveDisc();
    return kGood;
}

Sense Recorder::Blank(const uint8_t* command)
{
    if (!m_disc.type->is_erasable || m_disc.type->is_overwritable)
        return kCannotWrite;
    m_disc.Erase((command[1] & 7) == 0);
    SaveDisc();
    return kGood;
}

// Others are formatted as a whole.
Sense Recorder::Format()
{
    if (m_disc.type->grows && !m_disc.is_formatted)
        m_disc.formatted_to = 0;
    m_disc.is_formatted = true;
    m_is_growing = m_disc.type->grows;
    SaveDisc();
    return kGood;
}

bool Recorder::IsFormattedTo(int32_t block, int32_t end)
{
    if (m_disc.formatted_to < 0 || end <= m_disc.formatted_to)
        return true;
    if (!m_is_growing || block > m_disc.formatted_to)
        return false;
    m_disc.formatted_to = end;
    return true;
}

void Recorder::ChangeDisc()
{
    const std::string next = m_folder + "/next", before = m_folder + "/before";
    if (access((next + "/disc.txt").c_str(), F_OK) != 0)
        return;
    mkdir(before.c_str(), 0700);
    for (const char* name : {"/disc.img", "/disc.audio", "/disc.cdtext", "/disc.txt"}) {
        rename((m_folder + name).c_str(), (before + name).c_str());
        rename((next + name).c_str(), (m_folder + name).c_str());
    }
}

Sense Recorder::StartStop(const uint8_t* command)
{
    std::string mark = m_folder + "/tray-open";
    if (!(command[4] & 2))
        return kGood;
    const bool closes = command[4] & 1;
    if (!closes && m_is_locked)
        return kDoorLocked;
    const bool needs_a_hand = access((m_folder + "/laptop").c_str(), F_OK) == 0;
    if (closes && !needs_a_hand)
        unlink(mark.c_str());
    else if (!closes)
        std::ofstream(mark) << "";
    if (!closes)
        ChangeDisc();
    m_disc_changed = m_is_locked = m_has_disc;
    return kGood;
}
