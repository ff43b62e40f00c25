#include "platform/ui/application.h"

#include <gtest/gtest.h>

// Texts need the application, also where there are no windows.
class RunningApplication : public testing::Environment {
    void SetUp() override { platform::Application::shared(); }
};

static const auto* const application = testing::AddGlobalTestEnvironment(new RunningApplication);
