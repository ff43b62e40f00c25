#include "foundation/application_events.h"

LSignalObject& LGetApplicationClosingSignal()
{
    // Never destroyed: threads may wait for it until the very end.
    static auto& signal = *new LSignalObject;
    return signal;
}
