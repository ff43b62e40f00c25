#pragma once

#include "support/command.h"
#include "support/temporary_folder.h"

#include <string>

// Makes films for the tests that need some. Their pictures are all different; at one second the sound clicks.
class FilmMaker {
public:
    // The options are those of ffmpeg for the output.
    std::string Make(const std::string& name, const std::string& options, int seconds = 3) const
    {
        const std::string length = std::to_string(seconds);
        Run("-f lavfi -i testsrc2=size=160x120:rate=25:duration=" + length +
            " -f lavfi -i \"aevalsrc=0.9*sin(2*PI*1000*t)*between(t\\,1\\,1.01):s=48000:d=" + length + "\" " + options +
            " '" + (m_folder / name) + "'");
        return m_folder / name;
    }
    void Run(const std::string& arguments) const
    {
        OutputOf("cd " + m_folder.Path() + " && ffmpeg -nostdin -v error -y " + arguments + " 2>&1");
    }
    std::string operator/(const std::string& name) const { return m_folder / name; }

private:
    TemporaryFolder m_folder;
};
