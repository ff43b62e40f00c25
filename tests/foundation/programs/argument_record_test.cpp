#include "foundation/programs/argument_record.h"

#include "support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using Arguments = std::vector<std::string>;

namespace {

Arguments Numbered(int count, const Arguments& before = {})
{
    Arguments arguments = before;
    for (int i = 0; i < count; ++i)
        arguments.push_back("/" + std::to_string(i));
    return arguments;
}

} // namespace

TEST(ArgumentRecord, FilesGetAbsolutePathsAndOtherTextsStay)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "Music");
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path());
    std::vector<LArgumentRecord> records;
    std::string refusal;
    EXPECT_TRUE(LMakeArgumentRecords({"Music", "-label", "Music", "-file", "Music", "-drive", "A DRIVE", "-isocreate",
                                         "new.iso", "NEW.IMG", "missing", "/a/b", ""},
        records, refusal));
    std::filesystem::current_path(before);
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(LGetRecordArguments(records[0]),
        (Arguments{"Music", "-label", "Music", "-file", folder / "Music", "-drive", "A DRIVE", "-isocreate",
            folder / "new.iso", folder / "NEW.IMG", "missing", "/a/b", ""}));
}

TEST(ArgumentRecord, ManyFilesFollowInFurtherRecords)
{
    std::vector<LArgumentRecord> records;
    std::string refusal;
    ASSERT_TRUE(LMakeArgumentRecords(Numbered(126, {"orvelle", "-show"}), records, refusal));
    EXPECT_EQ(records.size(), 1u);

    for (const Arguments& beginning : {Arguments{"orvelle"}, Arguments{"orvelle", "-show"}}) {
        ASSERT_TRUE(LMakeArgumentRecords(Numbered(300, beginning), records, refusal));
        Arguments files;
        for (const LArgumentRecord& record : records) {
            const Arguments part = LGetRecordArguments(record);
            EXPECT_EQ(part[0], "orvelle");
            EXPECT_EQ(part[1], "-show");
            files.insert(files.end(), part.begin() + 2, part.end());
        }
        EXPECT_EQ(files, Numbered(300));
    }
}

TEST(ArgumentRecord, WhatDoesNotFitIsRefused)
{
    const std::string long_path = "/" + std::string(259, 'x');
    for (const Arguments& arguments : {Arguments{"orvelle", long_path}, Numbered(200, {"orvelle", "-burn"}),
             Numbered(200, {"orvelle", "-show", "-clear"})}) {
        std::vector<LArgumentRecord> records;
        std::string refusal;
        EXPECT_FALSE(LMakeArgumentRecords(arguments, records, refusal));
        EXPECT_TRUE(records.empty());
        EXPECT_NE(refusal, "");
    }
    std::vector<LArgumentRecord> records;
    std::string refusal;
    EXPECT_TRUE(LMakeArgumentRecords({"orvelle", long_path.substr(1)}, records, refusal)) << "259 bytes fit";
}

TEST(ArgumentRecord, ACountFromOutsideIsNotTrusted)
{
    LArgumentRecord record;
    record.count = -1;
    EXPECT_EQ(LGetRecordArguments(record).size(), 0u);
    record.count = INT32_MAX;
    EXPECT_EQ(LGetRecordArguments(record).size(), 128u);
}
