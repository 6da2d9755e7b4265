#pragma once

#include <fstream>
#include <set>

#include "kestrom/effects/EffectHost.h"
#include "kestrom/source/SourceManager.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"
#include "tests/effects/EffectPictures.h"
#include "tests/support/TemporaryFile.h"

namespace duzevuzuve {

// Draws effects that bring pictures along.
class TemplatePictures : public EffectPictures {
protected:
    // What a timeline is to its effects.
    struct Host : EffectHost {
        double getTlVideoAspect() const override { return 1; }
        std::shared_ptr<SourceManager> getSourceManager() const override { return sources; }
        std::shared_ptr<Vlm::VlmFilter> loadVlmEffect(const std::string& path) override {
            return path.empty() ? nullptr : scenes.createFilter(path);
        }
        std::shared_ptr<EffectMusic> addMusic(const std::string& path, const AVTimeRange& trim,
                                              bool loop) override {
            return std::make_shared<Music>(*this, path, trim, loop);
        }

        struct Music : EffectMusic {
            Music(Host& host, const std::string& path, const AVTimeRange& trim, bool loop)
                : host(host), path(path), trim(trim), loop(loop) {
                host.music.insert(this);
            }
            ~Music() override { host.music.erase(this); }
            void setRange(const AVTimeRange& newRange) override { range = newRange; }

            Host& host;
            const std::string path;
            const AVTimeRange trim;
            const bool loop;
            AVTimeRange range;
        };
        std::set<Music*> music;  // what plays
        Vlm::VlmFilterCacheImplement scenes;
        const std::shared_ptr<CustomTaskThread> tasks = std::make_shared<CustomTaskThread>(true);
        const std::shared_ptr<SourceManager> sources =
            std::make_shared<SourceManager>(std::make_shared<StreamingStates>(), tasks);
    };

    // An empty folder for a package.
    static std::string folder(const std::string& name) {
        const std::string path = temporaryFile(name);
        std::filesystem::remove_all(path);
        std::filesystem::create_directories(path);
        return path;
    }
    // Writes (x, y) -> {r, g, b, a}; y = 0 is the top row.
    template <class Pixel>
    static void writePicture(const std::string& path, int width, int height, Pixel&& pixel) {
        platform::Image image{width, height, {}};
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const std::array<uint8_t, 4> p = pixel(x, y);
                image.rgba.insert(image.rgba.end(), p.begin(), p.end());
            }
        }
        ASSERT_TRUE(platform::writePng(path, image));
    }

    const std::shared_ptr<Host> host = std::make_shared<Host>();
};

}  // namespace duzevuzuve
