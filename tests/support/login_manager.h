#pragma once

#include <memory>
#include <string>
#include <vector>

// Stands in for the computer's login manager, on a bus of its own. To be made before the application has asked for one.
class LoginManager {
public:
    LoginManager();
    ~LoginManager();

    std::vector<std::string> Inhibited() const; // what programs hold up now: "idle block", "sleep delay"
    void PrepareForSleep(bool begins);          // tells that the computer is about to sleep, or awake again

private:
    class Service;
    std::unique_ptr<Service> m_service;
};
