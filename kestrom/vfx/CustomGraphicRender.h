#pragma once

#include "kestrom/vfx/VFXRendererBase.h"
#include "kestrom/vfx/VlmGraphicApi.h"

namespace Vlm {

// Draws what a scene asks for through a graphic interface: brings its things to the GPU at their
// first use, and joins draws that differ in nothing but values.
class CustomGraphicRender : public VFXRendererBase {
public:
    void setGraphicApi(VlmGraphicApi* api) { api_ = api; }  // null: nothing is drawn
    // Where the next frame goes.
    void setFinalTarget(uint32_t target) { finalTarget_ = target; }
    void setClientMatrix(const Eigen::Matrix4f& matrix) { clientMatrix_ = matrix; }
    void setUserParams(int index, float value);

    void loadBitmap(VFXBitmap& bitmap, const VFXTextureData& data,
                    const std::vector<uint8_t>& pixels) override;
    void drawMesh(const std::shared_ptr<const VFXMesh>& mesh,
                  const std::shared_ptr<VFXShader>& shader) override;
    void finishFrame() override;

protected:
    void activeCanvas(VFXCanvas& canvas) override;
    void deactiveCanvas(VFXCanvas& canvas) override;

private:
    // False when something that it takes is missing.
    bool beginDraw(const std::shared_ptr<const VFXMesh>& mesh,
                   const std::shared_ptr<VFXShader>& shader);
    void endDraw();
    void clearOnce(VFXCanvas& canvas);

    // Each answers the handle, 0 for what can't be made.
    uint32_t checkMesh(const VFXMesh& mesh);
    uint32_t checkShader(const VFXShader& shader, const VlmPipelineState& state);
    void setParameter(const std::string& name, const VFXValue& value, int place);

    VlmGraphicApi* api_ = nullptr;
    uint32_t finalTarget_ = 0;
    Eigen::Matrix4f clientMatrix_ = Eigen::Matrix4f::Identity();
    Eigen::Vector<float, 16> userParams_ = Eigen::Vector<float, 16>::Zero();

    // The draw that goes on; null for none.
    std::shared_ptr<const VFXMesh> mesh_;
    std::shared_ptr<VFXShader> shader_;
    VFXCanvas* canvas_ = nullptr;
};

// How a program meets what is in the target, from the numbered states of a scene file.
VlmPipelineState getRenderState(const std::map<int, uint8_t>& states);

}  // namespace Vlm
