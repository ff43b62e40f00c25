#include "foundation/system/standard_error.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <string>
#include <termios.h>
#include <unistd.h>

// What the function prints into this file.
static std::string Printed(int reader, int writer, const char* text)
{
    const int before = dup(STDERR_FILENO);
    dup2(writer, STDERR_FILENO);
    LPrintError(text);
    dup2(before, STDERR_FILENO);
    close(before);
    close(writer);
    char line[256];
    const ssize_t size = read(reader, line, sizeof line);
    close(reader);
    return std::string(line, std::max<ssize_t>(size, 0));
}

TEST(PrintError, LetsNoNameCommandATerminal)
{
    constexpr const char* kText = "Ü\x1b]0;x\a\u009b2J\x7f.mp3: gone\nÄ";
    const int terminal = posix_openpt(O_RDWR | O_NOCTTY);
    ASSERT_TRUE(grantpt(terminal) == 0 && unlockpt(terminal) == 0);
    const int user = open(ptsname(terminal), O_RDWR | O_NOCTTY);
    termios settings;
    ASSERT_EQ(tcgetattr(user, &settings), 0);
    cfmakeraw(&settings);
    tcsetattr(user, TCSANOW, &settings);
    EXPECT_EQ(Printed(terminal, user, kText), "Ü?]0;x??2J?.mp3: gone\nÄ\n");

    int pipe_ends[2];
    ASSERT_EQ(pipe(pipe_ends), 0);
    EXPECT_EQ(Printed(pipe_ends[0], pipe_ends[1], kText), std::string(kText) + "\n");
}
