/*
 * Gives effects the host interface they ask for sources, filters and music, without a real
 * timeline behind it. Sources and filters come from the program's own classes, while a piece of
 * music only records what it was told. Each Music enters itself in the host's set when made and
 * leaves it when destroyed, so a test can see what is alive.
 */
#pragma once

#include <set>

#include "kestrom/effects/EffectHost.h"
#include "kestrom/source/SourceManager.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"

namespace duzevuzuve {

// What a timeline is to its effects.
struct TemplateHost : EffectHost {
    double getTlVideoAspect() const override { return 1; }
    std::shared_ptr<SourceManager> getSourceManager() const override { return sources; }
    std::shared_ptr<Vlm::VlmFilter> loadVlmEffect(const std::string& path) override {
        return path.empty() ? nullptr : scenes.createFilter(path);
    }
    std::shared_ptr<EffectMusic> addMusic(const std::string& path, const AVTimeRange& trim,
                                          bool loop,
                                          std::weak_ptr<const EffectManager> /*holder*/) override {
        return std::make_shared<Music>(*this, path, trim, loop);
    }

    struct Music : EffectMusic {
        Music(TemplateHost& host, const std::string& path, const AVTimeRange& trim, bool loop)
            : host(host), path(path), trim(trim), loop(loop) {
            host.music.insert(this);
        }
        ~Music() override { host.music.erase(this); }
        void setRange(const AVTimeRange& newRange) override { range = newRange; }
        void setMuted(bool mute) override { muted = mute; }

        // A reference, used again by the destructor, so the host must outlive each Music it handed
        // out.
        TemplateHost& host;
        const std::string path;
        const AVTimeRange trim;
        const bool loop;
        AVTimeRange range;
        bool muted = false;
    };
    std::set<Music*> music;  // what plays
    Vlm::VlmFilterCacheImplement scenes;
    // Must stay above sources, whose initializer takes it: members are initialized in the order of
    // declaration.
    const std::shared_ptr<CustomTaskThread> tasks = std::make_shared<CustomTaskThread>(true);
    const std::shared_ptr<SourceManager> sources =
        std::make_shared<SourceManager>(std::make_shared<StreamingStates>(), tasks);
};

}  // namespace duzevuzuve
