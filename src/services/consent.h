#pragma once

// What goes out without a click needs both: a server that the build names, and the person's consent. Only with consent
// do addresses tell anything about this installation and its use.

bool LCanAskForConsent(); // there is a server; without one nobody is asked

bool LHasConsent();
void LSetConsent(bool consent);
