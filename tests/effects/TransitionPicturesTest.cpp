#include "kestrom/effects/PictureEffects.h"
#include "kestrom/effects/VideoTransition.h"
#include "tests/effects/EffectPictures.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

class TransitionPictures : public EffectPictures {
protected:
    static void SetUpTestSuite() { registerPictureEffects(); }

    // One second of overlap of two clips, the first one red.
    void join(const std::string& type, double progress) {
        const auto transition = VideoTransition::CreateVideoTransition({}, type);
        ASSERT_NE(transition, nullptr) << type;
        const auto red = plain({255, 0, 0, 255});
        if (!next_) next_ = plain({0, 0, 255, 255});
        for (KGLTexture* picture : {red.get(), next_.get()}) picture->premultiplied = true;
        target_ = gpu()->createRenderTarget(red->size);
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        VideoTransRenderInfo info(true, kSecond + int64_t(progress * kSecond), 3 * kSecond,
                                  target_.get(), false);
        info.pushRenderResult(0, 7, {0, 2 * kSecond}, red.get());
        info.pushRenderResult(1, 8, {kSecond, 3 * kSecond}, next_.get());
        info.checkTransitionState();
        EXPECT_TRUE(transition->render(env, info).rendered);
        read();
        transition->deleteGpuResource(&graphic);
    }

    // Four by four points, the top row first: r or b for one of both clips, else a dot.
    std::string grid() const {
        std::string points;
        for (int y = 8; y < 64; y += 16) {
            for (int x = 12; x < 96; x += 24) {
                points += value(x, y, 0) == 255 ? 'r' : value(x, y, 2) == 255 ? 'b' : '.';
            }
            points += ' ';
        }
        return points;
    }

    // The next clip's part of the frame.
    double bluePart() const {
        int blue = 0;
        for (size_t i = 2; i < shown_.rgba.size(); i += 4) blue += shown_.rgba[i];
        return blue / 255. / 96 / 64;
    }

    std::shared_ptr<KGLTexture> next_;
};

TEST_F(TransitionPictures, MoveTheirEdges) {
    const struct {
        const char* type;
        std::array<const char*, 3> grids;  // at a quarter, half and three quarters
    } cases[] = {
        {"clockshow", {"rrbb rrbb rrrr rrrr ", "rrbb rrbb rrbb rrbb ", "rrbb rrbb bbbb bbbb "}},
        {"roundshow", {"rrrr rbbr rbbr rrrr ", "rbbr rbbr rbbr rbbr ", "bbbb bbbb bbbb bbbb "}},
        {"slidelr", {"brrr brrr brrr brrr ", "bbrr bbrr bbrr bbrr ", "bbbr bbbr bbbr bbbr "}},
        {"sliderl", {"rrrb rrrb rrrb rrrb ", "rrbb rrbb rrbb rrbb ", "rbbb rbbb rbbb rbbb "}},
        {"dissolveheart", {"rrrr rbbr rrrr rrrr ", "bbbb bbbb rbbr rrrr ", "bbbb bbbb bbbb bbbb "}},
        {"dissolveround", {"rrrr rrrr rrrr rrrr ", "brrb brrb brrb brrb ", "bbbb brrb brrb bbbb "}},
    };
    for (const auto& c : cases) {
        for (int quarter = 1; quarter < 4; ++quarter) {
            join(c.type, quarter / 4.);
            EXPECT_EQ(grid(), c.grids[size_t(quarter - 1)]) << c.type << quarter;
        }
    }
}

TEST_F(TransitionPictures, ShareTheFrameEvenly) {
    for (const char* type : {"dissolve", "dissolveblind", "dissolvemosaic"}) {
        for (double progress : {0., 0.25, 0.5, 0.75, 0.99}) {
            join(type, progress);
            EXPECT_NEAR(bluePart(), progress, 0.04) << type;
        }
    }
}

TEST_F(TransitionPictures, FlashThroughAColour) {
    const struct {
        const char* type;
        double progress;
        std::array<int, 3> color;
    } cases[] = {{"flashblack", 0.25, {128, 0, 0}},    {"flashblack", 0.5, {0, 0, 0}},
                 {"flashblack", 0.75, {0, 0, 128}},    {"flashwhite", 0.25, {255, 128, 128}},
                 {"flashwhite", 0.5, {255, 255, 255}}, {"flashwhite", 0.75, {128, 128, 255}}};
    for (const auto& c : cases) {
        join(c.type, c.progress);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(value(40, 30, i), c.color[size_t(i)], 1) << c.type;
    }
}

TEST_F(TransitionPictures, ZoomsTheNextClipToItsSize) {
    next_ = texture({96, 64}, [](uint32_t x, uint32_t) -> std::array<uint8_t, 4> {
        return {0, uint8_t(x < 16 ? 255 : 0), 255, 255};
    });
    for (const auto& [progress, border] : {std::pair{0., 10.9}, {0.5, 13.4}, {0.99, 16.}}) {
        join("zoomin", progress);
        int green = 0;
        for (int x = 0; x < 96; ++x) green += value(x, 30, 1);
        EXPECT_NEAR(green / 255., border, 0.3) << progress;
    }
}

}  // namespace
}  // namespace duzevuzuve
