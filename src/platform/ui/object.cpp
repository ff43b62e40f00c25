#include "platform/ui/object.h"

#include "platform/base/loop.h"

#include <mutex>
#include <utility>
#include <vector>

namespace platform {

namespace {

// One lock for all objects: it is only ever held for a look into a small map.
std::mutex& valuesLock()
{
    static std::mutex& lock = *new std::mutex;
    return lock;
}

using Removed = std::vector<std::shared_ptr<void>>;
std::vector<Removed> pools;

} // namespace

Object::~Object() = default;

void Object::setValue(const Key& key, uint64_t value)
{
    std::shared_ptr<void> replaced; // its destructor may use the lock
    std::lock_guard guard(valuesLock());
    auto& slot = m_values[&key];
    if (auto* object = std::get_if<std::shared_ptr<void>>(&slot))
        replaced = std::move(*object);
    slot = value;
}

uint64_t Object::value(const Key& key) const
{
    std::lock_guard guard(valuesLock());
    const auto found = m_values.find(&key);
    const auto* value = found == m_values.end() ? nullptr : std::get_if<uint64_t>(&found->second);
    return value ? *value : 0;
}

void Object::setObject(const Key& key, std::shared_ptr<void> object)
{
    std::lock_guard guard(valuesLock());
    auto& slot = m_values[&key];
    if (auto* old = std::get_if<std::shared_ptr<void>>(&slot))
        std::swap(*old, object); // the old one goes after the lock: parameters outlive the guard
    else
        slot = std::move(object);
}

std::shared_ptr<void> Object::objectUnderKey(const Key& key) const
{
    std::lock_guard guard(valuesLock());
    const auto found = m_values.find(&key);
    const auto* object = found == m_values.end() ? nullptr : std::get_if<std::shared_ptr<void>>(&found->second);
    return object ? *object : nullptr;
}

void keepUntilEventDone(std::shared_ptr<void> object)
{
    if (!object)
        return;
    if (pools.empty())
        post([object = std::move(object)] {});
    else
        pools.back().push_back(std::move(object));
}

ReleasePool::ReleasePool()
{
    pools.emplace_back();
}

ReleasePool::~ReleasePool()
{
    // What goes may remove more.
    while (!pools.back().empty())
        Removed going = std::exchange(pools.back(), {});
    pools.pop_back();
}

} // namespace platform
