#include "kestrom/templates/scenes/Engine2SubtitleSticker.h"
#include "kestrom/templates/slots/VideoEngine3Effect.h"
#include "tests/support/SceneWriter.h"
#include "tests/templates/TemplatePictures.h"

using namespace duzevuzuve;

namespace {

constexpr char kVertex[] =
    "#version 300 es\n"
    "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord; out vec2 uv;"
    "void main() { uv = texCoord; gl_Position = vec4(position, 1); }";

class SceneTemplateTest : public TemplatePictures {
protected:
    // Four seconds that tell the time: each tenth is brighter by 5.
    static std::string clockScene() {
        SceneWriter scene(10);
        const auto square = scene.addSquare();
        const auto shader = scene.addShader(kVertex,
                                            "#version 300 es\n"
                                            "precision highp float; uniform float time;"
                                            "out vec4 color;"
                                            "void main() { color = vec4(vec3(time), 1); }",
                                            {{"time", SceneWriter::Float}});
        for (int i = 0; i < 40; ++i)
            scene.addFrame(SceneFrame().changeShader(shader, i * 5 / 255.f).drawMesh(square));
        return scene.write(temporaryFile("clock.videofx"));
    }
    // The scene's time in tenths of a second.
    int timeAt(VideoEffect& effect, int64_t t) {
        draw(effect, film_.get(), t);
        return (value(5, 5, 0) + 1) / 5;
    }

    void SetUp() override {
        TemplatePictures::SetUp();
        film_ = plain({255, 0, 0, 255});
    }
    std::shared_ptr<KGLTexture> film_;
};

}  // namespace

// Effects here are two seconds long.
TEST_F(SceneTemplateTest, PlaysInTheTemplatesTime) {
    struct Case {
        int64_t duration, start, end, mode;
        std::map<int64_t, int> times;  // tenths of a second, of the effect and of the scene
    };
    for (const Case& c : {
             Case{4'000'000, 0, INT64_MAX, kPlayStretched, {{0, 0}, {10, 20}, {19, 38}}},
             Case{1'000'000, 0, INT64_MAX, kPlayLooped, {{3, 3}, {13, 3}}},
             Case{1'000'000, 0, INT64_MAX, kPlayOnce, {{3, 3}, {13, 9}}},
             Case{10'000'000, 1'000'000, 3'000'000, kPlayStretched, {{0, 10}, {10, 20}}},
             Case{10'000'000, 1'000'000, 2'000'000, kPlayLooped, {{5, 15}, {15, 15}}},
             Case{10'000'000, 2'000'000, 1'000'000, kPlayStretched, {{5, 20}, {15, 20}}},
         }) {
        Engine2::VideoEngine2Effect effect(host, "engine2", kEngineEffect);
        effect.setVideoFxFile(clockScene(), false);
        effect.setIntVal("jsondur", c.duration);
        effect.setIntVal("jsonstime", c.start);
        effect.setIntVal("jsonetime", c.end);
        effect.setIntVal("jsonplaymode", c.mode);
        for (const auto& [t, expected] : c.times)
            EXPECT_EQ(timeAt(effect, t * 100'000), expected)
                << c.duration << ' ' << c.mode << ' ' << t;
    }
}
