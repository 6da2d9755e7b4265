/*
 * Draws one line of text in a scene, character by character. The command's fields are read from
 * the stream, the text and the shader are looked up in the scene, and two lists are made with an
 * entry per character: where it stands and when it moves. The loop then puts both into the
 * shader's parameters and draws the shared square. The shader keeps its values between draws, so
 * what one character sets stays for the next until it is set again.
 */
#include <algorithm>
#include <numeric>
#include <random>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/vfx/VFXCommands.h"
#include "kestrom/vfx/VFXMatrices.h"

namespace Vlm {
namespace {

constexpr int kMostAnimated = 256;  // the characters of longer texts show the end at once

enum Alignment { kLeft, kCentre, kRight };
enum Order { kReadingOrder = 1, kRandomOrder = 2 };

struct TextFx {
    int slot;
    float textSize;
    int alignment;
    uint64_t shader;
    Eigen::Matrix4f matrix;
    float start;     // seconds in the scene
    float duration;  // of all characters' animations together
    float overlap;   // of neighbours: 0 for one after the other, to 1 for all at once
    int order;
    std::vector<uint64_t> clips;  // only the first one counts
};

TextFx readTextFx(VFXMemoryStream& in) {
    TextFx text;
    text.slot = in.read<int32_t>();
    text.textSize = in.read<float>();
    text.alignment = in.read<int32_t>();
    text.shader = in.read<uint64_t>();
    // Read on a line of its own because C++ leaves the order of a call's arguments open: two reads
    // inside one call could swap the matrices.
    const Eigen::Matrix4f first = in.readMatrix();
    text.matrix = textMatrix(first, in.readMatrix());
    text.start = in.read<float>();
    text.duration = in.read<float>();
    text.overlap = in.read<float>();
    text.order = in.read<int32_t>();
    for (int list = 0; list < 2; ++list) {
        // Both lists end up in one vector. A count of 0 or less adds nothing, and a failed stream
        // ends the loop however large the count is.
        for (auto count = in.read<int32_t>(); count > 0 && in.ok(); --count) {
            text.clips.push_back(in.read<uint64_t>());
        }
    }
    return text;
}

// One line of text: a square from -1 to 1 becomes each character's box. Empty when one is missing.
std::vector<Eigen::Matrix4f> layOut(const VlmSubtitle& text, float scale, int alignment) {
    std::vector<const VlmFontCharacter*> characters;
    for (int i = 0; i < text.getTextLength(); ++i) {
        characters.push_back(text.getFontCharacter(i));
        if (!characters.back()) return {};
    }
    if (characters.empty()) return {};

    float width = characters[0]->x;
    for (const auto* character : characters) width += scale * character->advance;
    // The pen moves in fractions of the text size, hence the division. Two characters with advance
    // 0.5 and x 0 at scale 2 have width 2: centred text begins at -0.5, right-aligned text at -1.
    float pen = alignment == kCentre  ? -width / scale / 2
                : alignment == kRight ? -width / scale
                                      : 0;

    std::vector<Eigen::Matrix4f> places;
    for (const auto* character : characters) {
        const float halfWidth = character->width / 2, halfHeight = character->height / 2;
        const float x = pen + character->advance / 2, y = character->y + halfHeight;
        places.push_back(glyphMatrix(scale * x, scale * y, scale * halfWidth, scale * halfHeight));
        pen += character->advance;
    }
    return places;
}

struct Window {  // seconds from the text's start
    float start = 0;
    float end = 0;
};

// When each character moves:
//     |---- 1 ----|           overlap 0.5
//           |---- 2 ----|
//                 |---- 3 ----|
// A random order is always the same for the slot and the length of the text.
std::vector<Window> animationWindows(const TextFx& text, int count) {
    std::vector<Window> windows(count);
    const bool ordered = text.order == kReadingOrder || text.order == kRandomOrder;
    // Windows of zeros are over as soon as the time is above 0, so animate() then takes the clip's
    // end.
    if (!ordered || count > kMostAnimated) return windows;

    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    if (text.order == kRandomOrder) {
        // The windows are worked out anew for each draw; a seed that varied would make the
        // characters jump between frames.
        std::shuffle(order.begin(), order.end(), std::mt19937(text.slot + 1000 * count));
    }
    // Solved so that the last window ends at the duration: 3 characters, overlap 0.5 and 2 seconds
    // give length 1 and starts at 0, 0.5 and 1.
    const float length = text.duration / (count - text.overlap * (count - 1));
    for (int i = 0; i < count; ++i) {
        const float start = i * (1 - text.overlap) * length;
        windows[order[i]] = {start, start + length};
    }
    return windows;
}

void animate(VFXShader& shader, const VFXAnimationClip& clip, const Window& window, float time) {
    float seconds = 0;
    if (time > window.end) {
        seconds = clip.length;
    } else if (time > window.start) {
        // Stretches the clip over the window: at time 1 in a window from 0.5 to 1.5, a clip of 2
        // seconds is sampled at 1. The end is above the start here, so this never divides by 0.
        seconds = (time - window.start) * clip.length / (window.end - window.start);
    }
    // The clip's 16 floats come row by row, while Eigen stores columns first by default; the
    // conversion below puts them right.
    Eigen::Matrix<float, 4, 4, Eigen::RowMajor> matrix = Eigen::Matrix4f::Identity();
    clip.sample("animationMatrix", seconds, {matrix.data(), 16});
    shader.setParameter("animationMatrix", Eigen::Matrix4f(matrix));
    Eigen::Vector4f color = Eigen::Vector4f::Ones();
    if (clip.sample("_Color", seconds, {color.data(), 4})) shader.setParameter("_Color", color);
}

}  // namespace

void drawTextFx(VFXSceneRenderer& scene, VFXMemoryStream& in) {
    const TextFx fx = readTextFx(in);
    const VlmSubtitle* text = scene.getTextSlot(fx.slot);
    const auto shader = in.ok() && text ? scene.getShader(fx.shader) : nullptr;
    if (!shader) return;

    std::shared_ptr<const VFXAnimationClip> clip;
    if (!fx.clips.empty()) {
        clip = scene.getScene().getObject<VFXAnimationClip>(fx.clips[0]);
        if (!clip) {
            av_log(nullptr, AV_LOG_ERROR, "Nullclip: id = %llu\n", (unsigned long long)fx.clips[0]);
            return;
        }
    }
    const float elapsed = scene.getTime() / 1e6f - fx.start;
    if (elapsed < 0) return;

    const float size = text->getTextSize() > 0 ? text->getTextSize() : fx.textSize;
    const std::vector<Eigen::Matrix4f> places = layOut(*text, size, fx.alignment);
    const std::vector<Window> windows = animationWindows(fx, int(places.size()));
    const auto glyph = std::make_shared<VFXBitmap>();
    for (int i = 0; i < int(places.size()); ++i) {
        // One bitmap serves all characters. Swapping its texture doesn't mark the parameter as
        // changed; setting _MainTex again below does.
        glyph->texture = text->getFontCharacter(i)->getTexHandle();
        shader->setParameter("animationMatrix", Eigen::Matrix4f(Eigen::Matrix4f::Identity()));
        if (clip && i < kMostAnimated) {
            animate(*shader, *clip, windows[i], std::min(elapsed, fx.duration));
        }
        shader->setParameter("matrix", fx.matrix);
        shader->setParameter("glyphMatrix", places[i]);
        shader->setParameter("_MainTex", glyph);
        scene.getRenderer().drawMesh(scene.glyphSquare, shader);
    }
}

}  // namespace Vlm
