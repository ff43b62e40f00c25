/*
 * Gives out arrays for sizes that may be absurd, answering null instead of throwing. The three
 * typed functions share TryNewArray, which asks LHasMemoryFor first; that estimate rests on the
 * platform's numbers for the process and the machine.
 */
#include "foundation/containers/allocation.h"

#include "platform/base/memory.h"

#include <algorithm>
#include <new>

namespace {

template<class Element>
std::unique_ptr<Element[]> TryNewArray(size_t count)
{
    // The division guards the product, which could wrap: 2^61 pointers of 8 bytes would come out
    // as 0 bytes and pass.
    if (count > ~size_t(0) / sizeof(Element) || !LHasMemoryFor(count * sizeof(Element)))
        return nullptr;
    return std::unique_ptr<Element[]>(new (std::nothrow) Element[count]);
}

} // namespace

bool LHasMemoryFor(uint64_t byte_count)
{
    constexpr uint64_t kAlwaysTried = 1'000'000;
    return byte_count <= kAlwaysTried || byte_count <= LGetAvailableMemory() / 2;
}

std::unique_ptr<uint8_t[]> LTryNewByteArray(size_t count)
{
    return TryNewArray<uint8_t>(count);
}

std::unique_ptr<float[]> LTryNewFloatArray(size_t count)
{
    return TryNewArray<float>(count);
}

LPointerArray LTryNewPointerArray(size_t count)
{
    return TryNewArray<void*>(count);
}

uint64_t LGetAvailableMemory()
{
    const uint64_t limit = platform::dataLimit();
    // Capped, so that a process above the limit has 0 left instead of a huge wrapped number.
    const uint64_t used = std::min(platform::processSize(), limit);
    return std::min(LGetFreePhysicalMemory(), limit - used);
}

uint64_t LGetFreePhysicalMemory()
{
    return platform::availableMemory();
}

uint64_t LGetFreePagesMemory()
{
    return platform::freeMemory();
}

uint64_t LGetPhysicalMemorySize()
{
    return platform::installedMemory();
}
