/*
 * Puts text, read as UTF-8, on the desktop's clipboard in place of what was there.
 */
#include "platform/ui/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>

namespace platform {

void copyToClipboard(const std::string& text)
{
    QGuiApplication::clipboard()->setText(QString::fromStdString(text));
}

} // namespace platform
