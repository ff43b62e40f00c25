#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <variant>

namespace platform {

// Names one kind of value that objects carry for their users; only the address of a key counts:
//     inline const Key kOwnerKey;
struct Key {
    char unused = 0;
};

// What windows, views, menus and the like have in common. They are held by std::shared_ptr: a parent holds its
// children, whoever dispatches an event holds what it dispatches to, and all other pointers between them are cleared
// when their target goes. A class test that matches subclasses is dynamic_cast.
class Object : public std::enable_shared_from_this<Object> {
public:
    Object() = default;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object();

    // Values that others keep with this object, from any thread; 0 and null when there are none.
    void setValue(const Key& key, uint64_t value);
    uint64_t value(const Key& key) const;
    void setObject(const Key& key, std::shared_ptr<void> object);
    template<class T>
    std::shared_ptr<T> object(const Key& key) const
    {
        return std::static_pointer_cast<T>(objectUnderKey(key));
    }

    template<class T>
    std::shared_ptr<T> shared()
    {
        return std::dynamic_pointer_cast<T>(weak_from_this().lock());
    }

private:
    std::shared_ptr<void> objectUnderKey(const Key& key) const;

    std::map<const Key*, std::variant<uint64_t, std::shared_ptr<void>>> m_values;
};

// Main thread: keeps an object that has just been removed until the event that is being handled is done, so that
// its own callbacks may remove it. Views and windows that leave their parent go through here by themselves.
void keepUntilEventDone(std::shared_ptr<void> object);

// One for each event. Events handled inside another's callback have their own, so that a long operation that pumps
// the loop frees things as it goes.
class ReleasePool {
public:
    ReleasePool();
    ReleasePool(const ReleasePool&) = delete;
    ReleasePool& operator=(const ReleasePool&) = delete;
    ~ReleasePool();
};

} // namespace platform
