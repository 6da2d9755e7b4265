#ifndef COMPAT_C_LOCALE_H
#define COMPAT_C_LOCALE_H

#include <stdarg.h>
#include <stddef.h>

// Libraries that FFmpeg calls between these two read and write numbers with a point, too. For the
// calling thread; the second takes what the first answered.
void *ff_enter_c_locale(void);
void ff_leave_c_locale(void *before);

double ff_c_strtod(const char *text, char **end);
int ff_c_sscanf(const char *text, const char *format, ...);
int ff_c_snprintf(char *text, size_t size, const char *format, ...);
int ff_c_vsnprintf(char *text, size_t size, const char *format, va_list args);
int ff_c_strerror_r(int error, char *text, size_t size);

#endif
