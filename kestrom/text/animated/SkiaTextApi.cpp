/*
 * Keeps the texts in a list, each with a painter of its own, and the user's wishes apart from them
 * in a map. The two meet in DrawText(), which gives the painter the wishes filed under its text's
 * frame number before each drawing. So wishes may come before their text, and they outlast
 * clear(). Ids are places in the list: after clear() they start again at 0.
 */
#include "kestrom/text/animated/SkiaTextApi.h"

#include <algorithm>
#include <climits>
#include <map>

#include "kestrom/graphics/Graphic.h"
#include "kestrom/text/animated/SkTextPainter.h"

namespace duzevuzuve {
namespace {

constexpr int kFirstSlotKey = 80000;

class SkiaTextImp : public SkiaTextApi {
public:
    int createTextByConfig(const std::string& configPath, int frameNumber) override {
        texts_.push_back({frameNumber, std::make_unique<SkTextPainter>(configPath)});
        return texts_.size() - 1;
    }

    void setUserParam(int slot, const UserParam& param) override {
        // The first wish for a slot counts as a change even if it sets nothing.
        auto [known, added] = params_.try_emplace(slot + kFirstSlotKey);
        dirty_ |= added || known->second != param;
        known->second = param;
    }
    void setHighLightRange(const std::vector<CharacterRange>& ranges) override {
        highlights_ = ranges;
    }

    std::optional<DrawResult> DrawText(Graphic* graphic, int id, int64_t time) override {
        if (id < 0 || id >= int(texts_.size())) return std::nullopt;
        const auto& [frameNumber, painter] = texts_[id];
        // Makes an entry that sets nothing when the slot has no wishes yet. A later setUserParam()
        // then finds the slot known, and only a difference makes it dirty.
        painter->setUserParam(params_[frameNumber]);
        if (!highlights_.empty()) painter->setHighLightRange(highlights_);
        return painter->drawTemplate(graphic->getExtension<SkiaContext>()->shared_from_this(),
                                     std::clamp<int64_t>(time, 0, INT_MAX));
    }

    bool hasAnima(int) const override { return true; }
    bool isDirty() const override { return dirty_; }
    void clean() override { dirty_ = false; }
    void clear() override { texts_.clear(); }

private:
    struct Text {
        int frameNumber;
        std::unique_ptr<SkTextPainter> painter;
    };
    std::vector<Text> texts_;
    std::map<int, UserParam> params_;  // by frame number
    std::vector<CharacterRange> highlights_;
    bool dirty_ = false;
};

}  // namespace

std::shared_ptr<SkiaTextApi> SkiaTextApi::createText() {
    return std::make_shared<SkiaTextImp>();
}

}  // namespace duzevuzuve
