#include "platform/optical/disc_writer.h"

#include "platform/optical/disc_reader.h"
#include "platform/optical/disc_state.h"
#include "platform/optical/libburn.h"
#include "platform/optical/tray.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <tuple>
#include <vector>

namespace platform {

using namespace burn;

static constexpr auto kPollInterval = std::chrono::milliseconds(100);
static constexpr auto kThreadOfLostDrive = std::chrono::seconds(3); // it sleeps for half of that
static constexpr int kReadAheadBlocks =
    32 * 1024 * 1024 / kDataBlock; // keeps the drive fed while a folder of small files is read

// File systems begin within the first blocks. Drives want whole clusters.
static constexpr int64_t kCluster = 32, kBeginning = 9 * kCluster;

// libburn has one state for the whole process.
static std::mutex g_library_lock;
static std::atomic<bool> g_all_cancelled = false;

void takeReason(WriteResult& result)
{
    int code, system_error, severity, fatal = 0, sorry = 0;
    char text[BURN_MSGS_MESSAGE_LEN], name[80];
    burn_text_to_sev(const_cast<char*>("FATAL"), &fatal, 0);
    burn_text_to_sev(const_cast<char*>("SORRY"), &sorry, 0);
    while (burn_msgs_obtain(const_cast<char*>("ALL"), &code, text, &system_error, name) > 0) {
        burn_text_to_sev(name, &severity, 0);
        unsigned key, asc, ascq;
        const char* numbers = std::strchr(text, '[');
        if (severity >= sorry && !result.sense.key && numbers &&
            sscanf(numbers, "[%x %x %x]", &key, &asc, &ascq) == 3) {
            result.sense = {uint8_t(key), uint8_t(asc), uint8_t(ascq)};
            result.reason = text;
        } else if (severity >= sorry && !result.sense.key) {
            result.reason = text;
        }
    }
}

bool canOverburn()
{
    int major, minor, micro;
    burn_version(&major, &minor, &micro);
    return std::tuple(major, minor, micro) >= std::tuple(1, 5, 6);
}

DiscWriter::~DiscWriter()
{
    cancel();
    if (m_thread.joinable())
        m_thread.join();
}

void finishDiscs(const std::function<bool()>& isGivenUp)
{
    while (!g_library_lock.try_lock()) {
        if (isGivenUp())
            g_all_cancelled = true;
        std::this_thread::sleep_for(kPollInterval);
    }
}

bool DiscWriter::isCancelled() const
{
    return m_cancelled || g_all_cancelled;
}

WriteState DiscWriter::state() const
{
    std::lock_guard guard(m_lock);
    return m_state;
}

void DiscWriter::setPhase(WriteState::Phase phase)
{
    std::lock_guard guard(m_lock);
    m_state.phase = phase;
}

WriteResult DiscWriter::result()
{
    if (m_thread.joinable())
        m_thread.join();
    return m_result;
}

void DiscWriter::start(std::function<bool(Drive&)> work)
{
    m_thread = std::thread([this, work = std::move(work)] {
        std::lock_guard guard(g_library_lock);
        if (!unmountDisc(m_device)) {
            m_result.how = WriteResult::discInUse;
        } else if (startLibrary()) {
            takeReason(m_result); // of earlier work
            m_result = {};
            auto drive = std::make_unique<Drive>(m_device);
            // libburn waits some seconds for others. The desktop may just have mounted the disc, or taken longer.
            if (!drive->infos && unmountDisc(m_device) && ScsiDevice().openAlone(m_device)) {
                takeReason(m_result);
                m_result = {};
                drive = std::make_unique<Drive>(m_device);
            }
            const bool isOther = drive->infos && m_isOther && m_isOther();
            // Drives take seconds until they are ready. Whoever has seen meanwhile that it is the wrong disc keeps it.
            const bool done = drive->infos && !isOther && !isCancelled() && work(*drive);
            if (done)
                m_result.how = WriteResult::succeeded;
            else if (isCancelled() && !m_source_failed)
                m_result.how = WriteResult::cancelled;
            if (m_result.how == WriteResult::failed) {
                takeReason(m_result);
                ScsiDevice other;
                if (!drive->infos && !other.openAlone(m_device) && errno == EBUSY)
                    m_result.how = WriteResult::driveInUse;
                else if (isOther || (!other.isOpen() && !other.open(m_device) && errno != EACCES))
                    m_result.how = WriteResult::driveGone;
            }
        }
        setPhase(WriteState::done);
    });
}

void DiscWriter::write(int64_t blockCount, ReadNext read, const WriteSettings& settings)
{
    start([this, blockCount, read = std::move(read), settings](
              Drive& drive) { return formatWhereNeeded(drive) && writeDisc(drive, blockCount, read, settings); });
}

void DiscWriter::erase(bool everything)
{
    start([this, everything](Drive& drive) {
        setPhase(WriteState::writing);
        return eraseDisc(drive, everything);
    });
}

bool DiscWriter::waitUntilIdle(Drive& drive, int64_t blockCount, const std::vector<int64_t>& trackStarts)
{
    using Clock = std::chrono::steady_clock;
    auto measured_at = Clock::now();
    int64_t done = 0, measured_blocks = 0;
    bool is_stopped = false;

    burn_progress progress = {};
    while (burn_drive_get_status(drive.handle(), &progress) != BURN_DRIVE_IDLE) {
        if (isCancelled() && blockCount) {
            burn_drive_cancel(drive.handle()); // each time: libburn forgets it when it begins only then
            is_stopped = true;
        }
        {
            std::lock_guard guard(m_lock);
            const int track = std::clamp<int>(progress.track, 0, trackStarts.size() - 1);
            done = std::max(done, progress.sector + trackStarts[track]); // at its end libburn counts nothing any more
            int64_t all = blockCount ? blockCount : progress.sectors;
            m_state.fraction = all > 0 ? std::min(1.0, double(done) / all) : 0;
            if (int64_t capacity = progress.buffer_capacity) {
                int64_t filled = capacity - int64_t(progress.buffer_available);
                m_state.bufferPercent = int(std::clamp<int64_t>(100 * filled / capacity, 0, 100));
            }
            m_state.blocksLeft = std::max<int64_t>(0, blockCount - done);
            if (blockCount && done > 0)
                m_state.phase = done < blockCount ? WriteState::writing : WriteState::finishing;
            if (done == 0)
                measured_at = Clock::now(); // preparing the drive is no writing
            auto passed = std::chrono::duration<double>(Clock::now() - measured_at).count();
            if (passed >= 1) {
                m_state.speed = int((done - measured_blocks) * kDataBlock / passed / 1000);
                measured_at = Clock::now();
                measured_blocks = done;
            }
        }
        std::this_thread::sleep_for(kPollInterval);
    }
    // A drive that is lost counts as idle at once. libburn's thread still works with it, and tells nobody when it ends.
    if (burn_disc_get_status(drive.handle()) == BURN_DISC_UNGRABBED)
        std::this_thread::sleep_for(kThreadOfLostDrive);
    return !is_stopped && burn_drive_wrote_well(drive.handle());
}

// A BD-RE or DVD-RAM comes unformatted from the shop.
bool DiscWriter::formatWhereNeeded(Drive& drive)
{
    DiscProfile profile = drive.profile();
    if (profile != DiscProfile::bdRe && profile != DiscProfile::dvdRam)
        return true;
    int status = 0, format_count = 0;
    off_t size;
    unsigned value;
    burn_disc_get_formats(drive.handle(), &status, &size, &value, &format_count);
    if (status != BURN_FORMAT_IS_UNFORMATTED)
        return true;

    constexpr int kDefaultSize = 3 << 1, kWithoutCertification = 1 << 6;
    burn_disc_format(drive.handle(), 0, kDefaultSize | kWithoutCertification);
    return waitUntilIdle(drive, 0) && burn_drive_re_assess(drive.handle(), 0) == 1;
}

namespace {

// A drive may tell only when it empties its buffer that a block can't be written; libburn doesn't count that.
bool isWritten(burn_drive* drive, off_t start, char* bytes, off_t size)
{
    return burn_random_access_write(drive, start, bytes, size, 1) == 1 && burn_drive_wrote_well(drive);
}

// What a disc begins with whose blocks can be written at any time. Until all others are there it has zeros in its
// place: where the writing breaks off, the disc is blank, and shows no files that it doesn't hold.
class Beginning {
public:
    explicit Beginning(int64_t blockCount)
        : m_bytes(std::min(kBeginning, blockCount / kCluster * kCluster) * kDataBlock)
    {
    }

    DiscWriter::ReadNext keptBack(DiscWriter::ReadNext read)
    {
        return [this, read = std::move(read)](std::span<uint8_t> out) {
            if (!read(out))
                return false;
            const size_t count = std::min(out.size(), m_bytes.size() - m_known);
            std::copy_n(out.begin(), count, m_bytes.begin() + m_known);
            std::fill_n(out.begin(), count, 0);
            m_known += count;
            return true;
        };
    }

    // What tells that there are files comes last.
    bool write(burn_drive* drive)
    {
        const off_t first = std::min<off_t>(kCluster * kDataBlock, m_bytes.size()), rest = m_bytes.size() - first;
        return first == 0 || (isWritten(drive, first, m_bytes.data() + first, rest) &&
                                 isWritten(drive, 0, m_bytes.data(), first));
    }

private:
    std::vector<char> m_bytes;
    size_t m_known = 0;
};

} // namespace

bool DiscWriter::writeDisc(Drive& drive, int64_t blockCount, ReadNext read, const WriteSettings& settings)
{
    // First, so that it goes last: libburn reads ahead until its track has gone, also of a disc that was cancelled.
    Beginning beginning(isOverwritable(drive.profile()) ? blockCount : 0);
    OwnedDisc disc(burn_disc_create());
    OwnedSession session(burn_session_create());
    OwnedTrack track(burn_track_create());
    OwnedSource source(
        Source::make(beginning.keptBack(std::move(read)), off_t(blockCount) * kDataBlock, &m_source_failed));
    OwnedSource read_ahead(burn_fifo_source_new(source.get(), kDataBlock, kReadAheadBlocks, 0));
    OwnedOptions options(burn_write_opts_new(drive.handle()));
    if (!disc || !session || !track || !read_ahead || !options)
        return false;

    burn_disc_add_session(disc.get(), session.get(), BURN_POS_END);
    burn_track_define_data(track.get(), 0, 0, 1, BURN_MODE1);
    burn_track_set_source(track.get(), read_ahead.get());
    burn_session_add_track(session.get(), track.get(), BURN_POS_END);

    drive.setSpeed(settings.speed);
    burn_write_opts_set_underrun_proof(options.get(), settings.underrunProtection);
    // Discs that take any block at any time are never closed, so libburn can't leave them open.
    const bool stays_open = !settings.finalise && !isOverwritable(drive.profile());
    burn_write_opts_set_multi(options.get(), stays_open);
    char reasons[BURN_REASONS_LEN];
    const auto can_be_written = [&] {
        return burn_write_opts_auto_write_type(options.get(), disc.get(), reasons, 0) != BURN_WRITE_NONE;
    };
    if (stays_open && !can_be_written()) {
        burn_write_opts_set_multi(options.get(), 0);
        m_result.hadToBeClosed = true;
    }
    if (!can_be_written()) {
        m_result.reason = reasons;
        return false;
    }
    burn_write_opts_set_force(options.get(), settings.overburn); // after the choice of the way to write
    // Without memory or a thread for reading ahead, libburn writes zeros only, and calls the disc written.
    if (burn_fifo_fill(read_ahead.get(), kDataBlock, 0) != 1) {
        if (m_source_failed) {
            takeReason(m_result); // libburn only wonders that nothing comes
            m_result.reason = "The data could not be read.";
        }
        return false;
    }
    if (isCancelled()) // the disc is untouched still
        return false;
    burn_disc_write(options.get(), disc.get());
    if (waitUntilIdle(drive, blockCount) && !m_source_failed)
        return beginning.write(drive.handle());
    m_result.hadToBeClosed = stays_open && burn_drive_was_feat21_failure(drive.handle());
    return false;
}

bool DiscWriter::eraseDisc(Drive& drive, bool everything)
{
    DiscProfile profile = drive.profile();
    if (profile == DiscProfile::cdRw || profile == DiscProfile::dvdRw) {
        burn_disc_pretend_full(drive.handle()); // a disc whose writing was broken off has no table of contents
        burn_disc_erase(drive.handle(), !everything);
        return waitUntilIdle(drive, 0);
    }
    if (!isOverwritable(profile)) {
        m_result.reason = "The disc is not rewritable.";
        return false;
    }
    if (!formatWhereNeeded(drive))
        return false;
    if (!everything)
        return clearEnds(drive);
    auto zeros = [](std::span<uint8_t> out) {
        std::fill(out.begin(), out.end(), 0);
        return true;
    };
    return writeDisc(drive, burn_disc_available_space(drive.handle(), nullptr) / kDataBlock, zeros, {});
}

// File systems keep a second copy of their anchor within the last 257 blocks. A disc that is formatted while it is
// written may end before them, or within the first ones: the drive refuses to write behind that, and nothing is there.
bool DiscWriter::clearEnds(Drive& drive)
{
    int64_t end = burn_disc_available_space(drive.handle(), nullptr) / kDataBlock;
    std::vector<char> zeros(kBeginning * kDataBlock);
    for (int64_t start : {int64_t(0), (end - kBeginning) / kCluster * kCluster}) {
        int64_t count = start ? end - start : kBeginning;
        zeros.resize(count * kDataBlock);
        const int answer = burn_random_access_write(drive.handle(), start * kDataBlock, zeros.data(), zeros.size(), 1);
        const int64_t written = answer == 1 ? count : -answer / kDataBlock;
        const bool failsLate = answer == 1 && !burn_drive_wrote_well(drive.handle());
        if (start == 0 && (written < kCluster || failsLate)) // these tell that there are files
            return false;
    }
    return true;
}

} // namespace platform
