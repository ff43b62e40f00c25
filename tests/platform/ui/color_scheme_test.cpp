/*
 * Checks that a window follows the desktop's colour scheme, both at the start and when it changes
 * later, and that disabled text stays readable on palettes with little contrast. The first check
 * runs in a child process and answers with its exit code. The second hands made-up palettes to the
 * style and measures the disabled button text that comes back.
 */
#include "platform/ui/desktop_style_qt.h"
#include "recorder.h"
#include "support/desktop.h"
#include "support/desktop_portal.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// The portal is there before the window opens, so the first colour asked for is already the dark
// one. Each wait leaves time to repaint; red below 128 counts as dark.
bool followsTheDesktop()
{
    DesktopPortal portal(true);
    const auto window = openWindow();
    const auto becomes = [&](bool dark) {
        return desktop::waitUntil([&] { return (desktop::colorAt(*window, {5, 5}).red < 128) == dark; });
    };
    const bool starts_dark = becomes(true);
    portal.Prefer(false);
    return starts_dark && becomes(false);
}

// In a process of its own, as the program asks when it starts.
TEST(ColorScheme, FollowsTheDesktop)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    EXPECT_EXIT(std::_Exit(followsTheDesktop() ? 0 : 1), testing::ExitedWithCode(0), "");
}

TEST(ColorScheme, WhatIsSwitchedOffCanBeReadOnADarkDesktop)
{
    openWindow();
    const auto brightness_of_disabled = [](const QColor& window, const QColor& text, const QColor& disabled) {
        QPalette desktop(window);
        for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text}) {
            desktop.setColor(role, text);
            desktop.setColor(QPalette::Disabled, role, disabled);
        }
        platform::DesktopStyle().polish(desktop);
        // qGray weighs the channels: QColor(25, 27, 30) goes in as 26 and has to come out above
        // 100, while a readable grey of 90 must come back as 90.
        return qGray(desktop.color(QPalette::Disabled, QPalette::ButtonText).rgb());
    };
    EXPECT_GT(brightness_of_disabled(QColor(49, 54, 59), Qt::white, QColor(25, 27, 30)), 100);
    EXPECT_GT(brightness_of_disabled(Qt::black, Qt::white, Qt::black), 100) << "strong contrast under Plasma";
    EXPECT_GT(brightness_of_disabled(Qt::darkBlue, Qt::yellow, Qt::blue), 100) << "yellow on blue";
    EXPECT_EQ(brightness_of_disabled(Qt::black, Qt::white, QColor(90, 90, 90)), 90) << "the desktop's own";
    EXPECT_EQ(brightness_of_disabled(QColor(240, 240, 240), Qt::black, QColor(190, 190, 190)), 190);
}

} // namespace
