#pragma once

// What the files of this folder that write discs share of libburn. No other file includes it.

#include "platform/optical/disc_state.h"
#include "platform/optical/disc_writer.h"

#include <algorithm>
#include <cstdlib>
#include <libburn/libburn.h>
#include <memory>

namespace platform {

inline bool startLibrary()
{
    static const bool started = burn::burn_initialize() == 1;
    burn::burn_msgs_set_severities(const_cast<char*>("DEBUG"), const_cast<char*>("NEVER"), const_cast<char*>(""));
    return started;
}

// What went wrong, by libburn's messages since the last call: the first failure with the drive's own reason, else the
// last one.
void takeReason(WriteResult& result);

template<class T, void (*free)(T*)>
struct Free {
    void operator()(T* object) const { free(object); }
};
template<class T, void (*free)(T*)>
using Owned = std::unique_ptr<T, Free<T, free>>;

using OwnedDisc = Owned<burn::burn_disc, burn::burn_disc_free>;
using OwnedSession = Owned<burn::burn_session, burn::burn_session_free>;
using OwnedTrack = Owned<burn::burn_track, burn::burn_track_free>;
using OwnedSource = Owned<burn::burn_source, burn::burn_source_free>;
using OwnedOptions = Owned<burn::burn_write_opts, burn::burn_write_opts_free>;

// Hands our function to libburn as a source of data.
struct Source {
    DiscWriter::ReadNext read;
    off_t size;
    off_t position = 0;
    std::atomic<bool>* failed;

    static Source& of(burn::burn_source* source) { return *static_cast<Source*>(source->data); }

    static int readNext(burn::burn_source* source, unsigned char* buffer, int size)
    {
        Source& self = of(source);
        size = int(std::min<off_t>(size, self.size - self.position));
        if (size <= 0)
            return 0;
        if (!self.read({buffer, size_t(size)})) {
            *self.failed = true;
            return -1;
        }
        self.position += size;
        return size;
    }

    static burn::burn_source* make(DiscWriter::ReadNext read, off_t size, std::atomic<bool>* failed)
    {
        auto* source = static_cast<burn::burn_source*>(calloc(1, sizeof(burn::burn_source)));
        source->refcount = 1;
        source->read = readNext;
        source->get_size = [](burn::burn_source* s) { return of(s).size; };
        source->set_size = [](burn::burn_source*, off_t) { return 1; };
        source->free_data = [](burn::burn_source* s) { delete &of(s); };
        source->data = new Source{std::move(read), size, 0, failed};
        return source;
    }
};

// The drive in libburn's hands.
struct DiscWriter::Drive {
    explicit Drive(const std::string& device)
    {
        std::string address = device;
        if (burn::burn_drive_scan_and_grab(&infos, address.data(), 0) != 1)
            infos = nullptr;
    }
    ~Drive()
    {
        if (!infos)
            return;
        burn::burn_drive_release(handle(), 0);
        burn::burn_drive_info_free(infos);
    }
    Drive(const Drive&) = delete;
    Drive& operator=(const Drive&) = delete;

    burn::burn_drive* handle() const { return infos[0].drive; }
    DiscProfile profile() const
    {
        int number = 0;
        char name[80];
        burn::burn_disc_get_profile(handle(), &number, name);
        return DiscProfile(number);
    }

    // Some drives refuse to be told, and write all the same. When they fail later, that isn't the reason.
    void setSpeed(int speed) const
    {
        burn::burn_drive_set_speed(handle(), 0, speed);
        WriteResult ignored;
        takeReason(ignored);
    }

    burn::burn_drive_info* infos = nullptr;
};

} // namespace platform
