/*
 * Asks the current OpenGL ES context what it supports and reports it in the renderer's own terms.
 * GLQueryRenderingCaps reads the version first, because shading languages and several features
 * follow from it alone, and then queries limits and compressed formats. QueryExtensions stands
 * apart and collects the extension names. A context must be current on the calling thread for
 * either.
 */
#include "kestrom/kgl/gles/GLCapabilities.h"

#include <limits>

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

namespace {

GLint getInt(GLenum parameter) {
    // Starts at 0, so that a query which writes nothing does not yield garbage.
    GLint value = 0;
    KGL_CHECK(glGetIntegerv(parameter, &value));
    return value;
}

// 320 for OpenGL ES 3.2.
int getVersion() {
    return getInt(GL_MAJOR_VERSION) * 100 + getInt(GL_MINOR_VERSION) * 10;
}

std::vector<ShadingLanguage> shadingLanguages(int version) {
    std::vector<ShadingLanguage> languages{ShadingLanguage::ESSL};
    // The low 16 bits of each language are compared with the version: at version 310, one with 320
    // there is left out. The general ESSL entry is listed regardless.
    for (const auto language : {ShadingLanguage::ESSL_100, ShadingLanguage::ESSL_300,
                                ShadingLanguage::ESSL_310, ShadingLanguage::ESSL_320})
        if ((int(language) & 0xFFFF) <= version) languages.push_back(language);
    return languages;
}

std::vector<Format> compressedFormats() {
    // OpenGL writes as many codes as it reported, so the vector must have that size before the
    // second query.
    std::vector<GLint> codes(std::size_t(getInt(GL_NUM_COMPRESSED_TEXTURE_FORMATS)));
    if (!codes.empty()) KGL_CHECK(glGetIntegerv(GL_COMPRESSED_TEXTURE_FORMATS, codes.data()));
    std::vector<Format> formats;
    for (const GLint code : codes) {
        const Format format = GLTypes::UnmapFormat(GLenum(code));
        // Codes without a counterpart among the formats are dropped, so the result may be shorter
        // than OpenGL's list.
        if (format != Format::Undefined) formats.push_back(format);
    }
    return formats;
}

}  // namespace

std::set<std::string> QueryExtensions() {
    std::set<std::string> names;
    const GLint count = getInt(GL_NUM_EXTENSIONS);
    for (GLint i = 0; i < count; ++i) {
        const GLubyte* name = nullptr;
        KGL_CHECK(name = glGetStringi(GL_EXTENSIONS, GLuint(i)));
        // A string cannot be built from null.
        if (!name) continue;
        // The set sorts the names and drops duplicates; the log prints the stored copy.
        const auto inserted = names.insert(reinterpret_cast<const char*>(name)).first;
        Log::kgl_log(32, "QueryExtensions : %s\n", inserted->c_str());
    }
    return names;
}

RenderingCapabilities GLQueryRenderingCaps() {
    const int version = getVersion();
    RenderingCapabilities caps;
    caps.screenOrigin = ScreenOrigin::LowerLeft;
    caps.clippingRange = ClippingRange::MinusOneToOne;
    caps.shadingLanguages = shadingLanguages(version);
    caps.textureFormats = compressedFormats();
    caps.features = {
        .hasRenderTargets = true,
        .has3DTextures = true,
        .hasCubeTextures = true,
        .hasArrayTextures = true,
        .hasCubeArrayTextures = version >= 320,
        .hasMultiSampleTextures = version >= 310,
        .hasSamplers = true,
        .hasGeometryShaders = version >= 320,
        .hasTessellationShaders = version >= 320,
        .hasComputeShaders = version >= 310,
    };

    // This query writes two values, width and height, which getInt has no room for.
    GLint viewportSize[2] = {};
    KGL_CHECK(glGetIntegerv(GL_MAX_VIEWPORT_DIMS, viewportSize));
    caps.limits.maxTextureArrayLayers = uint32_t(getInt(GL_MAX_ARRAY_TEXTURE_LAYERS));
    caps.limits.maxColorAttachments = uint32_t(getInt(GL_MAX_DRAW_BUFFERS));
    caps.limits.maxViewports = 1;
    caps.limits.maxViewportSize = {uint32_t(viewportSize[0]), uint32_t(viewportSize[1])};
    // Not queried: this is the largest size that a signed 64-bit integer can express.
    caps.limits.maxBufferSize = uint64_t(std::numeric_limits<int64_t>::max());
    caps.limits.maxConstantBufferSize = uint64_t(getInt(GL_MAX_UNIFORM_BLOCK_SIZE));
    caps.limits.minConstantBufferAlignment = uint64_t(getInt(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT));

    Log::kgl_log(32, "GetGLESVersion = %d\n", version);
    return caps;
}

}  // namespace KGL
