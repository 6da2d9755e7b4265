// The C library's functions for numbers in texts, as they are without a locale. A program sets its
// user's, where 1.5 may be 1,5; in filter descriptions, options and files it is 1.5 everywhere. Nor
// does who compares the words of an error want them in another language. The recipe lets all of
// FFmpeg call these.
#undef _POSIX_C_SOURCE
#undef _XOPEN_SOURCE
#define _XOPEN_SOURCE 700  // has locales of single threads

#include "c_locale.h"

#include <locale.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

void *ff_enter_c_locale(void) {
    return uselocale(newlocale(LC_ALL_MASK, "C", 0));  // a constant, which nobody frees
}

void ff_leave_c_locale(void *before) {
    uselocale(before);
}

double ff_c_strtod(const char *text, char **end) {
    void *before = ff_enter_c_locale();
    double number = strtod(text, end);
    ff_leave_c_locale(before);
    return number;
}

int ff_c_sscanf(const char *text, const char *format, ...) {
    void *before = ff_enter_c_locale();
    int count;
    va_list args;
    va_start(args, format);
    count = vsscanf(text, format, args);
    va_end(args);
    ff_leave_c_locale(before);
    return count;
}

int ff_c_vsnprintf(char *text, size_t size, const char *format, va_list args) {
    void *before = ff_enter_c_locale();
    int length = vsnprintf(text, size, format, args);
    ff_leave_c_locale(before);
    return length;
}

int ff_c_snprintf(char *text, size_t size, const char *format, ...) {
    int length;
    va_list args;
    va_start(args, format);
    length = ff_c_vsnprintf(text, size, format, args);
    va_end(args);
    return length;
}

int ff_c_strerror_r(int error, char *text, size_t size) {
    void *before = ff_enter_c_locale();
    int status = strerror_r(error, text, size);
    ff_leave_c_locale(before);
    return status;
}
