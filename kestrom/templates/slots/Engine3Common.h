#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/templates/scenes/Engine23Common.h"
#include "kestrom/templates/slots/TemplateFile.h"
#include "kestrom/text/animated/SkiaTextApi.h"

namespace Engine3 {

using namespace duzevuzuve;

// Templates of the third generation: a scene with numbered slots, for the user's pictures, films
// that the template brings along, colours and texts. A folder says all of that, or the app does.
class Engine3Common : public Engine23Common {
public:
    Engine3Common(std::shared_mutex& mutex, std::weak_ptr<EffectHost> host, EngineRole role)
        : Engine23Common(mutex, std::move(host), 3, role) {}

    // The app's thread. Takes the place of all that an earlier template was; a file that isn't one
    // changes nothing.
    void setConfigPath(const std::string& path);

    // Any thread, the rest as well.
    void setSlotInfo(EngineSlots slots);
    void setSolidSlotColor(int slot, const Eigen::Vector4f& color);
    bool hasUserSlots() const { return hasUserSlots_; }
    bool showsFilm() const override { return hasUserSlots(); }

    // The numbers that the template lets users turn. One of them may be its speed.
    int getUserParamsCount() const;
    // In the language of a code such as "zh-Hans", else in English.
    std::string getParamsTitle(int index, const std::string& language) const;
    void setUserEffectAdjust(int index, float value);
    void resetUserParams();

    // What the user wants otherwise of a text; they are counted from 0.
    void setTemplateTextParam(int text, const UserParam& param);

    void* QueryEngineInterface(std::string_view id) override {
        return id == "engine3common" ? this : Engine23Common::QueryEngineInterface(id);
    }

protected:
    static void addEngineProps(EffectDesc& desc) { addJsonProp(desc); }

    // The app's thread: the template's numbers for the effect itself.
    virtual void onConfigSet(const TemplateFile& file) {}
    virtual TextureLayout getTextLayout() const { return {}; }

    int64_t getDesignTime(int64_t t, int64_t duration) const override;
    bool drawScene(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                   int64_t designTime) override;
    void deleteEngGpuResource(Graphic* graphic) override;
    void onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) override;

    // Both under the effect's lock.
    TemplateFile file_;  // the last one
    std::map<int, UserParam> textParams_;

private:
    struct ShownSlot {
        EngineSlot slot;
        Material material;                  // of a built-in one
        std::shared_ptr<KGLTexture> color;  // of a solid one, while it is seen
        int text = -1;                      // of a text: its number in texts_
        std::shared_ptr<KGLRenderTarget> textPicture;
        uint64_t textVersion = 0;  // of what that shows
        TextureLayout textLayout;
    };
    uint32_t getSlotTexture(Graphic* graphic, ShownSlot& shown, int64_t designTime);
    void updateText(Graphic* graphic, ShownSlot& shown, int64_t designTime);

    std::atomic<bool> hasUserSlots_ = true;
    std::atomic<float> speed_ = 1;

    // Under the effect's lock.
    std::map<int, float> userParams_;
    std::map<int, Eigen::Vector4f> newColors_;  // of solid slots, for the next frame

    // The render thread's.
    std::vector<ShownSlot> slots_;
    std::shared_ptr<SkiaTextApi> texts_;
};

}  // namespace Engine3
