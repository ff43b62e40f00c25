#include "services/install_component.h"

#include "services/person.h"
#include "support/fake_program.h"

#include <gtest/gtest.h>

TEST(InstallComponent, GoesOnOnceThePackageIsThere)
{
    platform::Application::shared();
    setenv("PATH", "/nowhere", 1);
    std::string path;
    PressWhenAsked("OK");
    EXPECT_FALSE(LInstallComponentWithDialog("oggdec", path, nullptr));
    const FakeProgram installed("oggdec");
    EXPECT_TRUE(LInstallComponentWithDialog("oggdec", path, nullptr));
    EXPECT_TRUE(path.ends_with("/oggdec"));
}
