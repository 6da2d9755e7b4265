#include <algorithm>

#include "kestrom/vfx/VFXCommands.h"
#include "kestrom/vfx/VFXMatrices.h"

namespace Vlm {

// The tool that made the scene has moved the particles: each frame says where they are.
void drawParticleSystem(VFXSceneRenderer& scene, VFXMemoryStream& in) {
    static const std::string kMatrix = "hlslcc_mtx4x4unity_ObjectToWorld", kColor = "_Color";
    constexpr int kMostParticles = 1'000'000;

    const Eigen::Matrix4f system = in.readMatrix();
    const bool local = in.read<int32_t>() == 0;
    in.read<int32_t>();  // a mode that nothing depends on
    const int count = std::min(in.read<int32_t>(), kMostParticles);
    const auto shader = scene.currentShader;
    if (!shader) return;
    for (int i = 0; i < count; ++i) {
        const auto position = in.readVector<3>();
        const auto angle = in.read<float>(), size = in.read<float>();
        const auto color = in.readVector<4>();
        if (!in.ok()) return;
        shader->setParameter(kMatrix,
                             particleMatrix(position, angle, size, local ? &system : nullptr));
        shader->setParameter(kColor, color);
        scene.getRenderer().drawMesh(scene.particleSquare, shader);
    }
}

}  // namespace Vlm
