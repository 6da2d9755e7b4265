#include "kestrom/templates/slots/EngineSlot.h"

#include <utility>

#include "kestrom/core/PlainText.h"

namespace Engine3 {

namespace {

constexpr std::pair<const char*, SlotType> kTypes[] = {{"builtin", kSlotBuiltIn},
                                                       {"buildin", kSlotBuiltIn},
                                                       {"solid", kSlotSolid},
                                                       {"text", kSlotText}};
constexpr std::pair<const char*, MediaTexLayoutMode> kLayouts[] = {
    {"lramp4", MediaTexLayoutMode::sideBySide}, {"tbamp4", MediaTexLayoutMode::stacked}};

template <class Value, size_t size>
Value find(const std::pair<const char*, Value> (&words)[size], const std::string& word) {
    for (const auto& [name, value] : words) {
        if (plain::equalIgnoringCase(name, word)) return value;
    }
    return Value{};
}

}  // namespace

void EngineSlot::setType(const std::string& word) {
    type = find(kTypes, word);
}

void EngineSlot::setMaterialLayoutMode(const std::string& word) {
    config.layout = find(kLayouts, word);
}

}  // namespace Engine3
