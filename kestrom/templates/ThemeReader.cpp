#include <algorithm>
#include <cstring>
#include <pugixml.hpp>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/PlainText.h"
#include "kestrom/templates/ThemeData.h"

namespace Engine1 {

namespace {

constexpr std::pair<const char*, MaterialKind> kMaterialKinds[] = {{"texture", kTexture},
                                                                   {"blend_multiply", kMultiply},
                                                                   {"blend_additive", kAdd},
                                                                   {"color", kColor},
                                                                   {"matte", kMatte}};
constexpr const char* kChannels[kChannelCount] = {
    "position.x", "position.y", "position.z", "rotation.x", "rotation.y", "rotation.z",
    "rotation.w", "scale.x",    "scale.y",    "scale.z",    "sprite_pos", "color.r",
    "color.g",    "color.b",    "color.a",    "uv0.x",      "uv0.y",      "uv0.z",
    "uv0.w",      "uv1.x",      "uv1.y",      "uv1.z",      "uv1.w"};

// Names of elements and words for values may be written in any case.
bool same(const char* a, const char* b) {
    return plain::equalIgnoringCase(a, b);
}

// "1, 2.5; 3" and so on; nothing between two separators is 0.
std::vector<float> toNumbers(const char* text) {
    std::vector<float> numbers;
    for (const char* at = text; at && at[std::strspn(at, " \t\r\n")] != '\0';) {
        const size_t length = std::strcspn(at, ",;");
        numbers.push_back(plain::toNumber<float>({at, length}));
        at = at[length] == '\0' ? nullptr : at + length + 1;
    }
    return numbers;
}

// As many as there are; the others keep their values.
void read(const char* text, float* values, size_t count) {
    const std::vector<float> numbers = toNumbers(text);
    std::copy_n(numbers.begin(), std::min(numbers.size(), count), values);
}

void read(pugi::xml_attribute attribute, float* values, size_t count) {
    read(attribute.value(), values, count);
}

int toInt(pugi::xml_attribute attribute, int otherwise) {
    return *attribute.value() == '\0' ? otherwise : attribute.as_int();
}

int64_t toTime(pugi::xml_attribute seconds) {
    const double us = double(plain::toNumber<float>(seconds.value())) * 1e6;
    return int64_t(std::clamp(us, 0.0, double(kFarthestUs)));
}

// A file gives the rows, memory holds the columns.
void readMatrix(pugi::xml_node node, Eigen::Matrix4f& matrix) {
    Eigen::Matrix4f rows = matrix.transpose();
    read(node.child_value(), rows.data(), 16);
    matrix = rows.transpose();
}

// A mesh that can't be drawn becomes a square.
Mesh readMesh(pugi::xml_node node) {
    std::vector<float> places, uvs, indices;
    for (const pugi::xml_node child : node) {
        if (same(child.name(), "vertices")) places = toNumbers(child.child_value());
        if (same(child.name(), "uv")) uvs = toNumbers(child.child_value());
        if (same(child.name(), "triangles")) indices = toNumbers(child.child_value());
    }
    const size_t count = places.size() / 3;
    const auto exists = [=](float index) { return index >= 0 && index < float(count); };
    if (count < 4 || uvs.size() / 2 != count || count > UINT16_MAX ||
        !std::ranges::all_of(indices, exists)) {
        return {{{-0.5f, -0.5f, 0, 0, 0},
                 {0.5f, 0.5f, 0, 1, 1},
                 {0.5f, -0.5f, 0, 1, 0},
                 {-0.5f, 0.5f, 0, 0, 1}},
                {0, 1, 2, 1, 0, 3}};
    }
    Mesh mesh;
    for (size_t i = 0; i < count; ++i) {
        const float* place = &places[3 * i];
        mesh.vertices.push_back({place[0], place[1], place[2], uvs[2 * i], uvs[2 * i + 1]});
    }
    mesh.indices.assign(indices.begin(), indices.end());
    return mesh;
}

void readMaterial(pugi::xml_node node, std::vector<Material>& materials) {
    const auto* known = std::ranges::find_if(kMaterialKinds, [&](const auto& kind) {
        return same(kind.first, node.attribute("shader").value());
    });
    if (known == std::end(kMaterialKinds)) return;
    Material material{known->second};
    if (material.kind == kMultiply) material.color = {1, 1, 1, 1};
    read(node.attribute("color"), material.color.data(), 4);
    if (material.kind != kColor) material.texture = toInt(node.attribute("texture_id"), -999);
    if (material.kind == kTexture || material.kind == kMatte)
        material.mask = toInt(node.attribute("mask_id"), kWhiteTexture);
    if (material.kind != kMatte) {
        read(node.attribute("offset"), &material.place[0], 2);
        read(node.attribute("scale"), &material.place[2], 2);
    }
    if (material.kind == kTexture) {
        read(node.attribute("mask_offset"), &material.maskPlace[0], 2);
        read(node.attribute("mask_scale"), &material.maskPlace[2], 2);
    }
    materials.push_back(material);
}

void readCurves(pugi::xml_node node, std::vector<Curve>& curves) {
    for (const pugi::xml_node curve : node) {
        const auto* channel = std::ranges::find_if(kChannels, [&](const char* name) {
            return same(name, curve.attribute("name").value());
        });
        if (same(curve.name(), "curve") && channel != std::end(kChannels))
            curves.push_back(
                {int(channel - std::begin(kChannels)), toNumbers(curve.child_value())});
    }
}

RenderObject readObject(pugi::xml_node node) {
    RenderObject object;
    object.material = toInt(node.attribute("material_id"), -1);
    object.mesh = toInt(node.attribute("mesh_id"), -1);
    for (const pugi::xml_node child : node) {
        if (same(child.name(), "transform")) {
            read(child.attribute("position"), &object.start[kPosition], 3);
            read(child.attribute("rotation"), &object.start[kRotation], 4);
            read(child.attribute("scale"), &object.start[kScale], 3);
        } else if (same(child.name(), "animations")) {
            readCurves(child, object.curves);
        } else if (same(child.name(), "mceobject")) {
            object.grid = {toInt(child.attribute("SubU"), 1), toInt(child.attribute("SubV"), 1)};
            object.grid = object.grid.max(1);
        }
    }
    return object;
}

void readScreens(pugi::xml_node node, std::vector<Screen>& screens) {
    for (const pugi::xml_node child : node) {
        if (!same(child.name(), "screen")) continue;
        Screen& screen = screens.emplace_back();
        read(child.attribute("aspect"), &screen.aspect, 1);
        for (const pugi::xml_node part : child) {
            if (same(part.name(), "projection_matrix")) readMatrix(part, screen.projection);
            if (same(part.name(), "view_matrix")) readMatrix(part, screen.view);
            if (same(part.name(), "object")) screen.objects.push_back(readObject(part));
        }
    }
}

void readText(pugi::xml_node node, ThemeData& theme) {
    theme.textStart = toTime(node.attribute("start_time"));
    theme.textEnd = toTime(node.attribute("end_time"));
    theme.textMode = toInt(node.attribute("mode"), 0);
}

void readScene(pugi::xml_node node, ThemeData& theme) {
    read(node.attribute("frame_rate"), &theme.frameRate, 1);
    theme.duration = toTime(node.attribute("duration"));
    theme.playMode = toInt(node.attribute("play_mode"), 0);
    theme.textStart = 0;
    theme.textEnd = theme.duration;
    theme.textMode = 0;
    for (const pugi::xml_node child : node) {
        if (same(child.name(), "screens")) readScreens(child, theme.screens);
        if (same(child.name(), "subtitle")) readText(child, theme);
    }
}

template <class F>
void forEach(pugi::xml_node node, const char* name, F f) {
    for (const pugi::xml_node child : node) {
        if (same(child.name(), name)) f(child);
    }
}

}  // namespace

std::shared_ptr<const ThemeData> ThemeData::loadDataXmlFromDir(const std::string& folder) {
    const std::string path =
        folder + (folder.ends_with('/') || folder.ends_with('\\') ? "" : "/") + "data.xml";
    if (resolveInside(findFileParentDir(path), "data.xml").empty()) {
        av_log(nullptr, AV_LOG_ERROR, "%s isn't in the theme's folder\n", path.c_str());
        return nullptr;
    }
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_file(path.c_str());
    if (!result) {
        av_log(nullptr, AV_LOG_ERROR, "load %s error: %s\n", path.c_str(), result.description());
        return nullptr;
    }
    auto theme = std::make_shared<ThemeData>();
    theme->path = path;
    const pugi::xml_node root = document.child("root");
    float version = 1;
    read(root.attribute("version"), &version, 1);
    theme->steps = version * 10 >= 3;

    for (const pugi::xml_node node : root) {
        const char* name = node.name();
        if (same(name, "textures")) {
            forEach(node, "texture", [&](pugi::xml_node texture) {
                const char* file = texture.attribute("file").value();
                theme->textures.push_back(resolveInside(findFileParentDir(path), file));
                if (theme->textures.back().empty())
                    av_log(nullptr, AV_LOG_ERROR, "%s: \"%s\" isn't in the theme's folder\n",
                           path.c_str(), file);
            });
        } else if (same(name, "screens")) {
            readScreens(node, theme->screens);
        } else if (same(name, "meshes") && theme->meshes.empty()) {
            forEach(node, "mesh",
                    [&](pugi::xml_node mesh) { theme->meshes.push_back(readMesh(mesh)); });
        } else if (same(name, "materials") && theme->materials.empty()) {
            forEach(node, "material",
                    [&](pugi::xml_node material) { readMaterial(material, theme->materials); });
        } else if (same(name, "scene")) {
            readScene(node, *theme);
        } else if (same(name, "subtitle")) {
            readText(node, *theme);
        }
    }
    return theme;
}

}  // namespace Engine1
