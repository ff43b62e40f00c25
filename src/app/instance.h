#pragma once

#include "foundation/programs/pipe_listener.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

// Only one instance of the program runs for each user. A further start hands its command line over to it and ends.
class LInstance {
public:
    enum class Start {
        First,      // this is the running instance now
        HandedOver, // there was one, and it has the command line
        Refused,    // there was one, but something can't be handed over: refusal says what
    };

    // The program's path comes first. The command lines of later starts arrive on the main thread.
    using OnCommandLine = std::function<void(std::vector<std::string> arguments)>;
    Start Open(const std::vector<std::string>& arguments, OnCommandLine on_command_line, std::string& refusal);
    void Close();

private:
    class Listener;
    std::shared_ptr<Listener> m_listener;
};
