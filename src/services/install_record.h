#pragma once

// When which version was installed, as the settings keep it.

bool IsFirstRunAfterInstall(); // of this version, or of a new copy of it
void RecordInstall();
