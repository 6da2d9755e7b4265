#pragma once

// Marks what users of the shared library call; everything else stays hidden.
#define LUMBREY_API __attribute__((visibility("default")))
