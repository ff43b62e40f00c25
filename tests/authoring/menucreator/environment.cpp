#include "platform/graphics/desktop.h"

#include <gtest/gtest.h>

class Desktop : public testing::Environment {
    void SetUp() override { platform::prepareGraphicsWithoutWindows(); }
};

static const auto* desktop_environment = testing::AddGlobalTestEnvironment(new Desktop);
