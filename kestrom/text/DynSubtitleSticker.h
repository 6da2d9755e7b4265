#pragma once

#include "kestrom/text/VideoSubtitleSticker.h"

namespace duzevuzuve {

// "dynsubtitle": a caption that crosses the frame, from outside one edge to outside the other.
class DynSubtitleSticker : public VideoSubtitleSticker {
public:
    explicit DynSubtitleSticker(std::weak_ptr<EffectHost> host);

    Eigen::Vector3f getAffineTranslate(const VideoCommRenderEnv& env, int64_t t,
                                       int64_t parentDur) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;

private:
    enum Direction { kLeftwards, kRightwards, kUpwards, kDownwards };

    int direction_ = kRightwards;
    double speed_ = 0.5;  // frame widths or heights a second
    bool loop_ = false;
    // Instead of a speed: one crossing in the caption's time, from and to places that these move
    // towards the middle.
    bool fitToDuration_ = false;
    Eigen::Vector3f enterOffset_{0, 0, 0};
    Eigen::Vector3f leaveOffset_{0, 0, 0};
};

}  // namespace duzevuzuve
