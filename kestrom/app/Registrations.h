#pragma once

// Makes the effects, sources and filters of all rooms known to the engine. Quick after the first
// call; any thread.
void registerEngine();
