#pragma once

#include <string>

// The program file that a tool's name stands for, looked up in PATH; empty when it isn't installed.
std::string LLookupToolPath(const std::string& name);

bool LIsRootUser();
