#include "foundation/system/tools.h"

#include "support/command.h"

#include <gtest/gtest.h>

TEST(Tools, AreFoundAsTheShellFindsThem)
{
    EXPECT_EQ(LLookupToolPath("sed") + "\n", OutputOf("command -v sed"));
    EXPECT_EQ(LLookupToolPath("/bin/sh"), "/bin/sh");
    EXPECT_EQ(LLookupToolPath("no such tool"), "");
    EXPECT_EQ(LIsRootUser(), OutputOf("id -ru") == "0\n");
}
