/*
 * Starts the application under various environments and arguments, and checks what it makes of
 * them. There can be one application in a process, so each start happens in a child of a death
 * test, which reports its result as the exit code. In the threadsafe style the child runs the
 * program anew up to that statement, including the lines of the test before it.
 */
#include "recorder.h"
#include "support/temporary_folder.h"

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>

namespace {

using namespace platform;

// Each starts an application of its own, in a process of its own.
class Start : public testing::Test {
protected:
    Start() { testing::FLAGS_gtest_death_test_style = "threadsafe"; }
    // Puts the platform back that the tests change, since later tests need the two screens.
    ~Start() override { setenv("QT_QPA_PLATFORM", m_platform.c_str(), 1); }

    // Returns an empty text if the application has started, otherwise the reason why it hasn't.
    static std::string start(bool needs_person)
    {
        static char name[] = "orvelle";
        static char* arguments[] = {name, nullptr};
        int count = 1;
        return startApplication(count, arguments, needs_person);
    }

    // Ends the child in either case. A statement that returns would fail the death test.
    static void expect(bool condition) { std::exit(condition ? 0 : 1); }

private:
    const std::string m_platform = std::getenv("QT_QPA_PLATFORM");
};

TEST_F(Start, WithoutADisplayWorksWhenNobodyHasToLook)
{
    setenv("QT_QPA_PLATFORM", "wayland", 1); // some people want it for all their programs
    unsetenv("DISPLAY");
    EXPECT_EXIT(expect(start(false).empty()), testing::ExitedWithCode(0), "");
    unsetenv("QT_QPA_PLATFORM");
    EXPECT_EXIT(expect(start(false).empty() && !screens().empty()), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(expect(start(true).find("needs a desktop") != std::string::npos), testing::ExitedWithCode(0), "");
    setenv("DISPLAY", ":4711", 1);
    EXPECT_EXIT(expect(start(true).find(":4711") != std::string::npos), testing::ExitedWithCode(0), "");
}

// They may be the names of a stranger's files. Qt would take some of them for its own options, and load his library.
TEST_F(Start, LeavesTheArgumentsAlone)
{
    const auto start_with = [](std::vector<const char*> arguments) {
        int count = int(arguments.size());
        // Added after counting, as the null that ends the list isn't an argument.
        arguments.push_back(nullptr);
        startApplication(count, const_cast<char**>(arguments.data()), false);
        return count;
    };
    EXPECT_EXIT(expect(start_with({"orvelle", "-file", "-title", "-platform", "nonsense"}) == 5),
        testing::ExitedWithCode(0), "");
    // These two are the exception: they are taken out, and the program's name is left.
    EXPECT_EXIT(expect(start_with({"orvelle", "-session", "id"}) == 1), testing::ExitedWithCode(0), "");
}

TEST_F(Start, LeavesTheEnvironmentAndTheNumbersAlone)
{
    setenv("QT_SCALE_FACTOR", "2", 1);
    // In this locale numbers have a decimal comma. LC_NUMERIC must stay "C" all the same, or
    // reading and writing numbers with the C library would change.
    setenv("LC_ALL", "de_DE.UTF-8", 1);
    EXPECT_EXIT(
        {
            start(false);
            const std::string factor = std::getenv("QT_SCALE_FACTOR");
            expect(factor == "2" && !std::getenv("QT_ENABLE_HIGHDPI_SCALING") && screens()[0].scale == 2 &&
                   std::string(std::setlocale(LC_NUMERIC, nullptr)) == "C");
        },
        testing::ExitedWithCode(0), "");
    unsetenv("QT_SCALE_FACTOR");
    unsetenv("LC_ALL");
}

TEST_F(Start, ScalesInQuarterSteps)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path() + "/screens.json";
    std::string list;
    // Divided by 96 these give 1, 1.25, 1.35, 1.5 and 0.63. 1.35 goes to 1.25, and nothing goes
    // below 1.
    for (const int dpi : {96, 120, 130, 144, 60})
        list += std::string(list.empty() ? "" : ",") + R"({"name":")" + std::to_string(dpi) + R"(","logicalDpi":)" +
                std::to_string(dpi) + R"(,"x":0,"y":0,"width":1000,"height":1000,"logicalBaseDpi":96,"dpr":1})";
    // The stream is a temporary and closes at the end of the statement, so the list is complete
    // before it is read.
    std::ofstream(path) << R"({"screens":[)" << list << "]}";
    setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + path).c_str(), 1);
    EXPECT_EXIT(
        {
            start(false);
            std::vector<double> scales;
            for (const Screen& screen : screens())
                scales.push_back(screen.scale);
            std::sort(scales.begin(), scales.end());
            expect(scales == std::vector<double>{1, 1, 1.25, 1.25, 1.5});
        },
        testing::ExitedWithCode(0), "");
}

TEST_F(Start, EndsModalRunsWithTheProgram)
{
    const auto run = [] {
        // Starts with a value, so that an empty result proves that runModal has returned without
        // an answer.
        std::optional<int> result = 0;
        const auto dialog = openWindow();
        post([&] {
            // Posted before the modal run begins and carried out inside it. Both the inner and the
            // outer loop have to end then.
            post([] { Application::shared().terminate(3); });
            result = Application::shared().runModal(*dialog);
        });
        const int code = Application::shared().run();
        expect(code == 3 && !result);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

} // namespace
