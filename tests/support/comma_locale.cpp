/*
 * Builds the locale in a temporary folder, switches the whole program to it and returns to "C" at
 * the end.
 */
#include "support/comma_locale.h"

#include <clocale>
#include <cstdlib>

CommaLocale::CommaLocale(const std::string& language)
{
    const std::string name = language + ".UTF-8";
    const std::string make = "localedef -i " + language + " -f UTF-8 '" + (m_folder / name) + "' >/dev/null 2>&1";
    // If localedef fails, setlocale still looks among the system's own locales.
    if (std::system(make.c_str()) == 0)
        setenv("LOCPATH", m_folder.Path().c_str(), 1);
    m_is_set = std::setlocale(LC_ALL, name.c_str()) && std::localeconv()->decimal_point[0] == ',';
}

CommaLocale::~CommaLocale()
{
    std::setlocale(LC_ALL, "C");
    unsetenv("LOCPATH");
}
