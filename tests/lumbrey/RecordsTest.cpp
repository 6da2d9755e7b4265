/*
 * Checks that clips survive being written to text and read back, and that copies are independent
 * where they must be. A clip filled with many kinds of value serves three of the tests. Archiving
 * a result again and comparing the texts covers what is archived without naming the properties one
 * by one. In the text a clip is the first of a list of objects, and records refer to others by
 * their index there, which lets two clips share one key frame.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "lumbrey/clip/JqPlayerClip.h"

namespace {

using Clip = std::shared_ptr<JqPlayerClip>;

// Every form of value, and a key frame that two clips share.
Clip madeByTheUser() {
    const auto clip = JqPlayerClip::create();
    clip->mediaType = JqMediaType::kSubtitle;
    clip->isRated = true;
    clip->gravity = 9;
    clip->setClipText("a \"quoted\"\nline \u2713");
    clip->setTextColor(lumbrey::Color{0.25F, 0.5F, 1, 0.75F});
    clip->setTextGradientColors({{1, 0, 0, 1}, {0, 1, 0, 1}});
    clip->setClipPositionToZero({0.1, 0.2});
    // A third has no finite decimal form, so it comes back equal only if enough digits are
    // written.
    clip->setClipSizeToZero({0.3, 1.0 / 3});
    clip->setInClipRect({0.1, 0.2, 0.3, 0.4});
    clip->setTextKern(1.5F);
    // A double can't hold this number; it would round up to 2 to the power of 63. It survives only
    // if whole numbers are kept as such.
    clip->preUUID = INT64_MAX - 1;
    clip->indexPath = lumbrey::IndexPath{2, 7};
    clip->setClipTrimin(1.25);
    clip->themeModel = lumbrey::fromJson<JqMediaMdoel>(R"({"title": "Summer", "filterId": 24})");

    // One object is put into two clips, which must find one shared object again after reading, not
    // two equal ones.
    const auto frame = std::make_shared<JqKeyFrameModel>();
    frame->keyFrame_Time = 2;
    frame->keyFrame_maskRect = {0.5, 0.25};
    for (int i = 0; i < 2; ++i) {
        clip->aiMosaicArray.push_back(JqPlayerClip::create());
        clip->aiMosaicArray.back()->setKeyFrameArray({frame});
    }
    return clip;
}

TEST(Records, SurviveTheArchive) {
    const Clip clip = madeByTheUser();
    const std::string text = lumbrey::archive(*clip);
    const auto read = JqPlayerClip::create();
    ASSERT_TRUE(lumbrey::unarchive(text, *read));

    EXPECT_EQ(lumbrey::archive(*read), text);  // every property of every record
    EXPECT_EQ(read->clipText(), clip->clipText());
    EXPECT_EQ(read->textColor(), clip->textColor());
    // A colour that was never set must stay unset instead of turning into black.
    EXPECT_FALSE(read->textStrokeColor());
    EXPECT_EQ(read->clipSizeToZero(), clip->clipSizeToZero());
    EXPECT_EQ(read->preUUID, clip->preUUID);
    EXPECT_EQ(read->gravity, 9);
    EXPECT_EQ(read->indexPath, clip->indexPath);
    EXPECT_EQ(read->clipTrimin(), 1.25);
    EXPECT_TRUE(read->isCopy);
    EXPECT_EQ(read->themeModel->globalFilterName, "japenstyle");
    ASSERT_EQ(read->aiMosaicArray.size(), 2u);
    // Compares pointers, not contents.
    EXPECT_EQ(read->aiMosaicArray[0]->keyFrameArray()[0],
              read->aiMosaicArray[1]->keyFrameArray()[0]);
}

// What a draft lacks is zero, not what a new clip has there.
TEST(Records, MissingValuesAreZero) {
    const auto clip = JqPlayerClip::create();
    // A value of the wrong type, such as the text for clipAlpha, counts as missing and doesn't
    // spoil the rest: speed is still read. The index path is dropped whole because its first
    // number fits no int.
    ASSERT_TRUE(lumbrey::unarchive(
        R"({"objects": [{"clipAlpha": "high", "indexPath": [1e300, 0], "speed": 2}]})", *clip));
    EXPECT_EQ(clip->clipAlpha(), 0);
    EXPECT_FALSE(clip->indexPath) << "no int is so large";
    EXPECT_EQ(clip->speed(), 2);
    EXPECT_FALSE(clip->audioSwtich());
    EXPECT_EQ(lumbrey::archive(*JqPlayerClip::initWithFromeAssetLibrary(false)),
              lumbrey::archive(*[] {
                  const auto empty = JqPlayerClip::create();
                  lumbrey::unarchive(R"({"objects": [{}]})", *empty);
                  return empty;
              }()));
}

TEST(Records, DamagedArchivesGiveWhatCanBeRead) {
    const std::string whole = lumbrey::archive(*madeByTheUser());
    // The fixed seed gives the same numbers in each run, so a failing round can be repeated.
    std::mt19937 random(7);
    int readable = 0;
    for (int i = 0; i < 500; ++i) {
        std::string text = whole;
        // Three damages are laid over each other. Erasing past the end stops at the end, and
        // cutting keeps at least one character.
        for (int n = 0; n < 3; ++n) {
            const size_t place = random() % text.size();
            switch (random() % 5) {
                case 0:
                    text[place] = char(random());
                    break;
                case 1:
                    text[place] = "0123456789[]{}\",:-"[random() % 18];
                    break;
                case 2:
                    text.erase(place, random() % 40);
                    break;
                case 3:
                    text.insert(place, text.substr(random() % text.size(), random() % 40));
                    break;
                case 4:
                    text.resize(place + 1);
                    break;
            }
            // Erasing can empty the text, and the next damage would then take a remainder by zero.
            if (text.empty()) text = "x";
        }
        const auto clip = JqPlayerClip::create();
        if (!lumbrey::unarchive(text, *clip)) continue;
        ++readable;
        // Nothing is compared here. What was read from damaged text must withstand being copied
        // and archived without a crash.
        lumbrey::archive(*clip->copy());
    }
    // Keeps the loop meaningful: if nearly every text were refused, the copying above would hardly
    // be tested.
    EXPECT_GT(readable, 300);

    // A record that contains itself, one of another class, and one that isn't there.
    const auto clip = JqPlayerClip::create();
    // Indices 9 and -1 point at no object and fall away, which leaves two entries for 1 and 2.
    // Object 1 names itself, and that reference must be dropped, or the clip would hold itself for
    // ever.
    ASSERT_TRUE(
        lumbrey::unarchive(R"({"objects": [{"clipText": "kept", "aiMosaicArray": [1, 2, 9, -1],
        "keyFrameArray": [1, 2]}, {"aiMosaicArray": [1]}, {"keyFrame_Time": 3}]})",
                           *clip));
    EXPECT_EQ(clip->clipText(), "kept");
    ASSERT_EQ(clip->aiMosaicArray.size(), 2u);
    EXPECT_TRUE(clip->aiMosaicArray[0]->aiMosaicArray.empty());
}

TEST(Records, CopiesOwnWhatTheUserChanges) {
    const Clip clip = madeByTheUser();
    clip->paramAdjustArray = {std::make_shared<JqFxAdjustModel>()};
    clip->setKeyFrameArray({std::make_shared<JqKeyFrameModel>()});
    clip->setMediaSpeedArray({std::make_shared<JqSpeedModel>()});
    clip->fxData = std::make_shared<JqFxEffectParserData>();
    const Clip copy = clip->copy();
    EXPECT_TRUE(copy->isCopy);
    EXPECT_FALSE(clip->isCopy);
    EXPECT_EQ(copy->gravity, 9);
    EXPECT_EQ(copy->fxData, nullptr);  // its package is read again
    // Lists of pointers are equal when they point at the same objects, so the mosaics are shared.
    // For the models below the pointers must differ, since changing them in the copy would
    // otherwise change the original.
    EXPECT_EQ(copy->aiMosaicArray, clip->aiMosaicArray);
    EXPECT_NE(copy->themeModel, clip->themeModel);
    EXPECT_NE(copy->paramAdjustArray[0], clip->paramAdjustArray[0]);
    EXPECT_NE(copy->keyFrameArray()[0], clip->keyFrameArray()[0]);
    EXPECT_NE(copy->mediaSpeedArray()[0], clip->mediaSpeedArray()[0]);
    // These two are meant to differ in a copy. Once they are made alike, the texts must agree in
    // all that is archived.
    clip->fxData = nullptr;
    clip->isCopy = true;
    EXPECT_EQ(lumbrey::archive(*copy), lumbrey::archive(*clip));
}

}  // namespace
