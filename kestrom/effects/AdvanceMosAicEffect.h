#pragma once

#include <memory>
#include <string>

#include "kestrom/core/Snapshot.h"
#include "kestrom/effects/FrameMesh.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/graphics/TargetStores.h"

namespace duzevuzuve {

// Where something is in a clip's media: a mesh file, and the part of the media's time, in us, that
// it speaks of. Its own times begin with that part unless they are absolute.
struct AdvMosaicMeshConfig {
    std::string path;
    int64_t begin = 0;
    int64_t end = INT64_MAX;
    bool absPts = false;
    // Where the media is that film played backwards: its length in us.
    int64_t reversedLength = 0;
};

// "advancemosaic": another effect, which shows only where a mesh file says, for instance on a face
// that moves.
class AdvanceMosAicEffect : public VideoEffect {
public:
    explicit AdvanceMosAicEffect(std::weak_ptr<EffectHost> host);

    // Any thread. Makes the effect that covers, in place of an earlier one; null for a type that
    // doesn't exist.
    std::shared_ptr<VideoEffect> createMosaic(const std::string& type);
    void setMeshConfig(const AdvMosaicMeshConfig& config);
    // What is covered at a time of the media, from 0 to 1 across the picture, y downwards; -1 on
    // all sides where nothing is.
    mesh::Rect getMosaicArea(int64_t time) const;

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool doesEffectWork(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    bool somethingDirty() override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    struct Setting {
        AdvMosaicMeshConfig config;
        std::shared_ptr<mesh::FrameMeshReader> reader;
        std::shared_ptr<VideoEffect> mosaic;

        mesh::Frame getFrame(int64_t time) const;
    };
    class MixPainter;

    void drawMask(Graphic* graphic, const mesh::Frame& frame, KGLRenderTarget* mask);
    KGLVertexBuffer* checkVertexBuffer(Graphic* graphic, const mesh::Mesh& mesh);

    Snapshot<Setting> setting_;

    // The render thread's.
    std::shared_ptr<VideoEffect> drawn_;  // the mosaic of the last frame
    BackupTargetStore maskStore_;
    BackupTargetStore mosaicStore_;
    std::shared_ptr<KGLVertexBuffer> vertices_;  // has room for the largest mesh so far
    std::shared_ptr<MixPainter> painter_;
};

}  // namespace duzevuzuve
