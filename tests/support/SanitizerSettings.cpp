// What the sanitisers ask a program for when it starts.
#define FOR_SANITIZER extern "C" __attribute__((visibility("default")))

// The leak checker guesses where a loaded library's thread-local variables lie, and crashes where
// it guesses wrong. It finds them without that, too: in what the dynamic linker has allocated.
FOR_SANITIZER const char* __asan_default_options() {
    return "intercept_tls_get_addr=0";
}

// Libraries that forget a little memory, whatever their caller does.
FOR_SANITIZER const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n"
           "leak:libx264\n"  // settings, where FFmpeg's encoder can't be opened
           "leak:libx265\n"
           "leak:libSDL2\n";
}

// Libraries that aren't instrumented: the thread sanitiser can't see their atomic operations.
FOR_SANITIZER const char* __tsan_default_suppressions() {
    return "race:libavcodec/\n"  // frame threads
           "race:libavutil/buffer.c\n"
           "race:_dri.so\n"              // Mesa's rasteriser threads
           "race:std::__future_base\n";  // a promise that is kept at the end of its thread
}
