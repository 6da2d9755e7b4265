#pragma once

#include <map>
#include <string>

#include "kestrom/effects/MaterialTextureProvider.h"

namespace Engine3 {

using namespace duzevuzuve;

enum SlotType { kSlotUser = 0, kSlotBuiltIn = 1, kSlotSolid = 2, kSlotText = 3 };

// What fills one numbered place of a template of engine 3.
struct EngineSlot {
    MaterialConfig config{.softDecode = true, .decoderThreads = 3};
    int slotNum = 0;  // in the scene file
    SlotType type = kSlotUser;
    std::string material;  // the file of a built-in slot, the template of a text
    Eigen::Vector4f color = Eigen::Vector4f::Zero();  // of a solid one
    AVTimeRange range;  // microseconds of the template's time, without the end

    // By the words of template files, in any case. Unknown ones are "user" and "normal".
    void setType(const std::string& word);
    void setMaterialLayoutMode(const std::string& word);
    void setMaterial(const std::string& file) { material = file; }
    void setRange(int64_t start, int64_t end) { range = {start, std::max(start, end)}; }
    void setLayerIn(int64_t t) { config.trim = {t, INT64_MAX}; }  // where the material starts
};

using EngineSlots = std::map<int, EngineSlot>;  // by number

}  // namespace Engine3
