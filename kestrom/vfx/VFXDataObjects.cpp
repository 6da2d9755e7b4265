/*
 * Turns the bytes of one object of a scene file into a mesh, a texture header, shader texts or an
 * animation clip. The readers take their stream by value, read the fields in the order of the file
 * and ask ok() once at the end. That is enough, because a stream that has run short gives only
 * zeros and empty spans from then on. fullSize() and sample() work later on what the readers have
 * kept.
 */
#include "kestrom/vfx/VFXDataObjects.h"

#include <algorithm>

namespace Vlm {
namespace {

// No GPU takes longer sides, and no scene needs more pixels.
constexpr uint32_t kLongestSide = 16384;
// A picture of 16384 x 4096 has exactly this many pixels and passes; one of 16384 x 16384 doesn't,
// though neither side is too long.
constexpr uint64_t kMostPixels = 8192 * 8192;

// By the codes of the file.
constexpr KGL::Format kFormats[] = {
    KGL::Format::RGB8UNorm, KGL::Format::L8UNorm,   KGL::Format::RGBA8UNorm, KGL::Format::Undefined,
    KGL::Format::Undefined, KGL::Format::Undefined, KGL::Format::ASTC4x4,    KGL::Format::ASTC5x5,
    KGL::Format::ASTC6x6,   KGL::Format::ASTC8x8,   KGL::Format::ASTC10x10,  KGL::Format::ASTC12x12,
    KGL::Format::Undefined, KGL::Format::Undefined, KGL::Format::Undefined,  KGL::Format::Undefined,
    KGL::Format::ETC2RGB8,  KGL::Format::ETC2RGBA8,
};

// The stream compares the count with what is left before anything is allocated, so a huge count
// from a damaged file gives an empty vector. The bytes are copied because they may lie unaligned
// in the file.
template <class Value>
std::vector<Value> readArray(VFXMemoryStream& in, uint64_t count) {
    const auto bytes = in.readBytes(count * sizeof(Value));
    std::vector<Value> values(bytes.size() / sizeof(Value));
    if (!bytes.empty()) std::memcpy(values.data(), bytes.data(), bytes.size());
    return values;
}

}  // namespace

// The first twelve counts belong to the entries of kFloats, the thirteenth to the indices; the
// others are read only to get past them.
std::optional<VFXMesh> readMesh(VFXMemoryStream in) {
    // Of what each vertex has: positions, one attribute of three floats, two of four and eight of
    // two, of which only the first two are drawn with. Then that of the indices.
    constexpr uint8_t kFloats[] = {3, 3, 4, 4, 2, 2, 2, 2, 2, 2, 2, 2};
    constexpr int kDrawn = 6;
    const auto counts = in.read<std::array<uint32_t, 32>>();

    VFXMesh mesh;
    mesh.vertexCount = counts[0];
    uint64_t floats = 0;
    for (size_t i = 0; i < std::size(kFloats); ++i) {
        // Sums what the file holds for all twelve attributes, drawn or not, since the indices
        // begin only after that. The sum has 64 bits because the counts can be near the limit of
        // 32.
        floats += uint64_t{counts[i]} * kFloats[i];
        if (i < kDrawn && (i == VFXMesh::kPosition || counts[i] > 0)) {
            mesh.attributes[i] = kFloats[i];
        }
    }
    mesh.vertices = readArray<float>(in, floats);
    mesh.indices = readArray<uint32_t>(in, counts[12]);
    // Four vertices with positions and texture coordinates need 4 * (3 + 2) = 20 floats. If the
    // second count were 1 instead of 4, the file would hold only 12 + 2 = 14, and the mesh is
    // refused below.
    const uint64_t drawn = uint64_t{mesh.vertexCount} * mesh.floatsPerVertex();
    const bool inside =
        std::ranges::all_of(mesh.indices, [&](uint32_t index) { return index < mesh.vertexCount; });
    if (!in.ok() || drawn > floats || !inside) return {};
    mesh.vertices.resize(drawn);
    return mesh;
}

// The ten words are the 40 bytes of kHeaderSize. The position stays 0 here, as only the caller
// knows where in the file the object lies.
std::optional<VFXTextureData> VFXTextureData::read(VFXMemoryStream in) {
    const auto words = in.read<std::array<uint32_t, 10>>();
    // A code beyond the table is taken for the first format, while a gap inside the table gives
    // Undefined.
    const uint32_t format = words[8] < std::size(kFormats) ? words[8] : 0;
    const VFXTextureData data{
        .size = {words[3], words[4]},
        .format = kFormats[format],
        .filter = words[6] == 0 ? KGL::SamplerFilter::Nearest : KGL::SamplerFilter::Linear,
        .addressMode =
            words[7] == 1 ? KGL::SamplerAddressMode::Repeat : KGL::SamplerAddressMode::Clamp,
        .bytes = words[9]};
    const auto [width, height] = data.size;
    // The product is taken in 64 bits, so it can't wrap around and slip below the limit.
    const bool possible = width > 0 && height > 0 && std::max(width, height) <= kLongestSide &&
                          uint64_t{width} * height <= kMostPixels;
    if (!in.ok() || !possible) return {};
    return data;
}

// Rounds up to whole blocks: 10 x 10 pixels in ASTC4x4 are 3 x 3 blocks of 128 bits, so 144 bytes.
size_t VFXTextureData::fullSize() const {
    const KGL::FormatAttributes& block = KGL::GetFormatAttribs(format);
    if (block.bitSize == 0) return 0;
    const size_t columns = (size.width + block.blockWidth - 1) / block.blockWidth;
    const size_t rows = (size.height + block.blockHeight - 1) / block.blockHeight;
    return columns * rows * block.bitSize / 8;
}

std::optional<VFXShaderData> VFXShaderData::read(VFXMemoryStream in) {
    VFXShaderData shader;
    in.read<uint64_t>();  // an id of the tool that wrote it
    in.readString();      // and its name there
    shader.stateWords = in.read<std::array<int32_t, 16>>();
    // A negative count means no parameters, and ok() ends the loop at the end of the data, however
    // large the count is.
    for (auto count = in.read<int32_t>(); count > 0 && in.ok(); --count) {
        std::string name = in.readString();
        const auto type = in.read<uint32_t>();
        // A parameter of unknown type is kept as a Float rather than left out, because values are
        // matched to parameters by their order.
        const bool known = type <= uint32_t(VFXParameterType::Color);
        shader.parameters.push_back(
            {std::move(name), known ? VFXParameterType(type) : VFXParameterType::Float});
    }
    // Flags that say which texts follow. A text without its flag takes no bytes and stays empty.
    const auto programs = in.read<std::array<int32_t, 32>>();
    if (programs[0]) shader.vertexText = in.readString();
    if (programs[1]) shader.fragmentText = in.readString();
    if (!in.ok()) return {};
    return shader;
}

std::optional<VFXAnimationClip> VFXAnimationClip::read(VFXMemoryStream in) {
    VFXAnimationClip clip;
    clip.length = in.read<float>();
    clip.sampleRate = in.read<float>();
    in.read<int32_t>();  // a mode that nothing depends on
    // One number for all curves: each has this many samples.
    const auto samples = in.read<uint32_t>();
    for (auto count = in.read<int32_t>(); count > 0 && in.ok(); --count) {
        in.read<uint64_t>();
        std::string name = in.readString();
        constexpr int kFloats[] = {1, 2, 3, 4, 0, 16};
        const auto type = in.read<uint32_t>();
        clip.curves.push_back({std::move(name), type < std::size(kFloats) ? kFloats[type] : 0, {}});
    }
    // The samples come after the descriptions of all curves, hence a second loop. A curve of 0
    // floats is still read as one float a sample, so that the next curve starts in the right
    // place.
    for (Curve& curve : clip.curves) {
        curve.samples = readArray<float>(in, uint64_t{samples} * std::max(curve.floats, 1));
    }
    if (!in.ok()) return {};
    return clip;
}

bool VFXAnimationClip::sample(const char* name, float seconds, std::span<float> values) const {
    const auto curve = std::ranges::find(curves, name, &Curve::name);
    if (curve == curves.end()) return false;
    const size_t floats = curve->floats;
    // The name exists, so the answer is true, but the values stay as they were.
    if (floats == 0 || curve->samples.empty()) return true;

    const auto last = float(curve->samples.size() / floats - 1);
    const float place = seconds * sampleRate;
    // The comparison sends negative times and NaN to the first sample; neither could be converted
    // to an index.
    const size_t index = place > 0 ? size_t(std::min(place, last)) : 0;
    std::copy_n(&curve->samples[index * floats], std::min(floats, values.size()), values.begin());
    return true;
}

}  // namespace Vlm
