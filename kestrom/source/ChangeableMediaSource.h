#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <shared_mutex>
#include <string>

#include "kestrom/core/UniqueIdHelper.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/media/clip/SourceVideoRenderTarget.h"
#include "kestrom/source/Source.h"
#include "kestrom/source/SourceManager.h"

namespace duzevuzuve {

class VideoSourceAndTargetSwapTask;

// A clip's media, which can be exchanged while it plays: the settings stay here and are given to
// every source that a new path brings. Callable from any thread.
class ChangeableMediaSource {
public:
    explicit ChangeableMediaSource(std::weak_ptr<SourceManager> manager);

    uint32_t getId() const { return id_.GetID(); }

    // True when the media changed, even if the new path can't be played. The same path is looked at
    // again when its file was saved anew.
    bool setSrcPath(const std::string& path, SourceType type);
    std::string getSrcPath() const;
    SourceType getSrcType() const;
    SourceRawAttribute getRawAttribute() const;
    std::shared_ptr<Source> getSource() const;

    // Changes how the media plays: changeSettings([](auto& settings) { settings.loop = true; })
    void changeSettings(const std::function<void(SourceSettingAttribute&)>& change);
    void setFadeDur(const AudioFadeAttribute& fade);
    void setVolume(float volume);
    void setDecMode(bool soft);

    SourceSettingAttribute getSettingAttr() const;
    float getVolume() const;
    AudioFadeAttribute getFadeDur() const;
    bool isSoftDecode() const;
    int64_t getRealDuration() const;
    int64_t getRawPts(int64_t clipTime) const;
    int64_t getRealPts(int64_t rawTime) const;

    void setParentRange(int64_t start, int64_t end);
    void setParentRange(const AVTimeRange& range);
    void seek(const PlayPeriod& period, bool deferred);
    void deactive();

    std::shared_ptr<SourceAudioRender> getAudioRender() const;
    // Render thread. With a target, pictures of an earlier media are taken out of it.
    std::shared_ptr<SourceVideoRender> getVideoRender(SourceVideoRenderTarget* target);

    // Gives a new object these settings; it has no media until it gets a path.
    void dupSetting(ChangeableMediaSource& copy) const;
    // Exchanges the media of two clips with all settings. The pictures they show follow on the
    // render thread.
    static void switchContent(ChangeableMediaSource& a,
                              const std::shared_ptr<SourceVideoRenderTarget>& targetOfA,
                              ChangeableMediaSource& b,
                              const std::shared_ptr<SourceVideoRenderTarget>& targetOfB);

private:
    struct MediaSourceAttributes {
        std::string path;
        std::string version;  // the path's fileVersion() when it was opened
        SourceType type = kSourceNone;
        SourceRawAttribute raw;
        SourceSettingAttribute settings;
        float volume = 1.0F;
        AudioFadeAttribute fade;
        bool softDecode = false;
    };

    void countSoundEdit() const;

    KGL::UniqueIdHelper<ChangeableMediaSource> id_;
    const std::weak_ptr<SourceManager> manager_;
    mutable std::shared_mutex lock_;
    MediaSourceAttributes attributes_;
    std::shared_ptr<Source> source_;
    std::shared_ptr<VideoSourceAndTargetSwapTask> swapTask_;
};

}  // namespace duzevuzuve
