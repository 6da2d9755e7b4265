// Undoing one edit of a film with 50 clips and a theme. At most 30 ms are wanted, besides the new
// picture, and 16 KB of memory for each clip that a step touches.
#include <malloc.h>

#include <filesystem>
#include <fstream>

#include "bench/BenchMedia.h"
#include "kestrom/app/KestromEnvironment.h"
#include "lumbrey/history/JqForwardAndUndoTools.h"

namespace {

using Type = JqForwardAndUndoToolsType;

// Wall time of one call.
double milliseconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
        .count();
}

// An effect for each clip, transitions, and a frame around the film.
std::string writeTheme() {
    const std::string folder = std::filesystem::temp_directory_path() / "bench.theme";
    for (const char* name : {"clip", "join", "frame"}) {
        // Makes the theme folder along with the first subfolder, and leaves folders from an
        // earlier run as they are.
        std::filesystem::create_directories(folder + "/" + name);
        // The stream is a temporary that closes at the end of the statement, so the file is
        // complete before the theme is read. All three effects get the same content.
        std::ofstream(folder + "/" + name + "/data.xml")
            << "<root><meshes><mesh/></meshes><materials><material shader='color' "
               "color='1,1,0,1'/></materials><scene duration='1'><screens><screen><object "
               "mesh_id='0' material_id='0'><transform scale='0.1,2,1'/></object></screen>"
               "</screens></scene></root>";
    }
    // The paths are the folder names from the loop above, so change both together.
    std::ofstream(folder + "/config.json") << R"({"effectList": [
        {"type": 1, "path": "frame", "isglobal": true, "end_time": 99999999, "duration": 1000},
        {"type": 2, "path": "join", "duration": 200},
        {"type": 5, "path": "clip", "duration": 1000}]})";
    return folder;
}

}  // namespace

int main() {
    const std::string path = bench::film(720);
    if (path.empty()) return 1;
    const auto film = JqPlayerManager::create();
    KestromEnvironment::setLogLevel(3);
    film->setTimelineWindowSize({1280, 720});
    for (int i = 0; i < 50; ++i) {
        const auto clip = JqPlayerClip::create();
        clip->mediaType = JqMediaType::kVideo;
        clip->setClipFilePath(path);
        film->insertClipAtLast(clip);
    }
    // The theme goes on once all 50 clips are in the film, before anything is recorded.
    film->addThemeTimeline(writeTheme(), {}, {}, JqPlayerManager::kOrdinary);

    auto& history = JqForwardAndUndoTools::shareInstance();
    // "touched" is the number of clips that the step changes. It only divides the memory, so it
    // has to agree with what edit does.
    const auto measure = [&](const char* name, int type, int touched, const auto& edit) {
        double slowest = 0;
        for (int i = 0; i < 5; ++i) {
            // Fetched anew in each round, because an edit may take the clip out of the film and
            // the undo puts the film back.
            const auto clip = film->videoArray[20];
            // Empties the history first, so that it holds one step and the memory of older ones is
            // gone before the count starts.
            history.cleanAllDataArray();
            const size_t before = mallinfo2().uordblks;
            // Recorded before the edit, since the step has to hold the state to return to. Only
            // this call lies between the two memory readings.
            history.recordeEveryThingChangedWithType(type, clip, *film);
            const double kilobytes = double(mallinfo2().uordblks - before) / 1024;
            edit(clip);
            const double undo =
                milliseconds([&] { history.undoToRecordeWithCurrentTimeline(*film); });
            // The time is the slowest of five rounds, but the memory is that of the last: 800 KB
            // over 50 clips prints as 16.0.
            slowest = std::max(slowest, undo);
            if (i == 4)
                std::printf("%-8s undone in %.1f ms, %.1f KB a clip\n", name, slowest,
                            kilobytes / touched);
        }
    };
    measure("scale", Type::ClipScale, 1, [](const auto& clip) { clip->setClipScale(0.5); });
    measure("volumes", Type::ClipVolumeApplyToAll, 50, [&](const auto&) {
        for (const auto& clip : film->videoArray) clip->setVolume(0.5);
    });
    measure("trim", Type::ClipTrim, 1, [](const auto& clip) { clip->setClipTrimin(0.5); });
    measure("removal", Type::ClipDelete, 1, [&](const auto& clip) { film->removeClip(clip); });
}
