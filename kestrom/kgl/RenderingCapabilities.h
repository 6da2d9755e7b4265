/*
 * Plain data in which a render system states what it is and what it can do. Features start as
 * false and most limits as zero, so whatever is not filled in reads as unsupported. Code that
 * creates objects can then refuse a request by looking here first.
 */
#pragma once

#include <array>
#include <string>
#include <vector>

#include "kestrom/kgl/Format.h"

namespace KGL {

struct RendererInfo {
    std::string rendererName;
    std::string deviceName;
    std::string vendorName;
    std::string shadingLanguageName;
    std::vector<std::string> extensionNames;
};

enum class ScreenOrigin : uint32_t { LowerLeft, UpperLeft };
enum class ClippingRange : uint32_t { MinusOneToOne, ZeroToOne };

// Family in the upper 16 bits, version in the lower.
enum class ShadingLanguage : uint32_t {
    // The family bits alone. ESSL | 300 gives 0x2012C: the low 16 bits return the version, and
    // within the family a later version compares greater.
    ESSL = 0x20000,
    ESSL_100 = ESSL | 100,
    ESSL_300 = ESSL | 300,
    ESSL_310 = ESSL | 310,
    ESSL_320 = ESSL | 320,
};

// What object creation checks before it asks the driver.
struct RenderingFeatures {
    bool hasRenderTargets = false;
    bool has3DTextures = false;
    bool hasCubeTextures = false;
    bool hasArrayTextures = false;
    bool hasCubeArrayTextures = false;
    bool hasMultiSampleTextures = false;
    bool hasSamplers = false;
    bool hasGeometryShaders = false;
    bool hasTessellationShaders = false;
    bool hasComputeShaders = false;
};

struct RenderingLimits {
    // Equal ends mean that only lines of width 1 can be drawn.
    std::array<float, 2> lineWidthRange{1, 1};
    uint32_t maxTextureArrayLayers = 0;
    uint32_t maxColorAttachments = 0;
    uint32_t maxViewports = 0;
    std::array<uint32_t, 2> maxViewportSize{};
    uint64_t maxBufferSize = 0;
    uint64_t maxConstantBufferSize = 0;
    uint64_t minConstantBufferAlignment = 0;
};

struct RenderingCapabilities {
    // This default and the next differ from OpenGL's own conventions, a lower-left origin and clip
    // depth from -1 to 1.
    ScreenOrigin screenOrigin = ScreenOrigin::UpperLeft;
    ClippingRange clippingRange = ClippingRange::ZeroToOne;
    std::vector<ShadingLanguage> shadingLanguages;
    std::vector<Format> textureFormats;
    RenderingFeatures features;
    RenderingLimits limits;
};

}  // namespace KGL
