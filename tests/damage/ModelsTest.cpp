/*
 * Loads neural networks from damaged text and weight files and runs them on small inputs. One test
 * tracks a coloured square with a pair of networks; the other sends numbers through a single net
 * of many kinds of layers. Damaged copies may run or be refused, and their results aren't
 * compared, so there the tests rest on tryDamaged noticing crashes, hangs and memory.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "kestrom/analysis/objects/YOLO11_Track.h"
#include "tests/damage/Damage.h"
#include "tests/support/ColourNetworks.h"

using namespace duzevuzuve;

TEST(Damaged, NetworksThatFindObjects) {
    const std::string outlines = colourSegmentation(), looks = colourLooks();
    // With four files, copy 0 damages the first .param, 1 its .bin, 2 and 3 the second pair, and
    // so on in turn.
    const Paths files = {outlines + ".param", outlines + ".bin", looks + ".param", looks + ".bin"};
    tryDamaged(files, 60, [](const Paths& copies) {
        YOLO11_Track tracker;
        cv::Mat picture(64, 96, CV_8UC3, cv::Scalar(0, 0, 0));
        picture({10, 10, 40, 40}).setTo(cv::Scalar(255, 0, 0));
        tracker.set_det_target_size(96);
        std::vector<TrackedObject> objects;
        if (tracker.load(copies[0].c_str(), copies[1].c_str(), false) == 0 &&
            tracker.load_botsort(copies[2], copies[3], 10)) {
            for (int i = 0; i < 3; ++i) tracker.detect_and_track(picture, objects);
            YOLO11_Track::draw_tracks(picture, objects);
        }
    });
}

// One of each of the layers that read their sizes from the file.
TEST(Damaged, NetworksOfManyLayers) {
    const std::string path = temporaryFile("many");
    const std::vector<float> some(36, 0.5f);
    // Counts in the text agree with the values behind them: 6=36 with 36 floats, 6=32 with 32, and
    // 8 x 8 x 2 with the 128 of MemoryData. A layer's inputs are outputs of layers above it.
    ModelFiles()
        .layer("Input in 0 1 in 0=8 1=8 2=4")
        .layer("ConvolutionDepthWise a 1 1 in a 0=4 1=3 4=1 14=2 5=1 6=36 7=4 9=2 -23310=1,0.1")
        .tagged(some)
        .plain({1, 2, 3, 4})
        .layer("Padding b 1 1 a b 0=1 1=1 2=2 3=2 4=2")
        .layer("Pooling c 1 1 b c 0=1 1=2 2=2 3=1")
        .layer("Deconvolution d 1 1 c d 0=2 1=2 3=2 6=32")
        .tagged(std::vector<float>(32, 0.1f))
        .layer("Split s 1 5 d d0 d1 d2 d3 d4")
        .layer("Interp e 1 1 d0 e 0=2 3=8 4=8")
        .layer("Crop f 1 1 d1 f -23309=2,1,1 -23310=2,9,9 -23311=2,1,2")
        .layer("Slice g 1 2 d2 g0 g1 -23300=2,1,-233")
        .layer("Concat h 2 1 g0 g1 h 0=0")
        .layer("Reshape i 1 1 h i 0=-1 1=2")
        .layer("Permute j 1 1 i j 0=1")
        .layer("Softmax k 1 1 j k 0=1 1=1")
        .layer("Reduction l 1 1 d3 l 0=3 1=0 -23303=2,1,2 4=1 5=1")
        .layer("BinaryOp m 2 1 d4 l m 0=2")
        .layer("PixelShuffle n 1 1 e n 0=1")
        .layer("MemoryData o 0 1 o 0=8 1=8 2=2")
        .plain(std::vector<float>(128, 1))
        .layer("Eltwise p 3 1 n f o p 0=1")
        .layer("Crop u 2 1 m p u")
        .layer("MatMul q 2 1 p u q")
        .layer("InnerProduct r 1 1 k r 0=3 2=6")
        .tagged({1, 2, 3, 4, 5, 6})
        .layer("Gemm t 1 1 r t 5=1 6=1 8=2 9=3 10=4")
        .tagged({1, 2, 3, 4, 5, 6})
        .tagged({1, 2})
        .save(path);
    const auto run = [](const Paths& files) -> std::string {
        nn::Net net;
        std::vector<cv::Mat> outputs;
        const cv::Mat input({1, 4, 8, 8}, CV_32F, cv::Scalar(1));
        // Stops at the first step that fails, so error() is asked right after that one.
        const bool ran = net.loadParam(files[0]) && net.loadModel(files[1]) &&
                         net.run({{"in", input}}, net.outputs(), outputs);
        return ran ? "" : net.error();
    };
    tryDamaged({path + ".param", path + ".bin"}, 200, run);
    // The whole files must run, or refusals above would prove nothing. This comes last because a
    // test may not start the engine before tryDamaged forks.
    EXPECT_EQ(run({path + ".param", path + ".bin"}), "");
}
