#pragma once

#include "support/temporary_folder.h"

#include <string>

// While it lives, the program runs in a language that writes 3,14.
class CommaLocale {
public:
    explicit CommaLocale(const std::string& language = "de_DE"); // or tr_TR, where "I" isn't the capital of "i", either
    ~CommaLocale();

    // False on a system that has no such language; the test is then skipped.
    bool IsSet() const { return m_is_set; }

private:
    TemporaryFolder m_folder;
    bool m_is_set = false;
};
