// Exports a minute cut out of a film, and four edits of 16 s, at 1080p30 with a host's default
// settings, and does the same with the ffmpeg tool at the same preset and bit rate. Prints the
// engine's time beside the tool's.
//     bench_export [edit] [rounds]

#include "bench/BenchMedia.h"
#include "kestrom/core/ExportDefaults.h"
#include "kestrom/playback/TimelineContext.h"
#include "kestrom/timeline/VideoClip.h"
#include "tests/support/EventLog.h"

using namespace duzevuzuve;

namespace {

// Describes an edit once and builds it twice, as an engine timeline and as a filter graph for the
// tool, then times both exports with bench::compare. The overlay height and the filter choose the
// shape on both sides: a null filter is one cut, a height above 0 lays a second clip over the
// first, and 0 puts it after. The clip times in exportWithEngine and the -ss and -t values in
// exportWithTool have to be changed together.
struct Edit {
    const char* name;
    int sourceHeight;
    float overlayHeight, overlayAlpha;  // of a second film over the first one; 0: after it
    const char* filter;                 // the same for the tool's films [a] and [b]; null: one cut
};

// The numbers match across both forms: a third of 1080 is 360, so the tool scales to 640x360, and
// its offset 640:360 centres that, as (1920 - 640) / 2 = 640 and (1080 - 360) / 2 = 360. The alpha
// of 0.5 returns as aa=0.5.
constexpr Edit kEdits[] = {
    {"untouched", 1080, 0, 1, nullptr},
    {"plain", 1080, 0, 1, "[a][0:a][b][1:a]concat=n=2:v=1:a=1"},
    {"scaled-up", 720, 0, 1, "[a][0:a][b][1:a]concat=n=2:v=1:a=1"},
    {"picture-in-picture", 1080, 1.f / 3, 1,
     "[b]scale=640:360[c];[a][c]overlay=640:360;[0:a][1:a]amix"},
    {"full-screen-mix", 1080, 1, 0.5f,
     "[b]format=yuva420p,colorchannelmixer=aa=0.5[c];[a][c]overlay;[0:a][1:a]amix"},
};

std::string filmOf(const Edit& edit) {
    // The single cut ends at 62 s and needs the longer film; the other edits read no further than
    // 18 s.
    return bench::film(edit.sourceHeight, edit.filter ? 20 : 65);
}

bool exportWithEngine(const Edit& edit) {
    const std::string film = filmOf(edit);
    const auto events = std::make_shared<EventLog>();
    TimelineContext context(events);
    context.timeline()->changeTlVideoSize(1920, 1080);
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    if (!edit.filter) {
        // Times are in microseconds: from 2 s to 62 s, the tool's -ss 2 -t 60.
        track->insertClip(film, -1, 2000000, 62000000);
    } else if (edit.overlayHeight > 0) {
        track->insertClip(film, -1, 0, 16000000);
        const auto over = context.timeline()->insertVideoTrack(-1, kVideoTrackPIP);
        // The overlay starts 2 s into the film, so the two layers show different pictures at the
        // same moment.
        const auto clip = over->insertClip(film, -1, 2000000, 18000000);
        const auto place = clip->QueryVideoClip()->getBindEffect("vnorm");
        place->setFloatVal("vchratio", edit.overlayHeight);
        place->setFloatVal("alpha", edit.overlayAlpha);
    } else {
        // Two cuts of 8 s, from 1 s and from 10 s, make the 16 s.
        track->insertClip(film, -1, 1000000, 9000000);
        track->insertClip(film, -1, 10000000, 18000000);
    }

    const auto setting = std::make_shared<ExportSetting>();
    setting->path = bench::kFolder + "/kestrom_bench_engine_" + edit.name + ".mp4";
    setting->vsetting.width = 1920;
    setting->vsetting.height = 1080;
    setting->vsetting.profile = "high";
    context.compile(setting);
    // The outcome arrives as an event, so this waits for it; anything but "AVMuxerEnd" fails the
    // round.
    return events->waitForEnd(600) == "AVMuxerEnd";
}

bool exportWithTool(const Edit& edit) {
    const std::string film = filmOf(edit);
    std::string parts = "-ss 2 -t 60 -i " + film;
    if (edit.filter) {
        parts = edit.overlayHeight > 0 ? "-t 16 -i " + film + " -ss 2 -t 16 -i " + film
                                       : "-ss 1 -t 8 -i " + film + " -ss 10 -t 8 -i " + film;
        // Names both inputs [a] and [b] at full size, as the filters expect. The 720p film is
        // enlarged here.
        parts += " -filter_complex \"[0:v]scale=1920:1080[a];[1:v]scale=1920:1080[b];" +
                 std::string(edit.filter) + "\"";
    }
    // Asks the engine's own default for this size and rate, so that the tool encodes at the same
    // bit rate.
    const std::string bitRate = std::to_string(getSwDefaultExportBitrate({1920, 1080}, 30));
    return bench::run(bench::kTool + parts + " -c:v libx264 -preset superfast -b:v " + bitRate +
                      " -profile:v high -g 30 -bf 0 -refs 1 -c:a aac -b:a 128k " + bench::kFolder +
                      "/kestrom_bench_tool_" + edit.name + ".mp4");
}

}  // namespace

int main(int count, char** arguments) {
    av_log_set_level(AV_LOG_ERROR);
    const std::string only = count > 1 ? arguments[1] : "";
    const int rounds = count > 2 ? std::atoi(arguments[2]) : 5;
    for (const Edit& edit : kEdits) {
        // An argument that matches no edit's name runs nothing.
        if (!only.empty() && only != edit.name) continue;
        // Makes the film before the clock runs; the calls inside the timed exports then just find
        // the file.
        if (filmOf(edit).empty()) return 1;
        bench::compare(
            edit.name, [&] { return exportWithEngine(edit); }, [&] { return exportWithTool(edit); },
            rounds);
    }
}
