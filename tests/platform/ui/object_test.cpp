/*
 * Checks how objects carry values and other objects under keys, and how long a release pool keeps
 * what is handed to it. Weak pointers show the moment at which something is really freed. The last
 * test reads and writes one object from two threads at once.
 */
#include "platform/ui/object.h"

#include "platform/base/loop.h"
#include "platform/ui/application.h"
#include "support/desktop.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

using namespace platform;

// kNumber goes with value and setValue, kThing with object and setObject.
const Key kNumber;
const Key kThing;

TEST(Object, CarriesValues)
{
    const auto object = std::make_shared<Object>();
    EXPECT_EQ(object->value(kNumber), 0u);
    EXPECT_FALSE(object->object<int>(kThing));
    object->setValue(kNumber, 7);
    object->setObject(kThing, std::make_shared<int>(5));
    EXPECT_EQ(object->value(kNumber), 7u);
    EXPECT_EQ(*object->object<int>(kThing), 5);
    // The shared pointer returned here is gone at the end of the statement, so the object alone
    // keeps the number alive until null replaces it.
    const std::weak_ptr<int> held = object->object<int>(kThing);
    object->setObject(kThing, nullptr);
    EXPECT_TRUE(held.expired());
}

// The object that is replaced may use the associations of others in its destructor.
TEST(Object, ReplacesObjectsOutsideTheLock)
{
    const auto owner = std::make_shared<Object>();
    bool gone = false;
    // A shared pointer made with a deleter runs it even for a null pointer. Here the deleter
    // stands for a destructor that calls back into the same owner, which would wait for itself if
    // the lock were still held.
    owner->setObject(kThing, std::shared_ptr<void>(nullptr, [&](void*) {
        owner->setValue(kNumber, 1);
        gone = true;
    }));
    owner->setObject(kThing, nullptr);
    EXPECT_TRUE(gone);
    EXPECT_EQ(owner->value(kNumber), 1u);
}

TEST(ReleasePool, KeepsThingsUntilItsEventIsDone)
{
    auto outer = std::make_shared<int>();
    auto inner = std::make_shared<int>();
    const std::weak_ptr<int> weak_outer = outer;
    const std::weak_ptr<int> weak_inner = inner;
    {
        const ReleasePool event;
        keepUntilEventDone(std::move(outer));
        {
            // Pools nest: what is handed over goes to the innermost one and is freed with it,
            // while the outer pool keeps its own.
            const ReleasePool nested;
            keepUntilEventDone(std::move(inner));
            EXPECT_FALSE(weak_inner.expired());
        }
        EXPECT_TRUE(weak_inner.expired());
        EXPECT_FALSE(weak_outer.expired());
    }
    EXPECT_TRUE(weak_outer.expired());
}

TEST(ReleasePool, FreesWhatIsRemovedWhileItFrees)
{
    auto second = std::make_shared<int>();
    const std::weak_ptr<int> weak = second;
    {
        const ReleasePool event;
        // The deleter runs while the pool is being emptied and hands over one more object. That
        // one has to go too, before the pool is gone.
        keepUntilEventDone(std::shared_ptr<void>(nullptr, [&](void*) { keepUntilEventDone(std::move(second)); }));
    }
    EXPECT_TRUE(weak.expired());
}

TEST(ReleasePool, OutsideOfEventsThingsGoInTheNextPass)
{
    // With no pool around, the freeing is left to the loop, which needs the application.
    Application::shared();
    auto object = std::make_shared<int>();
    const std::weak_ptr<int> weak = object;
    keepUntilEventDone(std::move(object));
    EXPECT_FALSE(weak.expired());
    desktop::handleEvents();
    EXPECT_TRUE(weak.expired());
}

TEST(ObjectThreads, ShareValues)
{
    const auto object = std::make_shared<Object>();
    std::thread writer([&] {
        for (uint64_t i = 1; i <= 10000; ++i) {
            object->setValue(kNumber, i);
            object->setObject(kThing, std::make_shared<uint64_t>(i));
        }
    });
    uint64_t last = 0;
    while (last < 10000) {
        const uint64_t now = object->value(kNumber);
        EXPECT_GE(now, last);
        last = now;
        const auto thing = object->object<uint64_t>(kThing);
        // The writer sets the number before the object. Whoever reads 7 as the number therefore
        // finds at least 6 as the object, and 6 + 1 is not below 7. Before the first object is set
        // there is nothing to compare.
        EXPECT_GE(thing ? *thing + 1 : last, last);
    }
    writer.join();
}

} // namespace
