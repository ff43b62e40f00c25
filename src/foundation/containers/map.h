#pragma once

#include <functional>
#include <map>
#include <string_view>

// A sorted map that may hold a key more than once (see Insert).
template<class Key, class Value>
class LMap : public std::multimap<Key, Value, std::less<>> {
public:
    template<class Lookup>
    Value* Find(const Lookup& key)
    {
        auto found = this->find(key);
        return found == this->end() ? nullptr : &found->second;
    }

    template<class Lookup>
    const Value* Find(const Lookup& key) const
    {
        auto found = this->find(key);
        return found == this->end() ? nullptr : &found->second;
    }

    template<class Lookup>
    Value GetValue(const Lookup& key, Value otherwise) const
    {
        const Value* found = Find(key);
        return found ? *found : otherwise;
    }

    // Replaces the value of a key that is there.
    void Set(Key key, Value value)
    {
        if (Value* found = Find(key))
            *found = std::move(value);
        else
            Insert(std::move(key), std::move(value));
    }

    void Insert(Key key, Value value) { this->emplace(std::move(key), std::move(value)); }
};
