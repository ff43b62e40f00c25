#pragma once

#include "support/temporary_folder.h"

// While it lives, the program runs in a language that writes 3,14.
class CommaLocale {
public:
    CommaLocale();
    ~CommaLocale();

    // False on a system that has no such language; the test is then skipped.
    bool IsSet() const { return m_is_set; }

private:
    TemporaryFolder m_folder;
    bool m_is_set = false;
};
