#pragma once

// What goes out without a click needs both: a server that the build names, and the person's consent. Only with consent
// do addresses tell anything about this installation and its use.

bool LCanAskForConsent(); // there is a server; without one nobody is asked

bool LHasConsent();
void LSetConsent(bool consent);

// Whether the program may ask the person something about itself: with a web site, with consent, and until "Don't ask
// again", which any of these questions offers and which counts for all of them.
bool LMayAsk();
void LStopAsking();
