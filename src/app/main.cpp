/*
 * Answers -version with the version and 0; otherwise writes a notice to stderr and returns 1.
 */
#include <cstdio>
#include <cstring>

int main(int argument_count, char** arguments)
{
    if (argument_count > 1 && std::strcmp(arguments[1], "-version") == 0) {
        std::puts(ORVELLE_VERSION);
        return 0;
    }
    std::fputs("Orvelle has no window yet; it answers -version.\n", stderr);
    return 1;
}
