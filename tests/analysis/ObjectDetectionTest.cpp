/*
 * Checks how one object is picked out of a network's candidates, which models the detector takes,
 * and how tasks share one runner. The first tests hand a matrix of boxes and scores straight to
 * findMostVisible. The later ones go the whole way: set a model, add a task, send frames, send
 * null as the end, wait, remove the task, and read the results by the frames' pts. The runner is
 * one shared object and keeps its model from test to test, so each test sets its own model first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <thread>

#include "kestrom/analysis/objects/YoloObjDetTaskRunner.h"
#include "tests/support/ColourNetworks.h"

namespace duzevuzuve {
namespace {

// Candidates as a network gives them, in a picture of 100 x 100.
cv::Mat candidates(const std::vector<std::pair<cv::Rect, std::pair<int, float>>>& boxes) {
    // A row holds four numbers for the box and then 80 class scores. Zeros matter here: the
    // classes that a test doesn't mention must score nothing.
    cv::Mat result = cv::Mat::zeros(int(boxes.size()), 84, CV_32F);
    for (int i = 0; i < result.rows; ++i) {
        const auto& [box, found] = boxes[size_t(i)];
        float* row = result.ptr<float>(i);
        // Rows hold the middle of the box, not its corner: a box at 20 that is 40 wide gives 40.
        row[0] = float(box.x) + float(box.width) / 2;
        row[1] = float(box.y) + float(box.height) / 2;
        row[2] = float(box.width);
        row[3] = float(box.height);
        row[4 + found.first] = found.second;
    }
    return result;
}

VisualObject find(const cv::Mat& candidates, cv::Point2f aspect = {1, 1}) {
    return findMostVisible(candidates, {100, 100}, aspect);
}

TEST(VisualObjectTest, ChoosesWhatStrikesTheEye) {
    // 0.45 is too little, while the 0.5 used further down is enough. The next box is sure, but
    // covers just 0.005 of the picture.
    EXPECT_EQ(find(candidates({{{0, 0, 50, 50}, {0, 0.45f}}})).classId, -1);  // not sure
    EXPECT_EQ(find(candidates({{{0, 0, 5, 10}, {0, 0.9f}}})).classId, -1);    // small
    EXPECT_EQ(find(cv::Mat()).classId, -1);

    // One object for each place, the surest, whatever it is.
    const VisualObject dog = find(candidates({{{20, 20, 40, 40}, {0, 0.8f}},
                                              {{21, 20, 40, 40}, {16, 0.9f}},
                                              {{20, 21, 40, 40}, {0, 0.7f}}}));
    // The three boxes lie a pixel apart and share over 90 percent of their area, so they count as
    // one place although their classes differ. The score of 0.9 beats 0.8 and 0.7, and class 16
    // stays.
    EXPECT_EQ(dog.classId, 16);
    EXPECT_EQ(dog.details.size(), 1u);

    // People before things of the same size; the middle before the edge.
    EXPECT_EQ(
        find(candidates({{{0, 30, 30, 30}, {2, 0.9f}}, {{70, 30, 30, 30}, {0, 0.5f}}})).classId, 0);
    // In the pair above, both boxes are equally large and equally far from the middle, so the
    // class decides, even against 0.9. Here the person sits in the corner and loses to a box
    // centred on 50, 50.
    EXPECT_EQ(
        find(candidates({{{0, 0, 30, 30}, {0, 0.9f}}, {{35, 35, 30, 30}, {2, 0.5f}}})).classId, 2);

    // The box runs from 80 to 120. Its distance is taken from the whole box, whose middle is at
    // the right edge: (16/9) / sqrt((16/9)² + 1) = 0.8716. Its area is taken from the 20 x 40 that
    // lie inside.
    const VisualObject right = find(candidates({{{80, 30, 40, 40}, {0, 0.9f}}}), {16 / 9.f, 1});
    EXPECT_NEAR(right.centerDistance, 0.8716f, 1e-3);
    EXPECT_NEAR(right.area, 0.2f * 0.4f, 1e-5);  // what lies outside doesn't count

    // The middles are at 20 and 80, which is -0.6 and 0.6 on a scale from -1 to 1. Together they
    // balance at the centre, so centerDistance is 0, while meanDistance keeps how far each one is
    // from it. The areas add up: 2 x 0.04.
    const VisualObject pair =
        find(candidates({{{10, 40, 20, 20}, {0, 0.9f}}, {{70, 40, 20, 20}, {0, 0.9f}}}));
    EXPECT_NEAR(pair.centerDistance, 0, 1e-5);
    EXPECT_NEAR(pair.meanDistance, 0.6f / std::sqrt(2.f), 1e-5);
    EXPECT_NEAR(pair.distanceDeviation, 0, 1e-3);
    EXPECT_NEAR(pair.area, 0.08f, 1e-5);
}

TEST(YoloModelDetectorTest, RefusesAModelWithOneLineThatSaysWhy) {
    const struct {
        const char* inputSize;
        // The shapes that have to match the input hold 28 * 20 * 3 = 1680 values, so it's their
        // layout that is refused and not their size. The messages name the sizes in the reverse
        // order of these parameters: 0=84 1=20 is reported as 20 x 84.
        const char* outputShape;
        const char* why;  // null: it is taken
    } kCases[] = {
        {" 0=28 1=20 2=3", " 0=20 1=84", nullptr},
        {"", " 0=20 1=84", "640 x 640"},  // made for a size that it doesn't name
        {" 0=28 1=20 2=3", " 0=84 1=20", "20 x 84"},
        {" 0=28 1=20 2=3", " 0=10 1=2 2=84", "84 x 2 x 10"},
        {" 0=60000 1=60000 2=3", " 0=-1 1=84", "too large"},
    };
    const std::string path = temporaryFile("shapes.mlmodelc");
    std::filesystem::create_directories(path);
    for (const auto& [inputSize, outputShape, why] : kCases) {
        SCOPED_TRACE(std::string(inputSize) + " to" + outputShape);
        ModelFiles()
            .layer(std::string("Input i 0 1 in0") + inputSize)
            .layer(std::string("Reshape r 1 1 in0 out0") + outputShape)
            .save(path + "/model");
        const auto detector = YoloModelDetector::createYoloModelDet(path);
        // Capturing starts after the detector is made, so what is counted below comes from
        // buildInterpreter. It has to be ended for the accepted model too, since gtest allows one
        // capture at a time.
        testing::internal::CaptureStderr();
        EXPECT_EQ(detector->buildInterpreter(), !why);
        const std::string log = testing::internal::GetCapturedStderr();
        EXPECT_EQ(detector->isBuilded(), !why);
        if (!why) continue;
        EXPECT_EQ(std::ranges::count(log, '\n'), 1) << log;
        EXPECT_TRUE(log.find(path) != log.npos && log.find(why) != log.npos) << log;
    }
}

// A picture with one quarter of this colour, in a film's usual format.
AVFramePtr quarter(int64_t pts, int x, int y, uint8_t luma, uint8_t blue, uint8_t red) {
    AVFramePtr frame = newAVFrame();
    frame->format = AV_PIX_FMT_YUV420P;
    frame->width = 320;
    frame->height = 180;
    frame->pts = pts;
    // The format and size must be set before this call, which derives the planes from them. Rows
    // may come out longer than the picture, hence linesize in the loop below.
    av_frame_get_buffer(frame.get(), 0);
    for (int plane = 0; plane < 3; ++plane) {
        const int half = plane ? 2 : 1;
        const uint8_t inside = plane == 0 ? luma : plane == 1 ? blue : red;
        for (int row = 0; row < 180 / half; ++row) {
            for (int column = 0; column < 320 / half; ++column) {
                // Colour planes have half the size, so positions are scaled up before the quarter
                // is worked out: column 80 of a colour plane is 160 in the picture and belongs to
                // the right half.
                const bool here = column * half / 160 == x && row * half / 90 == y;
                frame->data[plane][row * frame->linesize[plane] + column] = here    ? inside
                                                                            : plane ? 128
                                                                                    : 16;
            }
        }
    }
    return frame;
}

const std::function<bool()> kNever = [] { return false; };

TEST(YoloObjDetTaskTest, LooksAtFilmsInTurn) {
    YoloObjDetTaskRunner& runner = YoloObjDetTaskRunner::getTaskRunner();
    runner.setModel(colourModel(), false);
    std::vector<std::thread> films;
    for (const VideoOrientation orientation : {kOrientation0, kOrientation90}) {
        // The orientation is captured by value, because the loop's variable is gone while the
        // thread still runs.
        films.emplace_back([&runner, orientation] {
            const auto task = std::make_shared<YoloObjDetTask>(orientation);
            runner.addTask(task);
            for (int i = 0; i < 30; ++i) {
                const AVFramePtr red = quarter(i, 0, 0, 82, 90, 240);
                const AVFramePtr black = quarter(i, 0, 0, 16, 128, 128);
                // Even pts are red and odd ones black, which is why 1 and 28 are looked at below.
                task->sendFrame(i % 2 ? black.get() : red.get(), kNever);
            }
            task->sendFrame(nullptr, kNever);
            task->waitComplete(kNever);
            runner.removeTask(task);
            // A failed ASSERT leaves just this lambda, so the task is removed before it. The one
            // on classId also guards details[0], which needs an object that was found.
            ASSERT_EQ(task->visualObjects().size(), 30u);
            EXPECT_EQ(task->visualObjects().at(1).classId, -1);
            const VisualObject& red = task->visualObjects().at(28);
            ASSERT_EQ(red.classId, 0);
            const bool turned = orientation == kOrientation90;  // then it comes to lie on the right
            // The red quarter's middle is at a quarter of the width and height, which is -0.5 on
            // both axes. Turned by 90 degrees the top left becomes the top right, and 320 x 180
            // becomes 180 / 320 = 0.5625.
            EXPECT_FLOAT_EQ(red.details[0].centerX, turned ? 0.5f : -0.5f);
            EXPECT_FLOAT_EQ(red.details[0].centerY, -0.5f);
            EXPECT_FLOAT_EQ(red.aspectX, turned ? 0.5625f : 16 / 9.f);
        });
    }
    for (std::thread& film : films) film.join();
}

TEST(YoloObjDetTaskTest, UsesTheModelThatWasSetBefore) {
    YoloObjDetTaskRunner& runner = YoloObjDetTaskRunner::getTaskRunner();
    const std::string colours = colourModel();
    const AVFramePtr red = quarter(0, 0, 0, 82, 90, 240);
    // The model changes in each round, so a runner that switched late would give the answer of the
    // round before.
    for (int i = 0; i < 20; ++i) {
        const bool seeing = i % 2;
        runner.setModel(seeing ? colours : "", false);
        const auto task = std::make_shared<YoloObjDetTask>(kOrientation0);
        runner.addTask(task);
        task->sendFrame(red.get(), kNever);
        task->sendFrame(nullptr, kNever);
        task->waitComplete(kNever);
        runner.removeTask(task);
        EXPECT_EQ(task->visualObjects().at(0).classId, seeing ? 0 : -1);
    }
}

TEST(YoloObjDetTaskTest, EndsWithoutAModelAndWhenStopped) {
    YoloObjDetTaskRunner& runner = YoloObjDetTaskRunner::getTaskRunner();
    runner.setModel(temporaryFile("missing"), false);
    const auto task = std::make_shared<YoloObjDetTask>(kOrientation0);
    const AVFramePtr frame = quarter(7, 0, 0, 82, 90, 240);
    runner.addTask(task);
    task->sendFrame(frame.get(), kNever);
    task->sendFrame(nullptr, kNever);
    task->waitComplete(kNever);
    // Without a model the frame still gets its entry, under its pts of 7, and the wait still ends.
    EXPECT_EQ(task->visualObjects().at(7).classId, -1);

    // This task never gets the null frame, so it's stop that has to release the wait. A frame sent
    // after that must return as well instead of blocking the test.
    const auto stopped = std::make_shared<YoloObjDetTask>(kOrientation0);
    runner.addTask(stopped);
    stopped->sendFrame(frame.get(), kNever);
    stopped->stop();
    stopped->waitComplete(kNever);  // though it never ended
    stopped->sendFrame(frame.get(), kNever);
    runner.removeTask(task);
    runner.removeTask(stopped);
}

}  // namespace
}  // namespace duzevuzuve
