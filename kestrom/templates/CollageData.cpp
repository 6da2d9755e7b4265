/*
 * Reads collage templates of two kinds, and finds the slot under a point. loadBoxes() takes
 * rectangles from a text file word by word; loadLayers() takes pictures from a binary file, in
 * which each slot is a mask as large as the collage. Both turn positions into NCS, from -1 to 1,
 * and fill slots and seen side by side, so that one index serves for both. They hand out the data
 * only after all checks have passed. pickSlot() tells the two kinds apart by whether there are
 * layers.
 */
#include "kestrom/templates/CollageData.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <sstream>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PlainText.h"
#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/vfx/VFXMemoryStream.h"

namespace VAV {

namespace {

// Of boxes or layers in a file, which comes from outside: each is a pass of every frame.
constexpr int kMostParts = 100;

bool isArea(const CollageArea& area) {
    // Also turns away the NaN and infinite values that come from dividing by a layout size of 0.
    return area.center.allFinite() && area.halfSize.allFinite() && area.halfSize.minCoeff() > 0;
}

// The part of a mask that isn't black, and its neighbours, which smooth its edge.
CollageArea findSeen(const Texture2D& mask) {
    const int step = Texture2D::getBytesPerPixel(mask.format);
    // Starts inside out, so that the first bright pixel sets both corners; last stays at -1 if
    // there is none, and the area then has no size.
    Eigen::Array2i first(mask.width, mask.height), last(-1, -1);
    for (int y = 0; y < mask.height; ++y) {
        for (int x = 0; x < mask.width; ++x) {
            if (mask.pixels[(size_t(y) * mask.width + x) * step] == 0) continue;
            first = first.min(Eigen::Array2i(x, y));
            last = last.max(Eigen::Array2i(x, y));
        }
    }
    if (last.x() < 0) return {};
    const Eigen::Array2f size(mask.width, mask.height);
    // One pixel more on each side, cut off at the picture's border. In a mask 10 wide with columns
    // 3 to 5 bright, start is 0.2 and end 0.7, which gives a centre of -0.1 and a half size of
    // 0.5.
    const Eigen::Array2f start = (first.cast<float>() - 1) / size;
    const Eigen::Array2f end = (last.cast<float>() + 2) / size;
    return {(start.max(0) + end.min(1) - 1).matrix(), (end.min(1) - start.max(0)).matrix()};
}

using Layer = CollageData::Layer;

// The file's numbers differ from those of Kind, where 4 is a slot, so a cast wouldn't do. Unknown
// types are drawn over.
Layer::Kind kindOf(int32_t type) {
    return type == 2   ? Layer::kSlot
           : type == 3 ? Layer::kMultiply
           : type == 4 ? Layer::kAdd
                       : Layer::kOver;
}

// Adds the next layer to the collage. A decoration of an unknown form is left out; a damaged layer,
// or a slot without a mask, is false.
bool readLayer(Vlm::VFXMemoryStream& in, CollageData& collage) {
    in.readBytes(68);
    const auto width = in.read<int32_t>(), height = in.read<int32_t>();
    auto format = in.read<int32_t>();
    Layer layer{kindOf(in.read<int32_t>())};
    const bool isSlot = layer.kind == Layer::kSlot;
    // Masks are read through their first channel, by findSeen() and pickSlot() as well as by the
    // shader.
    if (isSlot && format == Texture2D::kAlpha) format = Texture2D::kSingle;  // a mask
    const auto [l, t, r, b] = in.read<std::array<float, 4>>();  // 0 to 1, like the picture's rows
    // A negative length becomes 0; cast to unsigned, it would be a huge one.
    const auto pixels = in.readBytes(uint64_t(std::max(in.read<int32_t>(), 0)));
    if (!in.ok()) return false;
    layer.picture = Texture2D::create(width, height, format, {pixels.begin(), pixels.end()});
    // The stream is already past this layer's pixels, so the next layer can be read even if this
    // one is left out.
    if (!layer.picture) return !isSlot;
    if (isSlot) {
        layer.slot = int(collage.slots.size());
        collage.seen.push_back(findSeen(*layer.picture));
        // From 0..1 to -1..1: l = 0.25 and r = 0.75 give the centre 0 and the half size 0.5.
        collage.slots.push_back({{l + r - 1, t + b - 1}, {r - l, b - t}});
        if (!isArea(collage.slots.back())) return false;
    }
    collage.layers.push_back(std::move(layer));
    return true;
}

}  // namespace

std::shared_ptr<const CollageData> CollageData::loadBoxes(const std::string& path) {
    std::ifstream in(path);
    if (!in) {
        av_log(nullptr, AV_LOG_ERROR, "classiclayout file %s not found.\n", path.c_str());
        return nullptr;
    }
    std::string word;
    const auto number = [&] {
        // At the end of the file >> leaves the word as it was, and the number before would be read
        // a second time.
        word.clear();
        in >> word;
        return plain::toNumber<float>(word);
    };
    // A box has its centre, measured from the layout's, and its size.
    Eigen::Array2f size(0, 0);
    std::vector<Eigen::Array4f> boxes;
    float count = 0;
    while (in >> word) {
        if (word == "width:") size.x() = number();
        if (word == "height:") size.y() = number();
        if (word == "box_count:") count = number();
        if (word != "box:") continue;
        if (boxes.size() == kMostParts) {
            av_log(nullptr, AV_LOG_ERROR, "classiclayout file %s has too many boxes\n",
                   path.c_str());
            return nullptr;
        }
        for (float& side : boxes.emplace_back()) side = number();
    }
    auto data = std::make_shared<CollageData>();
    // The size may still be 0 here. Float division survives that, and the checks below reject the
    // result.
    data->aspect = size.x() / size.y();
    // NCS is 2 wide, so a box's share of the layout is already its half size. In a layout 800
    // wide, a box 400 wide at -200 gets the centre -0.5 and the half size 0.5: the left half.
    for (const Eigen::Array4f& box : boxes)
        data->slots.push_back(
            {(2 * box.head<2>() / size).matrix(), (box.tail<2>() / size).matrix()});
    // Catches a file that was cut off or lacks its count, which then stays 0.
    if (float(boxes.size()) != count) {
        av_log(nullptr, AV_LOG_ERROR, "classiclayout file %s boxCount not match, %g vs %zu\n",
               path.c_str(), count, boxes.size());
        return nullptr;
    }
    if (boxes.empty() || size.minCoeff() <= 0 || !std::ranges::all_of(data->slots, isArea)) {
        av_log(nullptr, AV_LOG_ERROR, "classiclayout file %s has no boxes to fill\n", path.c_str());
        return nullptr;
    }
    // Nothing covers a box, so all of it is seen.
    data->seen = data->slots;
    return data;
}

std::shared_ptr<const CollageData> CollageData::loadLayers(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) {
        av_log(nullptr, AV_LOG_ERROR, "PIP file %s is not found!\n", path.c_str());
        return nullptr;
    }
    std::ostringstream content;  // stays empty where the path is a folder
    content << file.rdbuf();
    const std::string bytes = content.str();
    Vlm::VFXMemoryStream in({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    auto data = std::make_shared<CollageData>();
    const auto width = in.read<int32_t>(), height = in.read<int32_t>();
    if (width > 0 && height > 0) data->aspect = float(width) / float(height);
    const auto layers = in.read<int32_t>();
    // A negative count passes here, but reads no layer and fails for want of slots.
    bool sound = layers <= kMostParts;
    for (int i = 0; i < layers && sound; ++i) sound = readLayer(in, *data);
    if (!sound || data->slots.empty()) {
        av_log(nullptr, AV_LOG_ERROR, "PIP file %s is damaged or has no slots\n", path.c_str());
        return nullptr;
    }
    return data;
}

int CollageData::pickSlot(const Eigen::Vector2f& point) const {
    for (const Layer& layer : layers) {
        if (layer.kind != Layer::kSlot) continue;
        const Texture2D& mask = *layer.picture;
        const Eigen::Array2f at = NCSToGCS({point.x(), point.y(), 0});
        if (!(at >= 0 && at <= 1).all()) continue;
        // A point right on the far edge would give the column after the last: 1.0 * 100 is 100,
        // and becomes 99.
        const int x = std::min(int(at.x() * float(mask.width)), mask.width - 1);
        const int y = std::min(int(at.y() * float(mask.height)), mask.height - 1);
        const int step = Texture2D::getBytesPerPixel(mask.format);
        if (mask.pixels[(size_t(y) * mask.width + x) * step] != 0) return layer.slot;
    }
    // With layers only the masks count; their slots' rectangles may reach over black parts.
    if (!layers.empty()) return -1;
    const auto found = std::ranges::find_if(slots, [&](const CollageArea& slot) {
        // A point exactly on a border belongs to no box.
        return ((point - slot.center).array().abs() < slot.halfSize.array()).all();
    });
    return found == slots.end() ? -1 : int(found - slots.begin());
}

}  // namespace VAV
