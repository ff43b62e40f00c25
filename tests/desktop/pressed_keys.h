#pragma once

#include "windows/key_handler.h"

#include <cstdint>
#include <vector>

// Takes all keys of its window and notes them, but for those that only modify others.
class PressedKeys : public LKeyHandler {
public:
    std::vector<uint32_t> down;

    bool OnKeyDown(LKey key) override
    {
        if (key.key & ~kKeyModifiers)
            down.push_back(key.key);
        return true;
    }
};
