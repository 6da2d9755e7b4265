#pragma once

// Marks what users of the shared library call; everything else stays hidden.
#define KESTROM_API __attribute__((visibility("default")))
