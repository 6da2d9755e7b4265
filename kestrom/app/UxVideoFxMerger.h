#pragma once

#include <string>

#include "kestrom/core/Export.h"

// Template scenes come without the pixels of their textures. This puts them back in.
class KESTROM_API UxVideoFxMerger {
public:
    // The scene has a list of its textures beside it, "NAME.fix"; the pictures are in the folder. A
    // picture that can't be read stays transparent. False when no scene could be written.
    static bool mergeDataFile(const std::string& pictureFolder, const std::string& scene,
                              const std::string& output);
};
