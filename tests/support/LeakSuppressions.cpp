// Libraries that forget a little memory, whatever their caller does. For the address sanitiser.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n"
           "leak:libx264\n"  // settings, where FFmpeg's encoder can't be opened
           "leak:libx265\n"
           "leak:libSDL2\n";
}
