#pragma once

#include <fstream>

#include "kestrom/graphics/RawGL.h"
#include "kestrom/graphics/SkiaOpenGLTexture.h"
#include "kestrom/text/animated/SkiaTextApi.h"
#include "tests/support/TemporaryFile.h"
#include "tests/text/StickerFrames.h"

// Writes text templates and draws them.
class AnimatedTexts : public StickerFrames {
protected:
    void TearDown() override { texts->clear(); }

    static std::string write(const std::string& name, const std::string& content) {
        std::ofstream(temporaryFile(name)) << content;
        return temporaryFile(name);
    }

    // White letters on a canvas of 400 x 200 pixels, and what else the template says.
    static std::string writeTemplate(const std::string& text, const std::string& more = "") {
        return write("text.json", R"({"composite_width": 400, "composite_height": 200,
            "attrs": [{"text": ")" + text +
                                      R"(", "font_size": 100, "apply_fill": true,
            "fill_color": [255, 255, 255]}])" +
                                      more + "}");
    }
    static std::string withEffects(const std::string& effects) {
        return ", \"effects\": [" + effects + "]";
    }

    // The text's picture, the top row first; empty when there is none.
    platform::Image read(const std::optional<duzevuzuve::DrawResult>& result) {
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        if (!result) return {};
        auto target = gpu()->createRenderTarget({result->width, result->height});
        duzevuzuve::SkiaOpenGLTexture(result->textureId, false, true)
            .renderToTarget(&graphic, target.get());
        return StickerFrames::read(target.get());
    }
    platform::Image draw(int id, int time = 0) { return read(texts->DrawText(&graphic, id, time)); }
    platform::Image draw(const std::string& path, const duzevuzuve::UserParam& param = {},
                         int time = 0) {
        texts->setUserParam(0, param);
        return draw(texts->createTextByConfig(path, 80000), time);
    }

    const std::shared_ptr<duzevuzuve::SkiaTextApi> texts = duzevuzuve::SkiaTextApi::createText();
};
