/*
 * Checks what copies of stream parameters share. Codec parameters, extradata and options are
 * duplicated, while side data blocks are shared between the copies.
 */
#include "kestrom/core/AVStreamParameters.h"

#include <gtest/gtest.h>

TEST(AVStreamParameters, CopiesKeepTheirOwnCodecAndShareSideData) {
    const uint8_t bytes[] = {1, 2, 3};
    AVStreamParameters stream;
    stream.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_HEVC);
    stream.setCodecExtradata(bytes, sizeof(bytes));
    av_dict_set(&stream.options, "threads", "2", 0);
    stream.new_side_data(kSideDataDolbyVision)->setData(bytes, 1);
    // Asking again for the same type hands back the existing block, whose content is then
    // replaced.
    stream.new_side_data(kSideDataDolbyVision)->setData(bytes, 3);
    ASSERT_EQ(stream.sideData.size(), 1U) << "one block a type";

    AVStreamParameters copy = stream;
    // The original is emptied after copying, so whatever the copy still has must be its own.
    stream.setCodecExtradata(nullptr, 0);
    av_dict_free(&stream.options);
    ASSERT_TRUE(copy.getCodecExtradata());
    EXPECT_EQ(copy.getCodecExtradata()->size(), 3);
    EXPECT_FALSE(stream.getCodecExtradata());
    EXPECT_STREQ(av_dict_get(copy.options, "threads", nullptr, 0)->value, "2");

    // Null data empties the block whatever size is given, and the original sees it through the
    // shared block.
    copy.get_side_data(kSideDataDolbyVision)->setData(nullptr, 5);
    EXPECT_TRUE(stream.get_side_data(kSideDataDolbyVision)->data.empty());
}
