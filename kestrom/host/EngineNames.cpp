#include "kestrom/host/EngineNames.h"

namespace {

using Names = const char* const[3];

const char* nameOf(const Names& names, int generation) {
    return generation >= 1 && generation <= 3 ? names[generation - 1] : nullptr;
}

}  // namespace

const char* getEngineEffectName(int generation) {
    return nameOf({"engine1", "engine2", "engine3"}, generation);
}

const char* getEngineFilterName(int generation) {
    return nameOf({"eng1imgfilter", "engine2filter", "engine3filter"}, generation);
}

const char* getEngineSitckerName(int generation) {
    return nameOf({"eng1sticker", "eng2sticker", "eng3sticker"}, generation);
}

const char* getEngineSubtitleName(int generation) {
    return nameOf({"eng1stlsticker", "eng2stlsticker", "aeTextSticker"}, generation);
}

const char* getEngineTemplate(int generation) {
    return nameOf({nullptr, "eng2template", "eng3template"}, generation);
}

const char* getEngineTransition(int generation) {
    return nameOf({"eng1trans", "eng2trans", "eng3trans"}, generation);
}
