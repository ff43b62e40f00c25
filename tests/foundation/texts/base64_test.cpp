#include "foundation/texts/base64.h"

#include "support/command.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>

TEST(Base64, AgreesWithTheSystemsProgram)
{
    TemporaryFolder folder;
    std::string text;
    for (size_t length : {0, 1, 2, 3, 56, 57, 58, 59, 114, 500}) {
        SCOPED_TRACE(length);
        while (text.size() < length)
            text += char(text.size() * 37 + 200);
        std::ofstream(folder / "data") << text;
        const auto data = std::as_bytes(std::span(text));

        EXPECT_EQ(LBase64Encode(data, LBase64Lines::Unbroken), OutputOf("base64 -w 0 '" + folder / "data" + "'"));
        // The program ends its last line in any case, we only a full one.
        const std::string broken = LBase64Encode(data) + (length % 57 ? "\r\n" : "");
        EXPECT_EQ(broken, OutputOf("base64 -w 76 '" + folder / "data" + "' | sed 's/$/\\r/'"));
    }
    EXPECT_EQ(LBase64Encode(std::as_bytes(std::span("ab", 2)), LBase64Lines::Broken, LBase64Padding::Without), "YWI");
}
