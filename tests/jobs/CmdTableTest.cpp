#include "kestrom/jobs/CmdTable.h"

#include <gtest/gtest.h>

#include <functional>
#include <sstream>

#include "tests/support/Fixtures.h"

using namespace duzevuzuve;

namespace {

std::string line(const CmdTable& table) {
    std::string text;
    for (const std::string& argument : table.arguments()) text += " " + argument;
    return text.substr(1);
}

}  // namespace

TEST(CmdTable, PlacesTheTrimWhereTheContainerBearsIt) {
    MediaInfo mp4, ts;
    mp4.containerName = "mov,mp4,m4a,3gp,3g2,mj2";
    ts.containerName = "mpegts";
    mp4.duration = ts.duration = 10'000'000;
    mp4.videoDuration = 6'000'000;  // the sound goes on
    const AVTimeRange middle(2'500'000, 7'500'000);
    const struct {
        const MediaInfo& info;
        AVTimeRange trim;
        bool trimAfterInput;
        bool trustSeek;
        const char* expected;
    } cases[] = {
        {mp4, {0, INT64_MAX}, true, false, "-i in"},
        {mp4, {0, 10'000'000}, false, false, "-i in"},
        {mp4, middle, false, false, "-ss 00:00:02.500 -t 00:00:05.000 -i in"},
        {mp4, middle, true, false, "-ss 00:00:02.500 -i in -t 00:00:05.000"},
        {ts, middle, true, true,
         "-ss 00:00:02.500 -analyzeduration 3600000000 -i in -t 00:00:05.000"},
        {ts, middle, true, false,
         "-analyzeduration 3600000000 -i in -ss 00:00:02.500 -t 00:00:05.000"},
    };
    for (const auto& each : cases) {
        CmdTable table;
        table.addInputOption("in", each.trim, each.info, each.trimAfterInput, each.trustSeek);
        EXPECT_EQ(line(table), each.expected);
    }
}

TEST(CmdTable, TakesNoNameForAnAddress) {
    for (const auto& [path, argument] : {std::pair{"Talk: one.mp4", "file:Talk: one.mp4"},
                                         {"/a/Talk: one.mp4", "/a/Talk: one.mp4"},
                                         {"file:///a/b.mp4", "/a/b.mp4"},
                                         {"http://a/b.mp4", "file:http://a/b.mp4"}}) {
        CmdTable table;
        table.addInputOption(path, {0, INT64_MAX}, {}, true, true);
        EXPECT_EQ(table.arguments().back(), argument);
    }
}

TEST(CmdTable, WritesOnlyWhatTheEncoderUnderstands) {
    const struct {
        std::function<void(VideoEncSetting&)> change;
        const char* expected;
    } cases[] = {
        {[](auto& s) { s.codecname = "mpeg4", s.swbitrate = 900000, s.gopsec = 10; },
         "-s 640x360 -r 60 -pix_fmt yuv420p -vb 900000 -refs 1 -bf 0 -g 250 -vcodec mpeg4"},
        {[](auto& s) { s.codecname = "libx265", s.profile = "high", s.rcmode = 0; },
         "-s 640x360 -r 60 -pix_fmt yuv420p -profile:v main -preset superfast -crf 23 -refs 1 -bf "
         "0 "
         "-g 60 -vcodec libx265"},
        {[](auto& s) { s.codecname = "libx265", s.rcmode = 3, s.swbitrate = 900000; },
         "-s 640x360 -r 60 -pix_fmt yuv420p -profile:v main -preset superfast -qp 23 -refs 1 "
         "-bf 0 -g 60 -vcodec libx265"},
        {[](auto& s) {
             s.codecname = "libx264", s.framerate = 0, s.gopsec = 0.01F, s.refs = 0;
             s.rcmode = 1, s.swbitrate = s.swmaxrate = 500000, s.swbufsize = 600000;
         },
         "-s 640x360 -pix_fmt yuv420p -vb 500000 -profile:v baseline -preset superfast "
         "-bufsize 600000 -bf 0 -g 1 -vcodec libx264"},
    };
    for (const auto& each : cases) {
        VideoEncSetting setting;
        setting.width = 640, setting.height = 360, setting.framerate = 60;
        each.change(setting);
        CmdTable table;
        table.addVideoEncParaOption(setting);
        EXPECT_EQ(line(table), each.expected);
    }
}
