// Saves an item of the editing session and reads it again.
#include "lumbrey/clip/JqPlayerClip.h"

int main() {
    const auto clip = JqPlayerClip::create(), restored = JqPlayerClip::create();
    clip->setClipText("A day at sea");
    const bool read = lumbrey::unarchive(lumbrey::archive(*clip), *restored);
    return read && restored->clipText() == "A day at sea" ? 0 : 1;
}
