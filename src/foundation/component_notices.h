#pragma once

#include <string>

// What the makers of components that the program may load want to be said about them; the about box shows it.
// The texts are constants: only their addresses are kept. Call it before the first thread starts.
void LRegisterComponentNotice(const char* licence, const char* credits = nullptr);

// Appends all notices, the last registered first, with a line between them and what stands there already.
void LGetComponentNotices(std::string& licences, std::string& credits);
