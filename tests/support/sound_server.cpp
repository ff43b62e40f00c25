/*
 * Starts a sound server as a child process in a temporary folder and points PULSE_SERVER to its
 * socket, so that programs started later find it. The constructor returns when the file "ready"
 * appears, or fails the test after 20 seconds.
 */
#include "support/sound_server.h"

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>
#include <utility>

SoundServer::SoundServer() : m_server(popen((SUPPORT_FOLDER "/sound-server " + m_folder.Path()).c_str(), "we"))
{
    setenv("PULSE_SERVER", ("unix:" + m_folder / "pulse/native").c_str(), 1);
    using namespace std::chrono_literals;
    for (int i = 0; i < 400 && !std::filesystem::exists(m_folder / "ready"); i++)
        std::this_thread::sleep_for(50ms);
    EXPECT_TRUE(std::filesystem::exists(m_folder / "ready")) << "no sound server starts";
}

SoundServer::~SoundServer()
{
    End();
    unsetenv("PULSE_SERVER");
}

void SoundServer::Record(const std::string& path)
{
    const std::string line =
        "parec -d t.monitor --rate=44100 --channels=1 --format=s16le --latency-msec=20 2>/dev/null >" + path + " &";
    // The & lets the shell return at once, while the recording goes on beside the test.
    EXPECT_EQ(system(line.c_str()), 0);
}

void SoundServer::End()
{
    // Emptied first, so that the destructor may call End again after a test did. pclose waits
    // until the server has ended.
    if (FILE* const server = std::exchange(m_server, nullptr))
        pclose(server);
}
