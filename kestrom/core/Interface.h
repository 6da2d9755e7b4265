#pragma once

#include <cstdint>

namespace KGL {

// What an object of the GPU layer can be asked to be.
enum InterfaceID : int32_t {
    kInterface = 0,
    kDisplay = 1,
    kRenderSystem = 2,
    kRenderSystemChild = 3,
    kBuffer = 4,
    kCommandBuffer = 6,
    kCommandQueue = 7,
    kFence = 8,
    kPipelineLayout = 9,
    kPipelineState = 10,
    kQueryHeap = 11,
    kRenderPass = 12,
    kRenderTarget = 13,
    kRenderContext = 14,
    kResource = 15,
    kResourceHeap = 16,
    kSampler = 17,
    kShader = 18,
    kShaderProgram = 19,
    kTexture = 20,
    kSurface = 21,
    kCanvas = 22,
    kCanvasEventListener = 23,
    kWindow = 24,
    kWindowEventListener = 25,
    kInput = 26,
    kTimer = 27,
};

// Root of the GPU layer's interfaces.
class Interface {
public:
    virtual ~Interface() = default;
    virtual bool IsInstanceOf(int id) const { return id == kInterface; }
};

// Adds one id to those of its base, so that each interface names only itself:
//     class Texture : public Identified<kTexture, Resource> { ... };
template <InterfaceID Id, class Base>
class Identified : public Base {
public:
    using Base::Base;
    bool IsInstanceOf(int id) const override { return id == Id || Base::IsInstanceOf(id); }
};

}  // namespace KGL
