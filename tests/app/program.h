#pragma once

#include <string>

struct Outcome {
    int status = -1;
    std::string output; // also what stands on standard error
};

// The program itself, without any display. The environment holds assignments as before a command.
Outcome Orvelle(const std::string& arguments, const std::string& environment = {});

// Whether this folder is in the image, by another program's judgement.
bool ImageHolds(const std::string& image, const std::string& folder);
