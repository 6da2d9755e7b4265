// What a scene costs: its first frame, and 2,000 particles at 720p beside one bare draw of the same
// squares. Each particle has values of its own, so a scene draws them one by one.

#include <GLES3/gl32.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <functional>
#include <random>

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/Graphic.h"
#include "kestrom/vfx/Engine2Graphic.h"
#include "kestrom/vfx/VlmFilter.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"
#include "tests/support/SceneWriter.h"
#include "tests/vfx/Scenes.h"

using namespace duzevuzuve;

namespace {

constexpr KGL::Extent2D kFrame{1280, 720};
constexpr int kParticles = 2000;
constexpr int kRounds = 60;

using Particles = std::vector<SceneFrame::Particle>;

// The seed is fixed, so each run draws the same squares. Angles go up to 6, nearly a full turn in
// radians. A size of 0.05 in a space 2 wide is 32 pixels across at 1280.
Particles scatter() {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> place(-1, 1), part(0, 1);
    Particles particles;
    for (int i = 0; i < kParticles; ++i) {
        particles.push_back({{place(random), place(random), 0},
                             6 * part(random),
                             0.05f,
                             {part(random), part(random), part(random), 1}});
    }
    return particles;
}

// Reads the colour in the vertex program and hands it on as a varying, for the row named "vertex".
// The vector stands left of the matrix, which has the same effect as multiplying by the transposed
// matrix from the left.
constexpr char kTintVertex[] =
    "#version 300 es\n"
    "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord;"
    "uniform mat4 hlslcc_mtx4x4unity_ObjectToWorld; uniform vec4 _Color; out vec2 uv; out vec4 "
    "tint;"
    "void main() { uv = texCoord; tint = _Color;"
    "  gl_Position = vec4(position, 1) * hlslcc_mtx4x4unity_ObjectToWorld; }";
constexpr char kTintFragment[] =
    "#version 300 es\n"
    "precision mediump float; in vec2 uv; in vec4 tint; uniform sampler2D _MainTex;"
    "out vec4 color; void main() { color = texture(_MainTex, uv) * tint; }";

// Of the processor's cores together, so that a busy machine changes little.
double milliseconds(const std::function<void()>& work) {
    const auto now = [] {
        timespec time{};
        // Counts the processor time of all threads, so time spent asleep is left out.
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return time.tv_sec * 1e3 + time.tv_nsec * 1e-6;
    };
    const double start = now();
    work();
    // Finishes the queued drawing inside the timed span. Without it, part of the cost would fall
    // into the next measurement.
    glFinish();
    return now() - start;
}

// All squares in one buffer, which is written anew for every frame, as particles move.
class BareDraw {
public:
    // Works out the corners once and sets up the program and buffers. It calls OpenGL directly, so
    // a context has to be current by then.
    explicit BareDraw(const Particles& particles) {
        constexpr float kCorners[4][2] = {
            {-0.5f, -0.5f}, {0.5f, -0.5f}, {0.5f, 0.5f}, {-0.5f, 0.5f}};
        std::vector<uint32_t> indices;
        for (const auto& [position, angle, size, color] : particles) {
            // Counted before this square's corners are added: the third square finds 64 floats, so
            // its corners begin at 8.
            const uint32_t first = vertices_.size() / kFloats;
            // Two triangles share the diagonal from corner 0 to corner 2, so four corners serve
            // six indices.
            for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) indices.push_back(first + corner);
            const float c = std::cos(angle) * size, s = std::sin(angle) * size;
            for (const auto& [x, y] : kCorners) {
                // The corner is turned and scaled about the particle's centre. Adding 0.5 takes
                // the corners from -0.5 and 0.5 to texture coordinates 0 and 1.
                vertices_.insert(vertices_.end(),
                                 {position.x() + c * x + s * y, position.y() - s * x + c * y,
                                  x + 0.5f, y + 0.5f, color[0], color[1], color[2], color[3]});
            }
        }
        const auto shader = [](GLenum type, const char* text) {
            const GLuint id = glCreateShader(type);
            glShaderSource(id, 1, &text, nullptr);
            glCompileShader(id);
            return id;
        };
        program_ = glCreateProgram();
        glAttachShader(program_, shader(GL_VERTEX_SHADER,
                                        "#version 300 es\n"
                                        "layout(location = 0) in vec4 vertex;"
                                        "layout(location = 1) in vec4 tint;"
                                        "out vec2 uv; out vec4 shade; void main() {"
                                        "  uv = vertex.zw; shade = tint;"
                                        "  gl_Position = vec4(vertex.xy, 0, 1); }"));
        glAttachShader(program_, shader(GL_FRAGMENT_SHADER,
                                        "#version 300 es\n"
                                        "precision mediump float; in vec2 uv; in vec4 shade;"
                                        "uniform sampler2D picture; out vec4 color;"
                                        "void main() { color = texture(picture, uv) * shade; }"));
        glLinkProgram(program_);
        glGenVertexArrays(1, &array_);
        // The vertex array remembers the index buffer and the attribute layout, so it has to be
        // bound before both are set.
        glBindVertexArray(array_);
        glGenBuffers(2, buffers_);
        glBindBuffer(GL_ARRAY_BUFFER, buffers_[0]);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[1]);
        // Uploaded once, since moving particles change the corners but not the way they are
        // joined.
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, indices.size() * 4, indices.data(), GL_STATIC_DRAW);
        for (const int attribute : {0, 1}) {
            glEnableVertexAttribArray(attribute);
            // A vertex takes 32 bytes: attribute 0 holds position and texture coordinates, and
            // attribute 1 holds the colour from byte 16 on.
            glVertexAttribPointer(attribute, 4, GL_FLOAT, GL_FALSE, kFloats * 4,
                                  reinterpret_cast<void*>(attribute * 16));
        }
        glBindVertexArray(0);
    }

    void draw(GLuint picture) {
        glUseProgram(program_);
        glBindVertexArray(array_);
        // The vertex array does not remember this binding, and the upload below goes to whatever
        // buffer is bound.
        glBindBuffer(GL_ARRAY_BUFFER, buffers_[0]);
        // Sends 2,000 squares of 4 corners with 8 floats, 256,000 bytes, in each frame. A new
        // store also spares the driver from waiting for an earlier draw that still reads the old
        // one.
        glBufferData(GL_ARRAY_BUFFER, vertices_.size() * 4, vertices_.data(), GL_STREAM_DRAW);
        glEnable(GL_BLEND);
        // Blends colours as already multiplied by their alpha. The alpha here is 1, so with an
        // opaque picture a square covers what lies below.
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        // The sampler keeps its default unit 0, so that unit has to be the active one here.
        glBindTexture(GL_TEXTURE_2D, picture);
        // The count comes from kParticles, not from the vector, so the constructor has to be given
        // exactly that many particles.
        glDrawElements(GL_TRIANGLES, kParticles * 6, GL_UNSIGNED_INT, nullptr);
        glBindVertexArray(0);
    }

private:
    // Both the corner count and the attribute stride rest on this number, so a new vertex value
    // has to change it as well.
    static constexpr int kFloats = 8;
    std::vector<float> vertices_;
    GLuint program_, array_, buffers_[2];
};

}  // namespace

int main() {
    Graphic graphic;
    auto surface = std::make_shared<CustomSurface>();
    surface->setContentSize(kFrame);
    graphic.attachSurface(surface);
    KGLGraphic* gpu = graphic.getKGLGraphic();
    const auto target = gpu->createRenderTarget(kFrame);
    Engine2Graphic api;
    api.setCanvasStdSize(kFrame);
    api.updateKGLGraphic(gpu);

    const std::string path = std::filesystem::temp_directory_path() / "bench.scene";
    // Each scene is written to the same path and replaces the one before. The filter draws through
    // api, which has to outlive it.
    const auto load = [&](const SceneWriter& scene) {
        const auto filter = Vlm::VlmFilterCacheImplement().createFilter(scene.write(path));
        filter->setGraphicApi(&api);
        return filter;
    };

    const auto party = load(partyScene());
    const auto drawParty = [&] { party->drawEEEngine(0, {}, target->getUniqueID()); };
    // Reads the file that load() has just written, so it has to come before the next scene
    // replaces it.
    const double reading = milliseconds([&] { Vlm::VFXScene scene(path); });
    // The two run from left to right: the first also pays for whatever is set up on first use, and
    // the second shows the steady cost.
    const double first = milliseconds(drawParty), next = milliseconds(drawParty);
    std::printf("a scene with canvases: %.2f ms to read, first frame %.2f ms, then %.2f ms\n",
                reading, first, next);

    const Particles particles = scatter();
    BareDraw bare(particles);
    const auto picture = gpu->createSolidColorTexture(-1, true);
    // The same particles are drawn twice, with the colour applied in a different program, to see
    // what each way costs.
    for (const auto& [stage, vertexText, fragmentText] :
         {std::tuple{"vertex", kTintVertex, kTintFragment},
          std::tuple{"fragment", kObjectVertex, kPictureFragment}}) {
        SceneWriter scene(1);
        // A single white pixel, so the colour of a square comes from its tint alone.
        const auto white = scene.addTexture(1, 1, 2, "\xff\xff\xff\xff");
        const auto spark =
            scene.addShader(vertexText, fragmentText, {{"_MainTex", SceneWriter::Texture2D}});
        scene.addFrame(SceneFrame().changeShader(spark, white).drawParticles(particles));
        const auto filter = load(scene);

        double engineTime = 1e9, bareTime = 1e9;
        const auto measure = [&](double& best, const std::function<void()>& draw) {
            // Clears before the clock starts, so both ways of drawing begin on the same black
            // target.
            gpu->clearRenderTargetColor(target.get(), {0, 0, 0, 1}, true);
            best = std::min(best, milliseconds(draw));
        };
        // The two take turns, and the least of 60 rounds is kept for each, so a busy moment hardly
        // moves the ratio.
        for (int round = 0; round < kRounds; ++round) {
            measure(engineTime, [&] { filter->drawEEEngine(0, {}, target->getUniqueID()); });
            measure(bareTime, [&] {
                // The bare draw sets no target of its own, so it runs inside drawInto(), with the
                // viewport set to the whole frame.
                gpu->drawInto(target.get(), [&](KGL::CommandBuffer& commands) {
                    commands.SetViewport({0, 0, kFrame.width, kFrame.height});
                    bare.draw(picture->getOpenGLTextureId());
                });
            });
        }
        std::printf(
            "%d particles, colour in the %s program: %.2f ms, one bare draw %.2f ms, "
            "ratio %.2f\n",
            kParticles, stage, engineTime, bareTime, engineTime / bareTime);
    }
    std::filesystem::remove(path);
    return 0;
}
