// What one 1080p frame costs on its way through the engine, beside the same passes as bare OpenGL
// calls: upload, conversion to RGB, one draw, and the way back to the encoder.

#include <GLES3/gl32.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <vector>

#include "kestrom/graphics/CpuPictureConverter.h"
#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/MediaTexture.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"

using namespace duzevuzuve;

namespace {

// Times the steps of one frame one by one, each in the engine and as plain OpenGL in the same
// context. The steps form a chain: the uploaded picture is converted into source, source is drawn
// into canvas, and canvas is read back; the bare side does the same with planes, target and copy.
// A step uses what the one before left behind, so they have to run in this order.
constexpr int kWidth = 1920;
constexpr int kHeight = 1080;

// The best of many rounds: what the step costs when nothing else runs.
double milliseconds(const std::function<void()>& step) {
    double best = 1e9;
    for (int i = 0; i < 30; ++i) {
        // Empties the queue before the clock starts, so that earlier work is not charged to this
        // step. The second glFinish brings the step's own GPU work into its time.
        glFinish();
        const auto start = std::chrono::steady_clock::now();
        step();
        glFinish();
        const std::chrono::duration<double, std::milli> cost =
            std::chrono::steady_clock::now() - start;
        best = std::min(best, cost.count());
    }
    return best;
}

void print(const char* step, const std::function<void()>& engine,
           const std::function<void()>& bare) {
    std::printf("%-12s %6.2f ms   bare %6.2f ms\n", step, milliseconds(engine), milliseconds(bare));
}

// Pairs the fragment shader with a vertex shader that needs no buffer. Vertices 0 to 3 give uv
// (0,0), (1,0), (0,1) and (1,1), a strip over the whole target; vertex 3 has 3 & 1 = 1 and 3 >> 1
// = 1 and lands at (1,1).
GLuint link(const char* fragmentShader) {
    const GLuint program = glCreateProgram();
    auto attach = [&](GLenum type, const char* source) {
        const GLuint shader = glCreateShader(type);
        glShaderSource(shader, 1, &source, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    };
    attach(GL_VERTEX_SHADER, R"(#version 300 es
out vec2 uv;
void main() {
    uv = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    gl_Position = vec4(uv * 2.0 - 1.0, 0.0, 1.0);
})");
    attach(GL_FRAGMENT_SHADER, fragmentShader);
    glLinkProgram(program);
    // Uniforms go to the program in use, so this has to come before the samplers are set.
    glUseProgram(program);
    // Sampler t0 reads unit 0, t1 unit 1 and t2 unit 2. A name that the shader lacks gives
    // location -1, which OpenGL ignores, so a shader with t0 alone works too.
    for (int slot = 0; slot < 3; ++slot) {
        const char name[] = {'t', char('0' + slot), 0};
        glUniform1i(glGetUniformLocation(program, name), slot);
    }
    return program;
}

GLuint texture(GLenum format, int width, int height) {
    GLuint name = 0;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexStorage2D(GL_TEXTURE_2D, 1, format, width, height);
    // There is a single level, so a filter without mipmaps fits; enlarging is linear by default.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    return name;
}

}  // namespace

int main() {
    auto surface = std::make_shared<CustomSurface>();
    surface->setContentSize({kWidth, kHeight});
    Graphic graphic;
    // Has to succeed before the first gl call below: those need a current context, and nothing
    // else here sets one up.
    if (!graphic.attachSurface(surface)) return 1;
    graphic.setCanvasSize({kWidth, kHeight});

    AVFramePtr frame = newAVFrame();
    frame->format = AV_PIX_FMT_YUV420P;
    frame->width = kWidth;
    frame->height = kHeight;
    // Takes its sizes from the three fields set above. Rows may come out longer than the picture
    // is wide.
    av_frame_get_buffer(frame.get(), 0);
    for (int plane = 0; plane < 3; ++plane) {
        // Covers whole rows with their padding; the two colour planes have half the rows, 540.
        const int bytes = frame->linesize[plane] * (plane ? kHeight / 2 : kHeight);
        for (int i = 0; i < bytes; ++i) frame->data[plane][i] = uint8_t(i * 7 + plane);
    }
    // The clone refers to the same pixel data, so both sides upload identical bytes.
    const Oriel::UxAVFrameImage image(av_frame_clone(frame.get()));

    MediaTexture picture;
    CpuPictureConverter converter;
    // The engine's conversion writes here and its draw reads from here.
    KGLRenderTarget* source = graphic.getCurrentTarget();
    const auto canvas = graphic.getCacheTarget();
    StandardPainter* painter = graphic.getStandardPainter();
    Yuv420PMediaConverter* readBack = graphic.getyuv420Converter(kWidth, kHeight);

    GLuint planes[3];
    for (int i = 0; i < 3; ++i) {
        planes[i] = texture(GL_R8, i ? kWidth / 2 : kWidth, i ? kHeight / 2 : kHeight);
    }
    const GLuint target = texture(GL_RGBA8, kWidth, kHeight);
    const GLuint copy = texture(GL_RGBA8, kWidth, kHeight);
    GLuint framebuffer = 0, vertices = 0;
    glGenFramebuffers(1, &framebuffer);
    glGenVertexArrays(1, &vertices);
    std::vector<uint8_t> pixels(size_t(kWidth) * kHeight * 4);

    // Sets all the state it needs on each call, because engine steps run in the same context in
    // between. The vertex array is unbound at the end so that later calls can't change it.
    auto drawInto = [&](GLuint destination, GLuint program) {
        glBindVertexArray(vertices);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, destination, 0);
        glViewport(0, 0, kWidth, kHeight);
        glUseProgram(program);
        glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
        glBindVertexArray(0);
    };
    // The matrix is written by columns, the weights of Y, U and V. Grey (0.5, 0.5, 0.5) stays
    // grey; raising V to 0.6 gives red 0.5 + 0.179 = 0.679 and green 0.5 - 0.053 = 0.447.
    const GLuint convert = link(R"(#version 300 es
precision highp float;
in vec2 uv;
uniform sampler2D t0, t1, t2;
out vec4 color;
void main() {
    vec3 yuv = vec3(texture(t0, uv).r, texture(t1, uv).r, texture(t2, uv).r) - 0.5;
    color = vec4(mat3(1.16, 1.16, 1.16, 0.0, -0.21, 2.11, 1.79, -0.53, 0.0) * yuv + 0.5, 1.0);
})");
    const GLuint show = link(R"(#version 300 es
precision highp float;
in vec2 uv;
uniform sampler2D t0;
out vec4 color;
void main() { color = texture(t0, uv); })");

    const auto bareUpload = [&] {
        for (int i = 0; i < 3; ++i) {
            glBindTexture(GL_TEXTURE_2D, planes[i]);
            // Tells OpenGL the real row length, so that padding is skipped. It counts pixels,
            // which are one byte each here, so linesize fits unchanged.
            glPixelStorei(GL_UNPACK_ROW_LENGTH, frame->linesize[i]);
            glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, i ? kWidth / 2 : kWidth,
                            i ? kHeight / 2 : kHeight, GL_RED, GL_UNSIGNED_BYTE, frame->data[i]);
        }
        // Back to the default: the setting belongs to the context and would otherwise distort
        // later uploads.
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    };
    const auto bareConversion = [&] {
        // Counts down so that unit 0 is the active one afterwards.
        for (int i = 2; i >= 0; --i) {
            glActiveTexture(GL_TEXTURE0 + i);
            glBindTexture(GL_TEXTURE_2D, planes[i]);
        }
        drawInto(target, convert);
    };
    // Comes first because the conversion below renders the picture that this fills.
    print(
        "upload", [&] { picture.update(image); }, bareUpload);
    print(
        "convert", [&] { picture.renderToTarget(&graphic, source, kOrientation0, false, false); },
        bareConversion);
    // What the engine does in place of both where the driver draws with the CPU.
    print(
        "both on CPU", [&] { converter.convert(image, kOrientation0, *source->colorTexture); },
        [&] {
            bareUpload();
            bareConversion();
        });
    print(
        "draw",
        [&] {
            painter->resetUniforms();
            painter->draw(graphic.getStandardVertexBuffer(), source->colorTexture.get(),
                          canvas.get(), nullptr, 0);
        },
        [&] {
            glActiveTexture(GL_TEXTURE0);
            // Holds the frame that bareConversion left there.
            glBindTexture(GL_TEXTURE_2D, target);
            drawInto(copy, show);
        });
    // The engine fetches a YUV frame from what its draw put into canvas; the bare side reads plain
    // RGBA, four bytes a pixel.
    print(
        "read back", [&] { readBack->getYuvFrame(canvas.get()); },
        [&] {
            // The last bare draw left copy attached to this framebuffer, so that is what gets
            // read.
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
            glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        });
}
