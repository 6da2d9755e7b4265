/*
 * Derives colour matrices from the published constants of each standard instead of storing
 * finished ones. One kind turns YUV into RGB from the luma weights; the other converts between RGB
 * primaries by way of XYZ, adapting the white point on the way. update() keeps one of each for the
 * current source, with BT.709 as the target gamut. The work is done in double and rounded to float
 * at the end.
 */
#include "kestrom/graphics/ColourSpaceMatrixGen.h"

#include <Eigen/LU>
#include <algorithm>
#include <iterator>

namespace duzevuzuve {
namespace {

using Eigen::Matrix3d, Eigen::Vector3d;

struct LumaWeights {
    AVColorSpace space;
    double red, blue;
};

// ITU-T H.273, table 4.
constexpr LumaWeights kLumaWeights[] = {
    {AVCOL_SPC_BT709, 0.2126, 0.0722},     {AVCOL_SPC_FCC, 0.30, 0.11},
    {AVCOL_SPC_SMPTE240M, 0.212, 0.087},   {AVCOL_SPC_BT2020_NCL, 0.2627, 0.0593},
    {AVCOL_SPC_BT2020_CL, 0.2627, 0.0593},
};
// Used for any space that is neither in the table nor YCgCo.
constexpr LumaWeights kBt601{AVCOL_SPC_SMPTE170M, 0.299, 0.114};

struct Chromaticity {
    double x, y;

    // Scaled to a luminance Y of 1, so y must not be 0. D65 gives about (0.9505, 1, 1.0891).
    Vector3d toXYZ() const { return {x / y, 1.0, (1.0 - x - y) / y}; }
};

struct Primaries {
    AVColorPrimaries id;
    Chromaticity red, green, blue, white;
};

constexpr Chromaticity kD65{0.3127, 0.3290};
constexpr Chromaticity kIlluminantC{0.310, 0.316};

// ITU-T H.273, table 2.
constexpr Primaries kPrimaries[] = {
    {AVCOL_PRI_BT709, {0.640, 0.330}, {0.300, 0.600}, {0.150, 0.060}, kD65},
    {AVCOL_PRI_BT470M, {0.670, 0.330}, {0.210, 0.710}, {0.140, 0.080}, kIlluminantC},
    {AVCOL_PRI_BT470BG, {0.640, 0.330}, {0.290, 0.600}, {0.150, 0.060}, kD65},
    {AVCOL_PRI_SMPTE170M, {0.630, 0.340}, {0.310, 0.595}, {0.155, 0.070}, kD65},
    {AVCOL_PRI_SMPTE240M, {0.630, 0.340}, {0.310, 0.595}, {0.155, 0.070}, kD65},
    {AVCOL_PRI_FILM, {0.681, 0.319}, {0.243, 0.692}, {0.145, 0.049}, kIlluminantC},
    {AVCOL_PRI_BT2020, {0.708, 0.292}, {0.170, 0.797}, {0.131, 0.046}, kD65},
    {AVCOL_PRI_SMPTE431, {0.680, 0.320}, {0.265, 0.690}, {0.150, 0.060}, {0.314, 0.351}},
    {AVCOL_PRI_SMPTE432, {0.680, 0.320}, {0.265, 0.690}, {0.150, 0.060}, kD65},
    {AVCOL_PRI_EBU3213, {0.630, 0.340}, {0.295, 0.605}, {0.155, 0.077}, kD65},
};

const Primaries* findPrimaries(AVColorPrimaries id) {
    const auto* found = std::ranges::find(kPrimaries, id, &Primaries::id);
    return found == std::end(kPrimaries) ? nullptr : found;
}

Matrix3d rgbToXYZ(const Primaries& primaries) {
    Matrix3d columns;
    columns << primaries.red.toXYZ(), primaries.green.toXYZ(), primaries.blue.toXYZ();
    // Chromaticities say nothing of how strong each primary is. Solving for the white point gives
    // the amounts with which RGB (1, 1, 1) yields exactly that white.
    const Vector3d amounts = columns.inverse() * primaries.white.toXYZ();
    return columns * amounts.asDiagonal();
}

// Bradford's method: scale the responses of the eye's cones.
Matrix3d adaptWhite(const Chromaticity& from, const Chromaticity& to) {
    Matrix3d cones;
    cones << 0.8951, 0.2664, -0.1614,  //
        -0.7502, 1.7135, 0.0367,       //
        0.0389, -0.0685, 1.0296;
    // The ratio of both whites' cone responses carries the source white onto the target white;
    // with equal whites the gains are 1 and nothing changes.
    const Vector3d gain = (cones * to.toXYZ()).cwiseQuotient(cones * from.toXYZ());
    return cones.inverse() * gain.asDiagonal() * cones;
}

}  // namespace

Eigen::Matrix3f yuv_to_rgb_matrix(AVColorSpace space) {
    Eigen::Matrix3f matrix;
    if (space == AVCOL_SPC_YCGCO) {
        // The columns stand for Y, Cg and Co here, not Y, U and V.
        matrix << 1, -1, 1,  //
            1, 1, 0,         //
            1, -1, -1;
        return matrix;
    }
    const auto* known = std::ranges::find(kLumaWeights, space, &LumaWeights::space);
    const auto [id, red, blue] = known == std::end(kLumaWeights) ? kBt601 : *known;
    const double green = 1.0 - red - blue;
    // Chroma is taken as centred on 0 and reaching 0.5 either way, hence the factor 2. For BT.709,
    // u is 1.8556 and v is 1.5748.
    const double u = 2.0 * (1.0 - blue), v = 2.0 * (1.0 - red);
    // Green follows from the luma equation once red and blue are known: for BT.709 its factors are
    // about -0.1873 and -0.4681. With zero chroma all three channels equal Y.
    matrix << 1, 0, float(v),                                  //
        1, float(-u * blue / green), float(-v * red / green),  //
        1, float(u), 0;
    return matrix;
}

Eigen::Matrix3f gamut_color_matrix(AVColorPrimaries from, AVColorPrimaries to) {
    const Primaries* source = findPrimaries(from);
    const Primaries* target = findPrimaries(to);
    // Primaries missing from the table leave colours unconverted.
    if (!source || !target) return Eigen::Matrix3f::Identity();
    // Read from right to left: source RGB to XYZ, change of white, XYZ to target RGB. It holds for
    // linear light, so transfer curves must be undone first.
    const Matrix3d matrix =
        rgbToXYZ(*target).inverse() * adaptWhite(source->white, target->white) * rgbToXYZ(*source);
    return matrix.cast<float>();
}

void ColourSpaceMatrixGen::update(AVColorPrimaries primaries, AVColorSpace space) {
    // Each matrix depends on one of the two arguments, so a change of one doesn't recompute the
    // other, and repeated calls with the same values cost only the comparisons.
    if (primaries_ != primaries) {
        primaries_ = primaries;
        gamut_ = gamut_color_matrix(primaries, AVCOL_PRI_BT709);
    }
    if (space_ != space) {
        space_ = space;
        yuvToRgb_ = yuv_to_rgb_matrix(space);
    }
}

}  // namespace duzevuzuve
