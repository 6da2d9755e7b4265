#include "kestrom/text/SkTextShaper.h"

#include <hb-ot.h>
#include <hb.h>

#include <algorithm>
#include <cmath>
#include <list>
#include <memory>
#include <mutex>
#include <set>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/text/Unicode.h"
#include "skia/core/SkData.h"
#include "skia/core/SkTypeface.h"

namespace {

constexpr size_t kMaxLength = 8192;
constexpr float kMaxFontSize = 4096;

// HarfBuzz counts in 64ths of a pixel.
hb_position_t toHb(float pixels) {
    return std::lround(pixels * 64);
}
float fromHb(hb_position_t position) {
    return position / 64.f;
}

struct HbDelete {
    void operator()(hb_face_t* face) const { hb_face_destroy(face); }
    void operator()(hb_font_t* font) const { hb_font_destroy(font); }
    void operator()(hb_buffer_t* buffer) const { hb_buffer_destroy(buffer); }
};
using HbFont = std::unique_ptr<hb_font_t, HbDelete>;
using HbBuffer = std::unique_ptr<hb_buffer_t, HbDelete>;

hb_blob_t* copyTable(hb_face_t*, hb_tag_t tag, void* typeface) {
    SkData* data = static_cast<SkTypeface*>(typeface)->copyTableData(tag).release();
    if (!data) return nullptr;
    return hb_blob_create(static_cast<const char*>(data->data()), data->size(),
                          HB_MEMORY_MODE_READONLY, data,
                          [](void* data) { static_cast<SkData*>(data)->unref(); });
}

// What HarfBuzz has read of a typeface. Texts that mix scripts come back to the same few.
std::shared_ptr<hb_face_t> faceOf(sk_sp<SkTypeface> typeface) {
    constexpr size_t kFaces = 16;
    static std::mutex mutex;
    static std::list<std::pair<SkTypefaceID, std::shared_ptr<hb_face_t>>> faces;

    std::lock_guard lock(mutex);
    const SkTypefaceID id = typeface->uniqueID();
    auto found =
        std::find_if(faces.begin(), faces.end(), [&](auto& entry) { return entry.first == id; });
    if (found != faces.end()) {
        faces.splice(faces.begin(), faces, found);
        return found->second;
    }
    std::shared_ptr<hb_face_t> face(
        hb_face_create_for_tables(copyTable, typeface.release(),
                                  [](void* data) { static_cast<SkTypeface*>(data)->unref(); }),
        HbDelete());
    faces.emplace_front(id, face);
    if (faces.size() > kFaces) faces.pop_back();
    return face;
}

const SkFont& fontOf(void* data) {
    return *static_cast<const SkFont*>(data);
}

SkGlyphID glyphOf(const SkFont& font, hb_codepoint_t codepoint) {
    // Fonts have no pictures of tabs and the like.
    return font.unicharToGlyph(codepoint < ' ' ? ' ' : codepoint);
}

hb_bool_t skhb_nominal_glyph(hb_font_t*, void* font, hb_codepoint_t codepoint,
                             hb_codepoint_t* glyph, void*) {
    return (*glyph = glyphOf(fontOf(font), codepoint)) != 0;
}

hb_position_t skhb_glyph_h_advance(hb_font_t*, void* data, hb_codepoint_t glyph, void*) {
    const SkFont& font = fontOf(data);
    const SkGlyphID id = glyph;
    SkScalar width;
    font.getWidths(&id, 1, &width);
    return toHb(font.isSubpixel() ? width : std::floor(width + 0.5f));
}

hb_bool_t skhb_glyph_extents(hb_font_t*, void* data, hb_codepoint_t glyph,
                             hb_glyph_extents_t* extents, void*) {
    const SkFont& font = fontOf(data);
    const SkGlyphID id = glyph;
    SkRect bounds;
    font.getBounds(&id, 1, &bounds, nullptr);
    if (!font.isSubpixel()) bounds.roundOut(&bounds);
    *extents = {toHb(bounds.left()), toHb(-bounds.top()), toHb(bounds.width()),
                toHb(-bounds.height())};
    return true;
}

hb_font_funcs_t* fontFunctions() {
    static hb_font_funcs_t* const functions = [] {
        auto* f = hb_font_funcs_create();
        hb_font_funcs_set_nominal_glyph_func(f, skhb_nominal_glyph, nullptr, nullptr);
        hb_font_funcs_set_glyph_h_advance_func(f, skhb_glyph_h_advance, nullptr, nullptr);
        hb_font_funcs_set_glyph_extents_func(f, skhb_glyph_extents, nullptr, nullptr);
        hb_font_funcs_make_immutable(f);
        return f;
    }();
    return functions;
}

void fillBuffer(hb_buffer_t* buffer, std::string_view text, ShapeDirection direction) {
    hb_buffer_set_cluster_level(buffer, HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
    for (const Utf8Character& character : decodeUtf8(text)) {
        hb_buffer_add(buffer, character.codepoint, character.offset);
    }
    hb_buffer_set_content_type(buffer, HB_BUFFER_CONTENT_TYPE_UNICODE);
    if (direction != ShapeDirection::guess) {
        hb_buffer_set_direction(
            buffer, direction == ShapeDirection::leftToRight ? HB_DIRECTION_LTR : HB_DIRECTION_RTL);
    }
    hb_buffer_set_language(buffer, hb_language_from_string("und", -1));
    hb_buffer_guess_segment_properties(buffer);
}

std::vector<ShapedCluster> readClusters(hb_buffer_t* buffer, std::string_view text) {
    unsigned count;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);

    std::set<uint32_t> starts{uint32_t(text.size())};
    for (unsigned i = 0; i < count; ++i) starts.insert(infos[i].cluster);

    std::vector<ShapedCluster> clusters;
    for (unsigned i = 0; i < count; ++i) {
        const uint32_t start = infos[i].cluster;
        if (clusters.empty() || clusters.back().offset != start) {
            const uint32_t end = *starts.upper_bound(start);
            clusters.push_back({std::string(text.substr(start, end - start)), start, {}, 0});
        }
        const auto& position = positions[i];
        const float advance = fromHb(position.x_advance);
        clusters.back().glyphs.push_back({SkGlyphID(infos[i].codepoint),
                                          {fromHb(position.x_offset), -fromHb(position.y_offset)},
                                          advance});
        clusters.back().width += advance;
    }
    return clusters;
}

}  // namespace

std::vector<ShapedCluster> shapeLine(std::string_view text, const SkFont& font,
                                     ShapeDirection direction, bool ligatures) {
    if (text.empty()) return {};
    const float size = font.getSize();
    if (!(size >= 1 && size <= kMaxFontSize)) {
        av_log(nullptr, AV_LOG_ERROR, "SkTextShaper: reject abnormal font size %.3f\n", size);
        return {};
    }
    if (text.size() > kMaxLength) {
        size_t length = kMaxLength;
        while (length > 0 && (text[length] & 0xC0) == 0x80) --length;
        text = text.substr(0, length);
        av_log(nullptr, AV_LOG_WARNING, "SkTextShaper: input too long, truncated to %zu bytes\n",
               length);
    }

    const auto face = faceOf(font.refTypefaceOrDefault());
    // What Skia doesn't answer, such as the variant that a selector asks for, the font file does.
    const HbFont fileFont(hb_font_create(face.get()));
    hb_ot_font_set_funcs(fileFont.get());
    const HbFont hbFont(hb_font_create_sub_font(fileFont.get()));
    hb_font_set_funcs(hbFont.get(), fontFunctions(), const_cast<SkFont*>(&font), nullptr);
    hb_font_set_scale(hbFont.get(), size * 64, size * 64);
    hb_font_set_ppem(hbFont.get(), size, size);

    const HbBuffer buffer(hb_buffer_create());
    fillBuffer(buffer.get(), text, direction);
    constexpr hb_feature_t kNoLigatures[] = {
        {HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
        {HB_TAG('c', 'l', 'i', 'g'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
    };
    hb_shape(hbFont.get(), buffer.get(), kNoLigatures, ligatures ? 0 : std::size(kNoLigatures));
    return readClusters(buffer.get(), text);
}

sk_sp<SkTextBlob> buildClusterBlob(const ShapedCluster& cluster, const SkFont& font) {
    if (cluster.glyphs.empty()) return nullptr;
    SkTextBlobBuilder builder;
    const auto& run = builder.allocRunPos(font, cluster.glyphs.size());
    float pen = 0;
    for (size_t i = 0; i < cluster.glyphs.size(); ++i) {
        const ShapedGlyph& glyph = cluster.glyphs[i];
        run.glyphs[i] = glyph.id;
        run.points()[i] = {pen + glyph.offset.x(), glyph.offset.y()};
        pen += glyph.advance;
    }
    return builder.make();
}
