/*
 * Manages the memory behind pictures. A LImageBuffer pairs a format with a store: one with a
 * capacity can be reused for the next picture, while one with capacity 0 is somebody else's memory
 * and is replaced or copied. Large blocks of released stores wait in a shared pool for a picture
 * of the same size. Access for writing passes through MakeWritable, which copies lent memory and
 * makes memory for a buffer that has only a format.
 */
#include "image/buffers/image_buffer.h"

#include "foundation/containers/allocation.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <mutex>

namespace {

constexpr size_t kAlignment = 64;
constexpr size_t kLargestPicture = UINT32_MAX;
constexpr uint32_t kMagenta = 0xFFFF00FF;

using Block = std::unique_ptr<uint8_t[]>;

// The pictures of a film follow one another in the same memory: to get it from the system for each of them takes as
// long as to paint it.
class SpareMemory {
public:
    Block Take(size_t size)
    {
        // Small blocks bypass the pool and its count of blocks in use. Return applies the same
        // limit, so it must be told the size that was taken.
        if (size < kLeast)
            return LTryNewByteArray(size);
        {
            std::lock_guard guard(m_lock);
            // Counted before the memory is there: when LTryNewByteArray fails, the store still
            // hands its null block to Return, which takes the count back.
            m_in_use++;
            const auto spare = std::ranges::find(m_spares, size, &Spare::size);
            if (spare != m_spares.end()) {
                Block block = std::move(spare->block);
                m_size -= size;
                m_spares.erase(spare);
                return block;
            }
        }
        return LTryNewByteArray(size);
    }

    void Return(Block block, size_t size)
    {
        if (size < kLeast)
            return;
        // Declared before the guard and so destroyed after it, when the lock is already released.
        std::deque<Spare> freed; // without the lock
        std::lock_guard guard(m_lock);
        if (block) {
            m_spares.push_back({size, std::move(block)});
            m_size += size;
        }
        const size_t most = --m_in_use > 0 ? kMost : 0;
        // The oldest spares go first. A BGRA32 picture of 1920 x 1080 takes 8294464 bytes here, so
        // four spares fit into 33554432, and a fifth drives out the first.
        while (m_size > most) {
            m_size -= m_spares.front().size;
            freed.push_back(std::move(m_spares.front()));
            m_spares.pop_front();
        }
    }

private:
    static constexpr size_t kLeast = 256 << 10;
    static constexpr size_t kMost = 32 << 20;

    struct Spare {
        size_t size;
        Block block;
    };
    std::mutex m_lock;
    std::deque<Spare> m_spares; // the one that came last is at the end
    size_t m_size = 0;          // of all of them
    size_t m_in_use = 0;        // blocks; with the last one, the spares go, too
};

SpareMemory& GetSpareMemory()
{
    static SpareMemory& memory = *new SpareMemory; // other static objects may have pictures
    return memory;
}

class LImageBufferMemoryStore : public LImageBufferStore {
public:
    explicit LImageBufferMemoryStore(size_t size) : m_block(GetSpareMemory().Take(size + kAlignment)), m_size(size)
    {
        // The 64 extra bytes leave room to move up to the next multiple of 64: an address 16
        // beyond one moves by 48, an aligned one by 0.
        if (m_block)
            planes[0] = m_block.get() + (kAlignment - uintptr_t(m_block.get()) % kAlignment) % kAlignment;
    }
    ~LImageBufferMemoryStore() override { GetSpareMemory().Return(std::move(m_block), m_size + kAlignment); }
    size_t GetCapacity() const override { return m_size; }

private:
    Block m_block;
    size_t m_size;
};

std::unique_ptr<LImageBufferStore> MakeStore(const LImageFormat& format)
{
    if (!format.IsValid() || format.GetByteSize() > kLargestPicture)
        return nullptr;
    auto store = std::make_unique<LImageBufferMemoryStore>(format.GetByteSize());
    return store->planes[0] ? std::move(store) : nullptr;
}

bool Fits(const LImageFormat& format, const LImageBufferStore* store)
{
    const size_t capacity = store ? store->GetCapacity() : 0;
    // With a capacity of 8294400, a picture of 3686400 bytes gets new memory, as it is below the
    // half, 4147200. Lent memory has capacity 0, so no valid picture fits.
    return format.IsValid() && format.GetByteSize() <= capacity && format.GetByteSize() >= capacity / 2;
}

} // namespace

bool LImageBuffer::Create(const LImageFormat& format)
{
    if (!Fits(format, m_store.get()))
        m_store = MakeStore(format);
    m_format = format;
    if (!m_store)
        Clear();
    return IsValid();
}

void LImageBuffer::SetFormat(const LImageFormat& format)
{
    const bool same_shape =
        format.pixelFormat == m_format.pixelFormat && format.IsSameSize(m_format) && format.strides == m_format.strides;
    // The same shape keeps even lent memory, which Fits would refuse, so the colours or the
    // resolution can change over a decoder's frame.
    if (!(same_shape && format.IsValid()) && !Fits(format, m_store.get()))
        m_store = nullptr;
    m_format = format;
}

void LImageBuffer::AttachStore(const LImageFormat& format, std::unique_ptr<LImageBufferStore> store)
{
    // Nothing is checked here: the planes of the store have to match the strides and size in the
    // format.
    m_format = format;
    m_store = std::move(store);
}

void LImageBuffer::Clear()
{
    m_format.Reset();
    m_store = nullptr;
}

bool LImageBuffer::MakeWritable()
{
    if (m_store && !m_store->IsWritable()) {
        LImageBuffer copy;
        // The copy takes the whole format, strides included, so m_format describes the new store
        // as well. Row pointers taken before this point into the old store.
        copy.CopyFrom(*this);
        m_store = std::move(copy.m_store);
        return IsValid();
    }
    if (m_store || !m_format.IsValid())
        return IsValid();
    m_store = MakeStore(m_format);
    // m_store is already set, so the GetRow calls inside FillColor find memory and don't come back
    // here to make it again. Formats that can't take magenta get zeros.
    if (m_store && FillColor(kMagenta) != LTaskResult::Done)
        FillBlack();
    return m_store != nullptr;
}

uint8_t* LImageBuffer::FindPlane(int plane) const
{
    if (plane >= m_format.GetPlaneCount())
        return nullptr;
    return m_store->planes[plane] ? m_store->planes[plane] : m_store->planes[0] + m_format.GetPlaneOffset(plane);
}

void LImageBuffer::MoveFrom(LImageBuffer& other)
{
    if (&other == this)
        return;
    if (other.IsValid()) {
        if (other.m_store->IsMovable()) {
            m_format = other.m_format;
            m_store = std::move(other.m_store);
        } else {
            CopyFrom(other);
        }
    }
    other.Clear();
}

bool LImageBuffer::CopyFrom(const LImageBuffer& other)
{
    if (!other.IsValid())
        return false;
    // The strides may differ, since rows are copied one by one. Memory without a capacity is not
    // written into but replaced.
    const bool can_hold = IsValid() && m_store->GetCapacity() > 0 && GetPixelFormat() == other.GetPixelFormat() &&
                          m_format.IsSameSize(other.m_format);
    return (can_hold || Create(other.m_format)) && CopyPixels(other);
}

bool LImageBuffer::CopyPixels(const LImageBuffer& other)
{
    if (m_store == other.m_store)
        return true;
    if (!IsValid() || !other.IsValid() || GetPixelFormat() != other.GetPixelFormat() ||
        !m_format.IsSameSize(other.m_format))
        return false;
    for (int plane = 0; plane < m_format.GetPlaneCount(); ++plane) {
        // An odd YUYV row can be 2 bytes longer in one buffer than in the other, depending on the
        // stride; only what both have is copied.
        const size_t size = std::min(m_format.GetRowSize(plane), other.m_format.GetRowSize(plane));
        for (int32_t y = 0; y < m_format.GetPlaneHeight(plane); ++y)
            std::memcpy(GetRow(y, plane), other.GetRow(y, plane), size);
    }
    return true;
}

void LImageBuffer::Swap(LImageBuffer& other)
{
    for (LImageBuffer* buffer : {this, &other}) {
        // Lent memory must not change hands, so its buffer first gets a copy to give away.
        if (buffer->m_store && !buffer->m_store->IsMovable()) {
            LImageBuffer copy;
            copy.CopyFrom(*buffer);
            buffer->m_store = std::move(copy.m_store);
        }
    }
    std::swap(m_format, other.m_format);
    std::swap(m_store, other.m_store);
}
