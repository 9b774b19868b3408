// IE_VECTORISED before a function: compiled for plain processors and for those with wide vectors; the loader picks one.
#pragma once

#if !defined(__x86_64__) || defined(SUITE_SANITIZE) || defined(__SANITIZE_THREAD__)
#define IE_VECTORISED
#else
#define IE_VECTORISED __attribute__((target_clones("avx2", "default")))
#endif
