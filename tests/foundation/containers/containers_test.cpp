/*
 * Checks the containers at their edges: sizes that overflow, writes beyond the end or from a
 * stream's own bytes, equal keys, and the last owner letting go. Each test builds its own objects,
 * so the tests share no state and can run in any order.
 */
#include "foundation/containers/allocation.h"
#include "foundation/containers/keyed_text_list.h"
#include "foundation/containers/map.h"
#include "foundation/containers/memory_stream.h"
#include "foundation/containers/ptr.h"

#include <gmock/gmock.h>
#include <string>

using testing::ElementsAre;

TEST(Allocation, RefusesWhatWouldTakeHalfOfTheMemory)
{
    EXPECT_TRUE(LTryNewByteArray(1'000'000));
    EXPECT_TRUE(LTryNewByteArray(2'000'000));
    EXPECT_FALSE(LTryNewByteArray(LGetAvailableMemory()));
    // A quarter of the memory in floats of 4 bytes is all of it, and so is an eighth in pointers
    // of 8 bytes.
    EXPECT_FALSE(LTryNewFloatArray(LGetAvailableMemory() / 4));
    EXPECT_FALSE(LTryNewFloatArray(~size_t(0) / 2)); // its size in bytes overflows
    EXPECT_FALSE(LTryNewPointerArray(LGetAvailableMemory() / 8));
    EXPECT_LE(LGetAvailableMemory(), LGetPhysicalMemorySize());
}

TEST(MemoryStream, FillsGapsWithZeros)
{
    LMemoryStream stream;
    ASSERT_TRUE(stream.Write("abcdef", 6));
    // Cuts off "cdef", which must not show up again in the gap that the next write leaves.
    ASSERT_TRUE(stream.SetSize(2));
    stream.Seek(5);
    ASSERT_TRUE(stream.Write("x", 1));
    EXPECT_THAT(stream.Bytes(), ElementsAre('a', 'b', 0, 0, 0, 'x'));
    ASSERT_TRUE(stream.SetSize(8));
    EXPECT_THAT(stream.Bytes(), ElementsAre('a', 'b', 0, 0, 0, 'x', 0, 0));

    stream.Seek(1);
    ASSERT_TRUE(stream.Write("yz", 2));
    EXPECT_EQ(stream.Position(), 3u);
    EXPECT_EQ(stream.Size(), 8u);
}

TEST(MemoryStream, WritesAPartOfItself)
{
    LMemoryStream stream;
    ASSERT_TRUE(stream.Write("abcd", 4));
    // The source lies in the buffer that the write may have to move as it grows. 4 + 10 * 4 = 44
    // bytes, so the last 8 begin at 36.
    for (int i = 0; i < 10; i++)
        ASSERT_TRUE(stream.Write(stream.Bytes().data(), 4));
    EXPECT_EQ(std::string(stream.Bytes().begin(), stream.Bytes().end()).substr(36), "abcdabcd");
}

TEST(MemoryStream, StaysFailed)
{
    LMemoryStream stream;
    ASSERT_TRUE(stream.Write("abc", 3));
    // From here three more bytes would pass the largest 64-bit position.
    stream.Seek(~0ull - 1);
    EXPECT_FALSE(stream.Write("abc", 3));
    // This position would be good, but the earlier failure still counts.
    stream.Seek(3);
    EXPECT_FALSE(stream.Write("d", 1));
    EXPECT_THAT(stream.Bytes(), ElementsAre('a', 'b', 'c'));
}

TEST(Map, KeepsKeysInOrder)
{
    LMap<std::string, int> map;
    map.Insert("b", 1);
    map.Insert("a", 2);
    map.Insert("B", 3);
    map.Insert("a", 4);
    map.Set("b", 5);
    map.Set("c", 6);

    std::string order;
    for (const auto& [key, value] : map)
        order += key + std::to_string(value);
    // Insert keeps equal keys in the order they came, a2 before a4, while Set replaced b1.
    // Capitals sort before small letters.
    EXPECT_EQ(order, "B3a2a4b5c6");
    EXPECT_EQ(map.GetValue("c", 0), 6);
    EXPECT_EQ(map.GetValue("d", -1), -1);
}

TEST(KeyedTextList, HoldsOneTextForEachNumber)
{
    LKeyedTextList list;
    list.Set(1, "a");
    list.Set(~0ull, "b");
    list.Set(1, "c");
    using Entry = LKeyedTextList::value_type;
    // The largest number comes first.
    EXPECT_THAT(list, ElementsAre(Entry(~0ull, "b"), Entry(1, "c")));
}

namespace {

struct Shared : LReferenceCounted {
    explicit Shared(int& alive) : m_alive(alive) { m_alive++; }
    ~Shared() override { m_alive--; }
    int& m_alive;
};

} // namespace

TEST(Ptr, DeletesWithItsLastOwner)
{
    int alive = 0;
    {
        LPtr<Shared> first = new Shared(alive);
        LPtr<LReferenceCounted> second = first;
        first = nullptr;
        EXPECT_EQ(alive, 1);
        // Assigns from a temporary that shares the object, which must not delete it on the way.
        second = LPtr<LReferenceCounted>(second);
        EXPECT_EQ(alive, 1);
    }
    EXPECT_EQ(alive, 0);
}
