#pragma once

#include "kestrom/core/Export.h"

// The engine's surroundings. Set them up before anything else.
class KESTROM_API KestromEnvironment {
public:
    // Makes all parts of the engine known and sends its log to the standard error stream.
    static void initEnv();
    // 0 debug, 1 information, 2 warnings (as at first), 3 errors, 4 fatal ones, 5 panic. Threads
    // and exports tell of their start and end among the warnings: 3 is quiet while all goes well.
    static void setLogLevel(unsigned level);
};
