#include <cstdlib>

// For the programs that these tests start, when they are built with AddressSanitizer: the library that stands in for
// the recorder is loaded before the sanitizer's, and Fontconfig leaks.
[[maybe_unused]] static const int s_options = setenv("ASAN_OPTIONS", "verify_asan_link_order=0:detect_leaks=0", 1);
