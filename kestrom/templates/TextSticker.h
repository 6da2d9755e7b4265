#pragma once

#include "kestrom/templates/EngineCommon.h"
#include "kestrom/text/TextAttributeConfiger.h"

namespace duzevuzuve {

// A template's sticker with one text, whose looks are properties of the sticker.
template <class Sticker>
class TextSticker : public Sticker {
public:
    TextSticker(std::weak_ptr<EffectHost> host, const char* type)
        : Sticker(std::move(host), type, kEngineTextSticker) {
        TextAttributeConfiger::addSubtitleProp(this->desc);
    }

    void* QueryInterface(std::string_view id) override {
        return id == "textconfiger" ? &configer_ : Sticker::QueryInterface(id);
    }

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override {
        return configer_.onCheckSubtitleProp(name, value) || Sticker::onCheckProp(name, value);
    }
    bool onCheckStrProp(const std::string& name, const PropStrValue& value) override {
        return configer_.onCheckSubtitleStrProp(name, value) ||
               Sticker::onCheckStrProp(name, value);
    }
    bool somethingDirty() override {
        return configer_.getPainter().isDirty() || Sticker::somethingDirty();
    }

    TextAttributeConfiger configer_;
};

}  // namespace duzevuzuve
