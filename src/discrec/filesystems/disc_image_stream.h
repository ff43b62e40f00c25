#pragma once

#include "discrec/filesystems/image_output.h"
#include "foundation/threads/thread.h"

#include <array>
#include <functional>
#include <memory>
#include <span>

// Makes the bytes of an image on a thread of its own, some way ahead of whoever takes them: a drive that must not run
// dry, a file, a checksum.
class DiscImageStream : public LThread, private ImageOutput {
public:
    // write gives the whole image to its output. In an LLeavableThread nobody waits for a file that doesn't
    // answer; write owns all that it uses then.
    explicit DiscImageStream(std::function<void(ImageOutput&)> write);
    ~DiscImageStream() override { StopAndWait(); }

    // The next part of the image, valid until the next call; empty behind the last one.
    // Cancelled when the progress was while we waited; Failed when the system is out of threads.
    LTaskResult Next(LTaskProgress& progress, std::span<const char>& part);

    // Ends the stream, also when nobody wants the rest of it. False when it hangs.
    bool Finish(LTaskProgress& progress);

private:
    static constexpr size_t kPartSize = 256 * 1024;
    static constexpr size_t kPartCount = 8; // few enough to stay in the processor's cache; drives have a larger buffer

    void Run() override;
    std::span<char> Room() override;
    void Advance(size_t byte_count) override;
    void HandOver();

    const std::function<void(ImageOutput&)> m_write;
    bool m_is_started;

    // The parts of the buffer are used in turn: one is with the taker, then come those that are ready, then the one
    // that is being filled.
    std::unique_ptr<char[]> m_buffer;
    std::array<size_t, kPartCount> m_sizes = {}; // bytes in each part
    size_t m_filled = 0;                         // bytes in the one being filled

    LLockObject m_lock;
    size_t m_first_ready = 0;
    size_t m_ready_count = 0;
    bool m_is_with_taker = false;
    bool m_is_complete = false;
    LSignalObject m_can_take; // a part is ready, or all is done
    LSignalObject m_can_fill; // a part is free
};
