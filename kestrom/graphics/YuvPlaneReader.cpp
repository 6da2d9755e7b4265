#include "kestrom/graphics/YuvPlaneReader.h"

#include "kestrom/graphics/Graphic.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace duzevuzuve {

namespace {

// BT.601 in limited range.
const Eigen::Vector4f kCoefficients[] = {{0.256788f, 0.504129f, 0.0979059f, 16 / 255.f},
                                         {-0.148223f, -0.290993f, 0.439216f, 128 / 255.f},
                                         {0.439216f, -0.367788f, -0.0714274f, 128 / 255.f}};

}  // namespace

Yuv420PlaneMediaDrawer::Yuv420PlaneMediaDrawer()
    : FullFramePainter(R"(
precision highp float;
uniform sampler2D tex;
uniform vec4 coeffs;
uniform vec2 xUnit;
varying vec2 uv;

float plane(float offset) {
    return dot(texture2D(tex, uv + offset * xUnit).rgb, coeffs.rgb) + coeffs.a;
}

void main() { gl_FragColor = vec4(plane(-1.5), plane(-0.5), plane(0.5), plane(1.5)); }
)") {
    uniforms_.addUniformValue("tex", &tex_);
    uniforms_.addUniformValue("coeffs", &coeffs);
    uniforms_.addUniformValue("xUnit", &xUnit);
}

YuvPlaneReader::~YuvPlaneReader() {
    for (uint32_t buffer : buffers_) {
        if (buffer != 0) KGL::GLStateManager::DeleteBuffer(buffer);
    }
}

int YuvPlaneReader::begin(KGLTexture* picture) {
    KGLGraphic* gpu = graphic_.getKGLGraphic();
    if (!half_) half_ = gpu->createRenderTarget({size_.width / 2, size_.height / 2});
    graphic_.drawUnchanged(picture, half_.get());  // each pixel the mean of four

    const int buffer = next_;
    next_ = 1 - next_;
    KGL::GLStateManager& state = *KGL::GLStateManager::Get();
    if (buffers_[buffer] == 0) {
        KGL_CHECK(glGenBuffers(1, &buffers_[buffer]));
        state.BindBuffer(KGL::GLBufferTarget::PixelPack, buffers_[buffer]);
        KGL_CHECK(glBufferData(GL_PIXEL_PACK_BUFFER, size_.width * size_.height * 3 / 2, nullptr,
                               GL_STREAM_READ));
    }

    uintptr_t offset = 0;
    for (int i = 0; i < 3; ++i) {
        KGLTexture* source = i == 0 ? picture : half_->colorTexture.get();
        const KGL::Extent2D packed{source->size.width / 4, source->size.height};
        if (!planes_[i]) planes_[i] = gpu->createRenderTarget(packed);
        painter_.coeffs = kCoefficients[i];
        painter_.xUnit = Eigen::Vector2f(1.f / source->size.width, 0);
        // Frames begin with their top row, targets with the bottom one.
        painter_.draw(graphic_.getStandardVertexBuffer({.flip = true}), source, planes_[i].get(),
                      nullptr, 0);
        gpu->drawInto(planes_[i].get(), [&](KGL::CommandBuffer&) {
            state.BindBuffer(KGL::GLBufferTarget::PixelPack, buffers_[buffer]);
            KGL_CHECK(glReadPixels(0, 0, packed.width, packed.height, GL_RGBA, GL_UNSIGNED_BYTE,
                                   reinterpret_cast<void*>(offset)));
        });
        offset += uintptr_t(packed.width) * packed.height * 4;
    }
    state.BindBuffer(KGL::GLBufferTarget::PixelPack, 0);
    return buffer;
}

AVFramePtr YuvPlaneReader::finish(int buffer, FramePool& pool) {
    AVFramePtr frame = pool.newFrame(AV_PIX_FMT_YUV420P, size_);
    if (!frame) return nullptr;
    KGL::GLStateManager& state = *KGL::GLStateManager::Get();
    state.BindBuffer(KGL::GLBufferTarget::PixelPack, buffers_[buffer]);
    const void* bytes = nullptr;
    KGL_CHECK(bytes = glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, size_.width * size_.height * 3 / 2,
                                       GL_MAP_READ_BIT));
    if (bytes) {
        const int width = int(size_.width), height = int(size_.height);
        uint8_t* planes[4];
        int strides[4];
        av_image_fill_arrays(planes, strides, static_cast<const uint8_t*>(bytes),
                             AV_PIX_FMT_YUV420P, width, height, 1);
        av_image_copy(frame->data, frame->linesize, const_cast<const uint8_t**>(planes), strides,
                      AV_PIX_FMT_YUV420P, width, height);
        KGL_CHECK(glUnmapBuffer(GL_PIXEL_PACK_BUFFER));
    }
    state.BindBuffer(KGL::GLBufferTarget::PixelPack, 0);
    return bytes ? std::move(frame) : nullptr;
}

}  // namespace duzevuzuve
