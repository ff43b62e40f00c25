#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

// Base of objects that LPtr shares. A new object belongs to nobody yet: the first LPtr takes it, the last deletes it.
class LReferenceCounted {
public:
    void AddReference() const { m_references.fetch_add(1, std::memory_order_relaxed); }
    void Release() const
    {
        if (m_references.fetch_sub(1, std::memory_order_acq_rel) == 1)
            delete this;
    }

    // A copy is an object of its own.
    LReferenceCounted(const LReferenceCounted&) {}
    LReferenceCounted& operator=(const LReferenceCounted&) { return *this; }

protected:
    LReferenceCounted() = default;
    virtual ~LReferenceCounted() = default;

private:
    mutable std::atomic<int32_t> m_references = 0;
};

// How a class counts its owners, for those that do it in another way.
template<class T>
struct LPtrTraits {
    static void AddReference(T* object) { object->AddReference(); }
    static void Release(T* object) { object->Release(); }
};

template<class T>
class LPtr {
public:
    LPtr() = default;
    LPtr(std::nullptr_t) {}
    LPtr(T* object) : m_object(object)
    {
        if (m_object)
            LPtrTraits<T>::AddReference(m_object);
    }
    LPtr(const LPtr& other) : LPtr(other.m_object) {}
    LPtr(LPtr&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    template<class Derived>
    LPtr(const LPtr<Derived>& other) : LPtr(other.Get())
    {
    }
    ~LPtr()
    {
        if (m_object)
            LPtrTraits<T>::Release(m_object);
    }
    LPtr& operator=(LPtr other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }

    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object; }
    friend bool operator==(const LPtr& a, const LPtr& b) { return a.m_object == b.m_object; }

private:
    T* m_object = nullptr;
};
