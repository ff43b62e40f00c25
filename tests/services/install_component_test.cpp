/*
 * Asks for a program while PATH leads nowhere, where pressing OK ends in failure, then again with
 * a fake one installed, which gives its path.
 */
#include "services/install_component.h"

#include "services/person.h"
#include "support/fake_program.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

TEST(InstallComponent, GoesOnOnceThePackageIsThere)
{
    platform::Application::shared();
    const std::string before = std::getenv("PATH");
    setenv("PATH", "/nowhere", 1);
    std::string path;
    PressWhenAsked("OK");
    EXPECT_FALSE(LInstallComponentWithDialog("oggdec", path, nullptr));
    {
        const FakeProgram installed("oggdec");
        EXPECT_TRUE(LInstallComponentWithDialog("oggdec", path, nullptr));
        EXPECT_TRUE(path.ends_with("/oggdec"));
    }
    // PATH belongs to the whole process, so later tests need it back.
    setenv("PATH", before.c_str(), 1);
}
