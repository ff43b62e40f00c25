#pragma once

#include "foundation/programs/pipe_listener.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

// Asks nothing, so it can't see how it went either: it waits for the answer.
bool IsScript(const std::vector<std::string>& arguments);

// For who has another working folder than this start.
std::vector<std::string> WithAbsolutePaths(const std::vector<std::string>& arguments);

// Only one instance of the program runs for each user. A further start hands its command line over to it and ends.
class LInstance {
public:
    enum class Start {
        First,      // this is the running instance now
        HandedOver, // there was one, and it has the command line
        Refused,    // there was one, but it doesn't answer, or something can't be handed over: a person is told why
        Failed,     // the same for a script, or the other could not do what it asked for: refusal says why
    };

    // The start that a command line comes from. Only a script stays until it is told.
    struct Sender {
        std::function<void(const std::string& failure)> tell; // nothing went wrong when the text is empty
        std::function<bool()> is_there = [] { return true; };
    };

    // The program's path comes first. The command lines of later starts arrive on the main thread.
    using OnCommandLine = std::function<void(std::vector<std::string> arguments, Sender sender)>;
    Start Open(const std::vector<std::string>& arguments, OnCommandLine on_command_line, std::string& refusal);
    void Close();

private:
    class Listener;
    std::shared_ptr<Listener> m_listener;
};
