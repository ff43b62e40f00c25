/*
 * Qt's normalization form C turns e plus U+0301 into U+00E9.
 */
#include "platform/base/accents.h"

#include <QString>

std::u16string platform::joinAccents(const std::u16string& text)
{
    return QString::fromStdU16String(text).normalized(QString::NormalizationForm_C).toStdU16String();
}
