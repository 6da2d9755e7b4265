/*
 * Follows filter files from their words to the picture. ImageFilterData is asked directly for what
 * it has read, VideoEngine1ImageFilterEffect draws with the programs and its pixels are compared
 * with computed ones, and ImageFilterDataCache is asked which files it still holds. The drawing
 * tests name a file with setKzFilterName() and then call draw(), after which value() gives the
 * channels of a pixel.
 */
#include <cmath>
#include <filesystem>

#include "kestrom/core/StringUtils.h"
#include "kestrom/templates/ImageFilterDataCache.h"
#include "kestrom/templates/VideoEngine1ImageFilterEffect.h"
#include "tests/effects/EffectPictures.h"
#include "tests/support/FileContent.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace VAV {
namespace {

// Each text gets a path of its own, so that files which are loaded by path can't be mistaken for
// each other.
std::string write(const std::string& text) {
    static int count = 0;
    return writeFile(temporaryFile("look" + std::to_string(++count)), text);
}

// The smallest filter with one pass. Its fragment program is no valid one, so it serves for
// reading and caching and for a filter that can't be drawn. `blend` stands inside the pass, behind
// the programs.
std::string onePass(const std::string& vertex, const std::string& blend = "") {
    return "KzFilter Version 2 Filter A { Pass { Vertex { " + vertex + " } Fragment { f } " +
           blend + " } }";
}

// The second program mixes one colour of a picture, times the frame's red, into what the first
// one, a negative, has left.
constexpr char kTwoPasses[] = R"(KzFilter
Version 1
Filter "Negative" {
    Property {
        amount Float 0.25
        colors Texture2D 2 1 RGB24 AAAAAAPPIAEA
    }
    Pass {
        Vertex {
            varying vec2 uv;
            void main() { uv = texcoord0; gl_Position = vec4(position, 1.0); }
        }
        Fragment {
            varying vec2 uv;
            uniform sampler2D _MainTex;
            void main() { gl_FragColor = vec4(1.0 - texture2D(_MainTex, uv).rgb, 1.0); }
        }
    }
    Pass {
        Blend SrcAlpha OneMinusSrcAlpha
        Vertex {
            varying vec2 uv;
            void main() { uv = texcoord0; gl_Position = vec4(position, 1.0); }
        }
        Fragment {
            varying vec2 uv;
            uniform sampler2D _MainTex;
            uniform sampler2D colors;
            uniform float amount;
            void main() {
                vec4 color = texture2D(colors, vec2(0.75, 0.5));
                gl_FragColor = vec4(color.rgb * texture2D(_MainTex, uv).r, amount);
            }
        }
    }
})";

class FilterFile : public EffectPictures {
protected:
    // The cache is shared by the whole process and would otherwise carry files into the next test.
    void TearDown() override { ImageFilterDataCache::getInstance().clearCache(); }

    VideoEngine1ImageFilterEffect effect{std::weak_ptr<EffectHost>()};
};

TEST_F(FilterFile, DrawsWhatItsProgramsSay) {
    effect.setKzFilterName(write(kTwoPasses));
    for (const int alpha : {255, 128}) {
        const std::array<uint8_t, 4> color{200, 90, 30, uint8_t(alpha)};
        const auto upload = plain(color);
        const auto frame = gpu()->createRenderTarget(upload->size);
        graphic.drawUnchanged(upload.get(), frame.get());
        // The strengths are full, half and none; at 0 the picture must come out as it went in.
        for (const float power : {1.f, 0.5f, 0.f}) {
            effect.setFloatVal("power", power);
            draw(effect, frame->colorTexture.get());
            // The right one of the texture's two pixels, whose middle is at the 0.75 that the
            // program reads.
            const float mixedIn[] = {255, 128, 64};
            for (int i = 0; i < 3; ++i) {
                const float negative = 255.f - color[i];
                // The second pass blends by its alpha, the property amount of 0.25. For red at
                // full power the negative is 55, so that the look is 0.75 * 55 + 0.25 * 255 * 200
                // / 255 = 91.25. Half power lies midway to 200, at about 145.6.
                const float look = 0.75f * negative + 0.25f * mixedIn[i] * color[0] / 255.f;
                const float expected = power * look + (1 - power) * color[i];
                // Colours are expected multiplied by alpha: 200 at power 0 and alpha 128 gives
                // about 100.
                EXPECT_NEAR(value(48, 32, i), expected * alpha / 255.f, 2)
                    << "channel " << i << ", power " << power << ", alpha " << alpha;
            }
            // The programs write alphas of 1 and 0.25, but the frame keeps its own.
            EXPECT_NEAR(value(48, 32, 3), alpha, 1);
        }
    }
}

TEST_F(FilterFile, MayUseAnyNameOfItsOwn) {
    const auto picture = plain({200, 90, 30, 255});
    // The function in the program takes each name in turn. If one clashed with the code around it,
    // the program wouldn't compile and red would stay 200 instead of turning to 255 - 200 = 55.
    for (const char* name : {"blended", "frame", "frame_uv", "straight", "multiplied"}) {
        effect.setKzFilterName(write(replace_sub_str(R"(KzFilter Version 2 Filter Negative { Pass {
            Vertex { void main() { gl_Position = vec4(position, 1.0); } }
            Fragment {
                uniform sampler2D _MainTex;
                vec3 NAME(vec4 color) { return 1.0 - color.rgb; }
                void main() { gl_FragColor = vec4(NAME(texture2D(_MainTex, vec2(0.5))), 1.0); }
            } } })",
                                                     "NAME", name)));
        draw(effect, picture.get());
        EXPECT_NEAR(value(48, 32, 0), 55, 1) << name;
    }
}

TEST_F(FilterFile, LeavesThePictureAloneWhereItCannotBeUsed) {
    const auto picture = plain({200, 90, 30, 255});
    const platform::Image untouched = unchanged(picture.get());
    for (const std::string& path :
         {std::string(), write("Nothing"), write(onePass("doesn't compile;")), write("KzFilter "),
          write("KzFilter Version 1 Filter Empty { }"), std::string("/nowhere")}) {
        // Draws with a working filter before each bad one, so the untouched picture shows that the
        // old filter is really gone.
        effect.setKzFilterName(write(kTwoPasses));
        EXPECT_NE(draw(effect, picture.get()).rgba, untouched.rgba);
        effect.setKzFilterName(path);
        EXPECT_EQ(draw(effect, picture.get()).rgba, untouched.rgba) << path;
    }
    // A file may come later.
    const std::string late = temporaryFile("late look");
    // The name is set while there is no file yet. Setting the same name again must look for the
    // file once more, although the name hasn't changed.
    effect.setKzFilterName(late);
    std::filesystem::copy(write(kTwoPasses), late);
    effect.setKzFilterName(late);
    EXPECT_NE(draw(effect, picture.get()).rgba, untouched.rgba);
}

TEST(FilterFileReader, ReadsWords) {
    const auto filters = ImageFilterData::loadFiltersFromFile(write(
        "KzFilter Version 1 Filter A { Property { v Vector4 1 0.5 0 1 i Int 3.7 odd Matrix f Float "
        "0.5 _MainTex Texture2D 1 1 Alpha8 BA t Texture2D 3 1 Alpha8 AAPPBA } "
        "Pass { Vertex { a_position = x; /* one */ y } Blend One Strange } } Filter B { Pass { "
        "} "));
    // The text ends before the second filter is closed, and that filter counts all the same.
    ASSERT_EQ(filters.size(), 2U);
    const ImageFilterData& filter = *filters[0];
    // Six are written. The one of the unknown type Matrix is left out, so f moves up to index 2.
    ASSERT_EQ(filter.properties.size(), 5U);
    EXPECT_EQ(std::get<Eigen::Vector4f>(filter.properties[0].value),
              Eigen::Vector4f(1, 0.5f, 0, 1));
    // The fraction of 3.7 is cut off, not rounded.
    EXPECT_EQ(std::get<int>(filter.properties[1].value), 3);
    EXPECT_EQ(std::get<float>(filter.properties[2].value), 0.5f);
    // _MainTex is among the properties but not among the textures, so only t is left here.
    ASSERT_EQ(filter.getTextures().size(), 1U);
    EXPECT_EQ(std::get<std::shared_ptr<Texture2D>>(filter.getTextures()[0]->value)->pixels,
              (std::vector<uint8_t>{0, 255, 16}));

    const ImageFilterPassData& pass = filter.passes.at(0);
    // The attribute a_position gets the name a_in_pos, and a line ends after the semicolon and
    // after the comment.
    EXPECT_EQ(pass.vertex, " a_in_pos = x;\n /* one */\n y");
    EXPECT_TRUE(pass.blend.blendEnabled);
    EXPECT_EQ(pass.blend.srcAlpha, KGL::BlendOp::One);
    // An unknown factor counts as Zero and doesn't switch blending off.
    EXPECT_EQ(pass.blend.dstColor, KGL::BlendOp::Zero);
    EXPECT_FALSE(filters[1]->passes.at(0).blend.blendEnabled);

    // The word after the first is always taken for that of the version.
    EXPECT_TRUE(ImageFilterData::loadFiltersFromFile(write("KzFilter Filter A { }")).empty());
}

TEST(FilterFileReader, RefusesPicturesThatAreNotThere) {
    // In turn: far more pixels than data, one byte for two pixels, negative sides whose product of
    // 1 would fit the data, a side of 0, an unknown format, and a width beyond 32 bits.
    for (const char* picture : {"100000 100000 RGBA32 AA", "2 1 Alpha8 AA", "-1 -1 Alpha8 AA",
                                "0 5 RGB24 AA", "1 1 Strange AA", "99999999999999 1 Alpha8 AA"}) {
        const auto filters = ImageFilterData::loadFiltersFromFile(
            write(std::string("KzFilter Version 1 Filter A { Property { t Texture2D ") + picture +
                  " } }"));
        // Only the picture is refused; the filter itself stays.
        ASSERT_EQ(filters.size(), 1U);
        EXPECT_TRUE(filters[0]->getTextures().empty()) << picture;
    }
}

TEST(FilterFileCache, KeepsTheFilesThatWereDrawnLast) {
    ImageFilterDataCache cache;
    cache.setMaxCacheSize(2);
    const std::string a = write(onePass("a")), b = write(onePass("b")), c = write(onePass("c"));
    const auto first = cache.getImageFilterData(a), second = cache.getImageFilterData(b);
    EXPECT_EQ(cache.getImageFilterData(a), first);
    // Two calls in quick succession may bear the same time. Setting it by hand makes a the newer
    // one for certain, so that loading c pushes out b.
    first->lastUsed = second->lastUsed + 1;
    cache.getImageFilterData(c);
    EXPECT_EQ(cache.getImageFilterData(a), first);
    // A changed file is read again, even though its path is still in the cache.
    writeFile(a, onePass("saved anew"));
    EXPECT_NE(cache.getImageFilterData(a), first);
    EXPECT_NE(cache.getImageFilterData(b), second);

    cache.setMaxCacheSize(-3);
    // A size below 0 keeps nothing: each of the two calls reads the file anew and returns an
    // object of its own.
    EXPECT_NE(cache.getImageFilterData(a), cache.getImageFilterData(a));
}

}  // namespace
}  // namespace VAV
