#pragma once

// Marks what users of the shared libraries may call.
#define PLATFORM_API __attribute__((visibility("default")))
