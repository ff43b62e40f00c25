#include "foundation/application_events.h"

LSignalObject& LGetApplicationClosingSignal()
{
    // Never destroyed: threads may wait for it until the very end.
    static auto& signal = *new LSignalObject;
    return signal;
}

void LSetApplicationClosing()
{
    LGetApplicationClosingSignal().Set();
}

bool LIsApplicationClosing()
{
    return LGetApplicationClosingSignal().IsSet();
}
