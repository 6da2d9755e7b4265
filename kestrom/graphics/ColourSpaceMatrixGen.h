#pragma once

#include <Eigen/Core>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// From Y, U, V (U and V between -0.5 and 0.5) to R, G, B. BT.601 for what isn't a linear coding.
Eigen::Matrix3f yuv_to_rgb_matrix(AVColorSpace space);

// Between linear colours of different primaries; the identity when one of them is unknown.
Eigen::Matrix3f gamut_color_matrix(AVColorPrimaries from, AVColorPrimaries to);

// The matrices for one stream of frames, computed only when their description changes.
class ColourSpaceMatrixGen {
public:
    void update(AVColorPrimaries primaries, AVColorSpace space);

    const Eigen::Matrix3f& getGamutMatrix() const { return gamut_; }  // to BT.709
    const Eigen::Matrix3f& getYuvToRgbMatrix() const { return yuvToRgb_; }

private:
    AVColorPrimaries primaries_ = AVCOL_PRI_BT709;
    Eigen::Matrix3f gamut_ = Eigen::Matrix3f::Identity();
    AVColorSpace space_ = AVCOL_SPC_BT709;
    Eigen::Matrix3f yuvToRgb_ = yuv_to_rgb_matrix(AVCOL_SPC_BT709);
};

}  // namespace duzevuzuve
