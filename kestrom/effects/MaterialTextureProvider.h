#pragma once

#include "kestrom/effects/AutoVideoFrameGpuLoader.h"
#include "kestrom/graphics/ReLayoutAlphaPainter.h"

namespace duzevuzuve {

struct MaterialConfig {
    bool loop = false;
    MediaTexLayoutMode layout = MediaTexLayoutMode::plain;
    AVTimeRange trim;
    bool premultiplied = false;
    bool keepResolution = false;  // instead of decoding no larger than the canvas
    bool softDecode = false;
    int decoderThreads = 0;
};

// The pictures and videos of a template, as the programs of its scene expect them: with straight
// alpha, unlike the engine's other pictures. Those that carry their alpha as a second picture come
// out as one with an alpha channel.
class MaterialTextureProvider : public AutoVideoFrameGpuLoader {
public:
    // Null when the file can't be played.
    static std::shared_ptr<MaterialTextureProvider> createMaterialTextureLoader(
        const std::weak_ptr<EffectHost>& host, const std::string& path, SourceType type,
        const MaterialConfig& config);

    MaterialTextureProvider(std::shared_ptr<Source> source, const MaterialConfig& config);

protected:
    void processFrame(VideoCommRenderEnv& env, KGLTexture* frame) override;

private:
    const MaterialConfig config_;
};

}  // namespace duzevuzuve
