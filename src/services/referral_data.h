#pragma once

#include "foundation/threads/thread.h"

// Asks the maker's server from where the program was fetched. It tells the name of the package in the Downloads folder,
// if there is one. The answer goes to the settings.
LTaskResult FetchReferralData(LTaskProgress& progress);

// The same beside the program's work, once, at the first start with the person's consent.
class LReferralThread : public LThread {
public:
    ~LReferralThread() override { StopAndWait(); }
    void StartOnce();

private:
    void Run() override;
};
