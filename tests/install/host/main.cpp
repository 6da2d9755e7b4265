#include <gtest/gtest.h>

#include "kestrom/app/KestromEnvironment.h"

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    KestromEnvironment::initEnv();
    KestromEnvironment::setLogLevel(3);
    return RUN_ALL_TESTS();
}
