/*
 * Has GoogleTest create the shared application before the first test runs.
 */
#include "platform/ui/application.h"

#include <gtest/gtest.h>

class Desktop : public testing::Environment {
    void SetUp() override { platform::Application::shared(); }
};

static const auto* desktop_environment = testing::AddGlobalTestEnvironment(new Desktop);
