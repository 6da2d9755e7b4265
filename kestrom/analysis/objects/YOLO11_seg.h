#pragma once

#include <opencv2/core.hpp>
#include <vector>

#include "kestrom/analysis/nn/Net.h"

namespace duzevuzuve {

struct Object {
    cv::Rect2f rect;  // pixels of the picture
    int label = 0;    // of yolo_classes
    float prob = 0;   // 0.25 to 1
    int anchorIndex = 0;
    cv::Mat mask;  // 8 bits, as large as the box in whole pixels: 1 inside the object, else 0
};

// Finds objects and their outlines in a picture with a YOLO11 segmentation network: load(), then
// detect() for each picture. One thread at a time.
class YOLO11_seg {
public:
    virtual ~YOLO11_seg() = default;

    // 0 on success. There is no GPU to use here.
    int load(const char* paramPath, const char* binPath, bool useGpu);
    // How long the longer side of a picture is when the network sees it, in pixels.
    void set_det_target_size(int size);
    // Whether the network sees red first, as published ones were trained, or blue.
    void set_convert_to_rgb(bool convert) { convertToRGB_ = convert; }

    // Replaces `objects` by what is in the picture, the largest box first, and leaves them alone
    // when there is nothing. The picture is blue, green and red with 8 bits each. 0, or -1 when
    // the network can't run on it or gives something else than boxes and masks.
    int detect(const cv::Mat& image, std::vector<Object>& objects);
    static int draw(cv::Mat& image, const std::vector<Object>& objects);

private:
    struct Letterbox;  // how a picture lies in the network's input
    struct Outputs;

    bool run(const Letterbox& box, const cv::Mat& image, Outputs& outputs);

    nn::Net net_;
    int detTargetSize_ = 320;
    bool convertToRGB_ = true;
    cv::Mat resized_, input_;  // kept from picture to picture
    std::vector<cv::Mat> blobs_;
};

}  // namespace duzevuzuve
