#pragma once

// A contract of the caller: a broken one is logged with its place and ends the process.
#define KESTROM_ASSERT(cond) \
    (__builtin_expect(!!(cond), 1) ? void() : kestromAssertFailed(#cond, __FILE__, __LINE__))

[[noreturn]] void kestromAssertFailed(const char* condition, const char* file, int line);
