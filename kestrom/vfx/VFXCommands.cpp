/*
 * Carries out the numbered commands of a scene. findCommand answers the function for a number, and
 * the function reads its own arguments from the stream and acts on the scene renderer. The
 * commands share currentShader: changeShader sets it, and meshes, image slots and canvas slots
 * that come later use it. Arguments count only if the stream is still good after reading them.
 */
#include "kestrom/vfx/VFXCommands.h"

#include "kestrom/core/FFmpeg.h"

namespace Vlm {
namespace {

void drawMesh(VFXSceneRenderer& scene, VFXMemoryStream& in) {
    const auto mesh = scene.getScene().getObject<VFXMesh>(in.read<uint64_t>());
    if (in.ok() && mesh && scene.currentShader) {
        scene.getRenderer().drawMesh(mesh, scene.currentShader);
    }
}

void changeShader(VFXSceneRenderer& scene, VFXMemoryStream& in) {
    const auto id = in.read<uint64_t>();
    const auto shader = in.ok() ? scene.getShader(id) : nullptr;
    if (!shader) return;
    const auto declared = scene.getScene().getObject<VFXShaderData>(id);
    // The values have no names in the stream; they follow in the order of the declaration. Each
    // has to be read, even one that isn't used, or the next would start at the wrong place.
    for (const auto& [name, type] : declared->parameters) {
        VFXValue value;
        switch (type) {
            case VFXParameterType::Float:
                value = in.read<float>();
                break;
            case VFXParameterType::Float2:
                value = in.readVector<2>();
                break;
            case VFXParameterType::Float3:
                value = in.readVector<3>();
                break;
            case VFXParameterType::Float4:
            case VFXParameterType::Color:
                value = in.readVector<4>();
                break;
            case VFXParameterType::Matrix4x4:
                value = in.readMatrix();
                break;
            case VFXParameterType::Texture2D:
                value = scene.getBitmap(in.read<uint64_t>());
                break;
        }
        // When the stream ends too early, the values read so far stay set, but the current shader
        // remains the one before.
        if (!in.ok()) return;
        const auto* bitmap = std::get_if<std::shared_ptr<VFXBitmap>>(&value);
        // A picture that isn't found leaves the parameter as it was. Values of other types are
        // always set.
        if (!bitmap || *bitmap) shader->setParameter(name, std::move(value));
    }
    scene.currentShader = shader;
}

void beginCanvas(VFXSceneRenderer& scene, VFXMemoryStream& in) {
    const auto id = in.read<uint64_t>();
    const auto width = in.read<uint32_t>(), height = in.read<uint32_t>();
    const auto background = in.readVector<4>();
    if (!in.ok()) return;
    const auto canvas = scene.createCanvasIfNeed(id, {width, height});
    // Written at every begin, so that this command's size and background hold, whatever the canvas
    // had before.
    canvas->size = {width, height};
    canvas->background = background;
    scene.getRenderer().CanvasBegin(canvas);
}

// Takes nothing from the stream; the parameter is there to fit the table of commands.
void endCanvas(VFXSceneRenderer& scene, VFXMemoryStream&) {
    scene.getRenderer().CanvasEnd();
}

void setBitmap(VFXSceneRenderer& scene, const std::string& name,
               const std::shared_ptr<VFXBitmap>& bitmap) {
    // The picture goes to the current shader only, so this does nothing before the first
    // changeShader.
    if (scene.currentShader) scene.currentShader->setParameter(name, bitmap);
}

void imageSlot(VFXSceneRenderer& scene, VFXMemoryStream& in) {
    const auto slot = in.read<int32_t>();
    const std::string name = in.readString();
    if (!in.ok()) return;
    // Returns here when the slot is filled, so the message below is just for empty ones.
    if (const auto bitmap = scene.getImageSlot(slot)) return setBitmap(scene, name, bitmap);
    // Below 0 are places that no host fills.
    av_log(nullptr, slot < 0 ? AV_LOG_DEBUG : AV_LOG_INFO, "NullImageSlot: id = %d\n", slot);
}

void canvasSlot(VFXSceneRenderer& scene, VFXMemoryStream& in) {
    const auto id = in.read<uint64_t>();
    const std::string name = in.readString();
    if (!in.ok()) return;
    // The program reads the colour picture of the canvas, so what was drawn there before can go
    // into the next draw.
    if (const auto canvas = scene.getCanvas(id)) return setBitmap(scene, name, canvas->colorBitmap);
    av_log(nullptr, AV_LOG_INFO, "NullCanvasSlot: id = %llu\n", (unsigned long long)id);
}

}  // namespace

VFXCommand findCommand(uint64_t type) {
    // The place in the table is the number in the scene file: 1 is drawMesh, 4 endCanvas, 8
    // drawTextFx. New commands belong at the end, as one put in between would shift the others.
    static constexpr VFXCommand kCommands[] = {nullptr,     drawMesh,           changeShader,
                                               beginCanvas, endCanvas,          imageSlot,
                                               canvasSlot,  drawParticleSystem, drawTextFx};
    // Number 0 and those from 9 on give null, which the caller has to check before the call.
    return type < std::size(kCommands) ? kCommands[type] : nullptr;
}

}  // namespace Vlm
