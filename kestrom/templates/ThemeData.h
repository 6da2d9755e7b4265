#pragma once

#include <Eigen/Geometry>
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/graphics/PosUvVertex.h"

namespace Engine1 {

using namespace duzevuzuve;

// What a theme consists of refers to its other parts by their place in the theme's lists.
// Placements on a texture are four numbers: the offset, then the scale, of its coordinates.

struct Mesh {
    std::vector<PosUvVertex> vertices;
    std::vector<uint16_t> indices;  // three a triangle, all of them valid
};

enum MaterialKind { kTexture = 1, kMultiply = 2, kAdd = 3, kColor = 4, kMatte = 5 };

// Places that stand for no picture of the theme: plain white, and what the effect brings along.
constexpr int kWhiteTexture = -1;
constexpr int kFirstSlot = -100, kLastSlot = -103;

struct Material {
    MaterialKind kind;
    int texture = kWhiteTexture;
    int mask = kWhiteTexture;  // for kTexture and kMatte: its red cuts the texture
    Eigen::Vector4f place{0, 0, 1, 1};
    Eigen::Vector4f maskPlace{0, 0, 1, 1};
    Eigen::Vector4f color = Eigen::Vector4f::Zero();
};

// Everything that a curve may change.
enum Channel {
    kPosition = 0,
    kRotation = 3,  // a quaternion: x, y, z, w
    kScale = 7,
    kSprite = 10,  // the number of a picture in the texture's grid
    kObjectColor = 11,
    kPlace = 15,
    kMaskPlace = 19,
    kChannelCount = 23,
};

struct Curve {
    int channel;
    std::vector<float> values;  // one a frame

    // Between frames the value changes in steps, or else evenly. Outside of the curve, and that is
    // also before its start, the last value holds.
    float evaluate(double frame, bool steps) const;
};

struct RenderObject {
    // A mesh as it is drawn at a time.
    struct Shown {
        Eigen::Matrix4f model;
        Eigen::Vector4f color, place, maskPlace;
    };
    // Colours and places that no curve changes come from the material.
    Shown at(double frame, bool steps, const Material& material) const;

    int material = -1;
    int mesh = -1;
    // Also what the channels without a curve hold while their neighbours have one.
    std::array<float, kChannelCount> start{0, 0, 0, /**/ 0, 0, 0, 1, /**/ 1, 1, 1, /**/ 0, 0,
                                           0, 0, 1, /**/ 0, 0, 1, 1, /**/ 0, 0, 1, 1};
    std::vector<Curve> curves;
    Eigen::Array2i grid{1, 1};  // columns and rows of pictures in the texture
};

// The theme's form for canvases of about that width / height.
struct Screen {
    float aspect = 1;
    Eigen::Matrix4f projection = Eigen::Matrix4f::Identity();
    Eigen::Matrix4f view = Eigen::Matrix4f::Identity();
    std::vector<RenderObject> objects;
};

// A designed film frame: meshes that move in front of a camera, painted with pictures of its own
// and with those of the film. Read from "data.xml" in a folder that holds the pictures, too; never
// changed afterwards.
struct ThemeData {
    // Null for a file that can't be read, with the reason in the log.
    static std::shared_ptr<const ThemeData> loadDataXmlFromDir(const std::string& folder);

    // The one that fits best; null without screens, or for a theme too short to be shown.
    const Screen* findScreen(float aspect) const;

    // The theme's time for a time t of an effect that lasts so long. Repeated, or stretched where
    // the theme or the effect wants that.
    int64_t getTime(int64_t t, int64_t duration, bool stretched) const;
    // The same for a text, which enters and leaves at the theme's own speed.
    int64_t getTextTime(int64_t t, int64_t duration, bool editing) const;

    std::string path;
    std::vector<std::string> textures;  // paths; empty where a name leaves the folder
    std::vector<Mesh> meshes;
    std::vector<Material> materials;
    std::vector<Screen> screens;

    bool steps = true;
    float frameRate = 60;
    int64_t duration = 0;  // this and all times in microseconds
    int playMode = 0;      // 2: stretched
    // The part of the theme that shows the whole text, and how it fills a longer effect.
    int64_t textStart = 0, textEnd = 0;
    int textMode = 0;  // 0: stands still, 1: repeats, 2: is stretched
};

}  // namespace Engine1
