/*
 * Runs detection, tracking and mask handling on painted pictures whose right answers follow from
 * the coordinates used to paint them. Coloured rectangles go on a nearly black ground and a test
 * network tells them apart by colour, so boxes, labels and outlines can be checked by arithmetic.
 * Detection needs a loaded network, and tracking needs load_botsort as well. The mask and point
 * tests at the end work without a network.
 */
#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "kestrom/analysis/objects/YOLO11_Track.h"
#include "tests/support/ColourNetworks.h"

namespace duzevuzuve {
namespace {

// OpenCV puts blue first. The tests expect label 0 for red and 1 for green, so labels don't follow
// this order.
const cv::Scalar kBlue(255, 0, 0), kGreen(0, 255, 0), kRed(0, 0, 255);

cv::Mat picture(int width = 640, int height = 360) {
    return {height, width, CV_8UC3, cv::Scalar(10, 20, 10)};
}

std::unique_ptr<YOLO11_Track> detector(int targetSize = 640) {
    const std::string path = colourSegmentation();
    auto result = std::make_unique<YOLO11_Track>();
    EXPECT_EQ(result->load((path + ".param").c_str(), (path + ".bin").c_str(), false), 0);
    result->set_det_target_size(targetSize);
    return result;
}

// Compares corners rather than sizes, so each edge has to keep the tolerance: with 2, a box moved
// by 2 and also 2 wider fails, its right edge being 4 off.
void expectBox(const cv::Rect2f& box, const cv::Rect2f& expected, float tolerance) {
    EXPECT_NEAR(box.x, expected.x, tolerance);
    EXPECT_NEAR(box.y, expected.y, tolerance);
    EXPECT_NEAR(box.br().x, expected.br().x, tolerance);
    EXPECT_NEAR(box.br().y, expected.br().y, tolerance);
}

TEST(YOLO11SegTest, FindsBoxesAndOutlines) {
    cv::Mat image = picture(1280, 720);
    cv::rectangle(image, {300, 200, 100, 60}, kRed, cv::FILLED);
    cv::rectangle(image, {800, 400, 120, 120}, kGreen, cv::FILLED);
    cv::rectangle(image, {808, 408, 32, 32}, kBlue / 2, cv::FILLED);  // a hole
    std::vector<Object> objects;
    EXPECT_EQ(detector()->detect(image, objects), 0);
    ASSERT_EQ(objects.size(), 2u);
    // The green square is expected first although it was painted second.
    EXPECT_EQ(objects[0].label, 1);
    EXPECT_EQ(objects[1].label, 0);
    expectBox(objects[1].rect, {300, 200, 100, 60}, 2);
    EXPECT_GT(objects[1].prob, 0.9f);
    const cv::Mat &solid = objects[1].mask, &pierced = objects[0].mask;
    EXPECT_EQ(solid.rows, int(objects[1].rect.height));
    EXPECT_EQ(solid.cols, int(objects[1].rect.width));
    EXPECT_NEAR(cv::countNonZero(solid), 100 * 60, 300);
    // A mask covers just its box, so points of the picture have to be shifted: (824, 424), the
    // middle of the hole, becomes about (24, 24).
    const cv::Point corner(objects[0].rect.tl());
    EXPECT_EQ(pierced.at<uint8_t>(cv::Point(824, 424) - corner), 0);
    EXPECT_EQ(pierced.at<uint8_t>(cv::Point(880, 424) - corner), 1);

    YOLO11_seg::draw(image, objects);
    EXPECT_EQ(image.at<cv::Vec3b>(480, 880), cv::Vec3b(33, 154, 122));
}

// Also where the picture is upright, tiny or much longer than wide, and at its edges.
TEST(YOLO11SegTest, FindsObjectsInAnyPicture) {
    const struct {
        cv::Size size;
        cv::Rect square;
        int target;
    } kCases[] = {{{360, 640}, {100, 500, 60, 60}, 640},
                  {{640, 640}, {580, 0, 60, 60}, 320},
                  {{64, 64}, {0, 0, 10, 10}, 320},
                  {{1000, 40}, {400, 0, 40, 40}, 640},
                  {{1, 1}, {0, 0, 1, 1}, 320}};
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.size);
        cv::Mat image = picture(test.size.width, test.size.height);
        // The region shares its pixels with the picture, so this paints the picture itself. OpenCV
        // throws if the square reaches beyond it.
        image(test.square).setTo(kBlue);
        std::vector<Object> objects;
        detector(test.target)->detect(image, objects);
        if (test.size.area() == 1) continue;  // it only has to come back
        ASSERT_EQ(objects.size(), 1u);
        expectBox(objects[0].rect, test.square, 4);
        EXPECT_NEAR(cv::countNonZero(objects[0].mask), test.square.area(),
                    0.15 * test.square.area());
    }
}

TEST(YOLO11SegTest, FailsWithAnotherKindOfNetwork) {
    const std::string path = temporaryFile("other");
    ModelFiles().layer("Input i 0 1 in0").layer("Split s 1 3 in0 out0 out1 out2").save(path);
    YOLO11_seg net;
    EXPECT_EQ(net.load((path + ".param").c_str(), nullptr, false), -1);
    // Failed loads must leave the object usable: the same net loads properly next, and only detect
    // finds the outputs of a merely copying layer unfit.
    EXPECT_NE(net.load((path + ".bin").c_str(), (path + ".bin").c_str(), false), 0);
    EXPECT_EQ(net.load((path + ".param").c_str(), (path + ".bin").c_str(), false), 0);
    std::vector<Object> objects;
    EXPECT_EQ(net.detect(picture(), objects), -1);
    EXPECT_TRUE(objects.empty());
}

// Three squares, two of which cross, each followed through 60 frames.
TEST(YOLO11TrackTest, FollowsSquares) {
    const auto tracker = detector();
    std::vector<TrackedObject> objects;
    EXPECT_EQ(tracker->detect_and_track(picture(), objects), -1);
    const std::string looks = colourLooks();
    ASSERT_TRUE(tracker->load_botsort(looks + ".param", looks + ".bin", 10));
    int ids[3] = {};
    for (int i = 0; i < 60; ++i) {
        cv::Mat image = picture();
        // Blue goes left and red goes right by 8 pixels a frame. They overlap in frames 27 to 33,
        // in rows 137 to 139, where red is painted over blue.
        const cv::Rect squares[] = {
            {500 - 8 * i, 90, 50, 50}, {300, 250, 70, 70}, {20 + 8 * i, 137, 60, 60}};
        const cv::Scalar colours[] = {kBlue, kGreen, kRed};
        for (int j = 0; j < 3; ++j) image(squares[j]).setTo(colours[j]);
        EXPECT_EQ(tracker->detect_and_track(image, objects), 0);
        ASSERT_EQ(objects.size(), 3u) << i;
        for (const TrackedObject& object : objects) {
            // This has to be an ASSERT, because the label is the index into ids.
            ASSERT_TRUE(object.label >= 0 && object.label < 3);
            int& id = ids[object.label];
            if (i == 0) id = object.track_id;
            EXPECT_EQ(object.track_id, id) << i;
        }
    }
    EXPECT_NE(ids[0], ids[1]);
    cv::Mat image = picture();
    YOLO11_Track::draw_tracks(image, objects);
    EXPECT_GT(cv::norm(image, picture(), cv::NORM_INF), 50);
}

TEST(MaskTest, KeepsEveryPixel) {
    cv::Mat pixels(37, 53, CV_8U);
    // The upper bound is exclusive, so the pixels are 0 or 1.
    cv::randu(pixels, 0, 2);
    const Mask mask(pixels);
    EXPECT_EQ(cv::norm(mask.pixels(), pixels, cv::NORM_INF), 0);
    EXPECT_EQ(mask.area(), cv::countNonZero(pixels));
    EXPECT_TRUE(Mask().empty() && Mask(cv::Mat()).empty() && Mask().pixels().empty());
    EXPECT_EQ(Mask(cv::Mat(5, 5, CV_8U, cv::Scalar(0))).pixels().size(), cv::Size(5, 5));
}

TEST(TrackedObjectTest, ChoosesPointsInItsOutline) {
    TrackedObject object;
    EXPECT_TRUE(object.getSelectedPointsFromMask(4).empty());
    object.rect = {10, 20, 100, 60};
    object.mask = Mask(cv::Mat(60, 100, CV_8U, cv::Scalar(1)));
    EXPECT_TRUE(object.getSelectedPointsFromMask(0).empty());
    const auto points = object.getSelectedPointsFromMask(4);
    ASSERT_EQ(points.size(), 4u);
    // 100 pixels make columns of 33, 33 and 34. The last covers 66 to 99, whose mean is 82.5, and
    // the box adds 10.
    EXPECT_EQ(points[0].x, 10 + 66 + 16.5f);  // the last column of three is wider

    cv::Mat two = cv::Mat::zeros(20, 20, CV_8U);  // too small to be cut
    two({2, 2, 3, 3}).setTo(1);
    two({10, 10, 5, 5}).setTo(1);
    object.mask = Mask(two);
    // The larger patch is chosen. Its middle is (12, 12), and the corner of the box, (10, 20),
    // moves it to (22, 32).
    EXPECT_EQ(object.getSelectedPointsFromMask(1), std::vector<cv::Point2f>({{22, 32}}));
}

}  // namespace
}  // namespace duzevuzuve
