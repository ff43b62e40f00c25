// Collects what a library prints, so that its complaints become findings instead of noise.
#pragma once

#include <cstdio>
#include <string>
#include <unistd.h>
#include <vector>

class Complaints {
public:
    // From now on standard output and error go to a scratch file; report() is the real output.
    Complaints() : report_(fdopen(dup(STDOUT_FILENO), "w")), scratch_(std::tmpfile())
    {
        dup2(fileno(scratch_), STDOUT_FILENO);
        dup2(fileno(scratch_), STDERR_FILENO);
        setvbuf(report_, nullptr, _IOLBF, 0); // what was found before a crash is not lost
    }

    FILE* report() const { return report_; }

    // The lines printed since the last call.
    std::vector<std::string> take()
    {
        std::fflush(stdout);
        std::string text;
        char buffer[4096];
        for (ssize_t got; (got = pread(fileno(scratch_), buffer, sizeof buffer, taken_)) > 0; taken_ += got)
            text.append(buffer, got);
        std::vector<std::string> lines;
        for (size_t begin = 0, end; begin < text.size(); begin = end + 1) {
            end = std::min(text.find('\n', begin), text.size());
            if (end > begin)
                lines.push_back(text.substr(begin, end - begin));
        }
        return lines;
    }

private:
    FILE* report_;
    FILE* scratch_;
    off_t taken_ = 0;
};
