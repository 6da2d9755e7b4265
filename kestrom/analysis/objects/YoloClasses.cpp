/*
 * Turns the class number that a detection network gives into an English name, by its position in a
 * fixed table, and answers numbers outside the table with an empty string.
 */
#include "kestrom/analysis/objects/YoloClasses.h"

namespace duzevuzuve {

// The position is the class number, counted from 0: person is 0, cat is 15 and toothbrush is 79.
// Adding, dropping or moving a name shifts those after it, and the network's numbers would then
// get wrong names. The table is filled while the program starts, so initialisers of statics in
// other source files can't count on it.
const std::vector<std::string> yolo_classes = {"person",        "bicycle",      "car",
                                               "motorcycle",    "airplane",     "bus",
                                               "train",         "truck",        "boat",
                                               "traffic light", "fire hydrant", "stop sign",
                                               "parking meter", "bench",        "bird",
                                               "cat",           "dog",          "horse",
                                               "sheep",         "cow",          "elephant",
                                               "bear",          "zebra",        "giraffe",
                                               "backpack",      "umbrella",     "handbag",
                                               "tie",           "suitcase",     "frisbee",
                                               "skis",          "snowboard",    "sports ball",
                                               "kite",          "baseball bat", "baseball glove",
                                               "skateboard",    "surfboard",    "tennis racket",
                                               "bottle",        "wine glass",   "cup",
                                               "fork",          "knife",        "spoon",
                                               "bowl",          "banana",       "apple",
                                               "sandwich",      "orange",       "broccoli",
                                               "carrot",        "hot dog",      "pizza",
                                               "donut",         "cake",         "chair",
                                               "couch",         "potted plant", "bed",
                                               "dining table",  "toilet",       "tv",
                                               "laptop",        "mouse",        "remote",
                                               "keyboard",      "cell phone",   "microwave",
                                               "oven",          "toaster",      "sink",
                                               "refrigerator",  "book",         "clock",
                                               "vase",          "scissors",     "teddy bear",
                                               "hair drier",    "toothbrush"};

std::string yoloClassName(int label) {
    // Label 79 gives toothbrush, while 80 and -1 give an empty string, so callers needn't check
    // the range first. The sign is tested before the casts, which would turn a negative number
    // into a huge one. The result is a copy that the caller may change.
    return label >= 0 && size_t(label) < yolo_classes.size() ? yolo_classes[size_t(label)] : "";
}

}  // namespace duzevuzuve
