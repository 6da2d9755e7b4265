#include <cstdlib>
#include <locale>

// Apps set the locale of their user, in C and in C++, before they do anything else. This one names
// it for a test program: tests/CMakeLists.txt has some run like that.
static const bool isSet = [] {
    const char* name = std::getenv("KESTROM_TEST_LOCALE");
    if (name) std::locale::global(std::locale(name));
    return name != nullptr;
}();
