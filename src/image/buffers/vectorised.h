#pragma once

// Marks a function whose loops the compiler shall also translate for the vector units of newer processors; the best
// translation is chosen when the program starts. ThreadSanitizer cannot start programs that choose.
#if defined(__SANITIZE_THREAD__) || !defined(__x86_64__)
#define L_VECTORISED
#else
#define L_VECTORISED __attribute__((target_clones("arch=x86-64-v4", "arch=x86-64-v3", "default")))
#endif
