#pragma once

#include "support/temporary_folder.h"

#include <cstdio>
#include <string>

// A real sound server for one test, whose sounds go there.
class SoundServer {
public:
    SoundServer();
    ~SoundServer();

    void Record(const std::string& path); // what is heard until the end: samples of 16 bits, 44,100 Hz, mono
    void End();

private:
    TemporaryFolder m_folder;
    FILE* m_server;
};
