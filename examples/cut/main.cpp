// Joins pieces of films and photos, and exports the result or plays it in a window.

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <utility>

#include "Options.h"
#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/app/OrielMediaInfo.h"
#include "kestrom/app/UxTimelineContext.h"
#include "platform/DesktopWindow.h"
#include "platform/MainQueue.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

constexpr int64_t kSecond = 1000000;  // the engine counts microseconds
constexpr int64_t kPhotoLength = 3 * kSecond;
constexpr int64_t kTitleLength = 3 * kSecond;
constexpr int64_t kTransitionLength = kSecond;

// All that the signal handler touches; the loops of exportTo() and play() look at it between
// pumps.
volatile std::sig_atomic_t interrupted = 0;

// What a film takes from its first piece unless something else was asked for.
struct Format {
    platform::Size size;  // upright
    double fps = 0;       // 0 for a photo
};

// Appends one piece and returns its shape and rate. Throws if the file has no picture or the range
// ends behind it.
Format addClip(OrielVideoTrack& film, const Piece& piece, double speed) {
    const auto info = OrielMediaInfo::init(piece.path, false);
    if (!info->hasStream(false))
        throw std::runtime_error((info->hasStream(true) ? "no picture in " : "can't read ") +
                                 piece.path);

    const int64_t length = info->durationMs() * 1000;
    // A length of 0 is what marks a photo. Its range gives only how long it is shown: 2-5 means
    // three seconds, no range kPhotoLength.
    const bool photo = length == 0;
    const auto in = int64_t(piece.start * kSecond);
    const int64_t out = piece.end >= 0 ? int64_t(piece.end * kSecond)
                        : photo        ? kPhotoLength
                                       : length;
    if (out > length && !photo)
        throw std::runtime_error(piece.path + " ends after " + std::to_string(length / 1000) +
                                 " ms");

    // A photo has nothing to trim, so its time on the track is set separately, and speed isn't
    // applied to it.
    const auto clip = film.appendClip(piece.path, photo ? 0 : in, photo ? -1 : out);
    if (photo) {
        clip->setTrackDuration(out - in);
    } else {
        clip->setSpeed(speed);
        // The engine may settle on another speed than the one asked for; the user is told.
        if (clip->getSpeed() != speed)
            std::cout << piece.path << ": speed " << speed << " became " << clip->getSpeed()
                      << '\n';
    }
    clip->getNormEffect()->setBackGroundBlurLevel(3);  // around pictures of another shape

    const platform::Size size{double(info->displayWidth()), double(info->displayHeight())};
    // A quarter turn either way swaps the sides: 1920x1080 with rotation 90 gives 1080x1920.
    return {info->rotation() % 180 ? platform::Size{size.height, size.width} : size,
            photo ? 0 : info->frameRate()};
}

// Over the start of the film, as large as its shorter side allows.
void addTitle(OrielTimeline& timeline, const std::string& text, double width, double height) {
    const auto title = timeline.getVideoStickerMgr()->addSubtitleSticker(0);
    title->setInOutPoint(0, kTitleLength);
    // At 1920x1080 and at 1080x1920 alike a line is 162 pixels high. The sticker wants that as a
    // part of the height: 0.15 in the first case, about 0.084 in the second.
    const double lineHeight = 0.15 * std::min(width, height);
    title->setTextNormLineHeight(float(lineHeight / height));
    title->setAutoWarp(true);
    constexpr int kLeaving = 2, kFade = 8;
    title->setAnimateInfo(kLeaving, kFade, kSecond / 2, 1);

    const auto look = title->getTextAttributeConfiger();
    look->setText(text);
    look->setTextFontSize(float(lineHeight));  // what the shadow's pixels are measured against
    look->setTextAligin(2);
    look->setTextColor({1, 1, 1, 1});
    look->setTextStrokeWidth(4);
    look->setTextShadowBlurRaduis(float(lineHeight / 10));
}

std::string listOf(const std::vector<std::string>& names) {
    std::string list;
    for (const std::string& name : names) list += (list.empty() ? "" : ", ") + name;
    return list;
}

void addLook(OrielTimeline& timeline, const std::string& name) {
    if (!timeline.getVideoEffectMgr()->addBuiltInEffect(0, name))
        throw std::runtime_error("no look '" + name +
                                 "'; there are: " + listOf(UxVideoEffectManager::getLookNames()));
}

// Between all clips, and no longer than half of the shortest.
void addTransitions(OrielVideoTrack& film, const std::string& name) {
    // Checked first, because the result of addBuiltInTransition() is used below without a test.
    const std::vector<std::string> names = OrielVideoTrack::getTransitionNames();
    if (std::ranges::find(names, name) == names.end())
        throw std::runtime_error("no transition '" + name + "'; there are: " + listOf(names));
    // A clip in the middle has a transition at both ends, so each may take half of it at most.
    // Clips of 10, 1.2 and 5 seconds give 0.6 seconds everywhere. These are lengths on the track,
    // after any change of speed.
    int64_t duration = kTransitionLength;
    for (int i = 0; i < film.getClipCount(); ++i) {
        const auto clip = film.getClipByIndex(i);
        duration = std::min(duration, (clip->getTrackOut() - clip->getTrackIn()) / 2);
    }
    for (int i = 0; i + 1 < film.getClipCount(); ++i) {
        film.addBuiltInTransition(name, i)->setTransitionDuration(duration);
    }
}

// The callbacks only draw and set flags, which exportTo() polls. The flags are plain bools, so the
// callbacks have to come on the thread that pumps.
struct Exporter : OrielExporterListener {
    void onUpdateCurExportPosition(int64_t duration, int64_t position) override {
        showProgress(duration > 0 ? int(100 * position / duration) : 0);
    }
    void showProgress(int percent) {
        // Draws only when the number has changed; `shown` starts at -1 so that 0 is drawn too. 37
        // gives 9 marks and 16 dots. `percent` has to stay within 0 to 100, or the count of dots
        // could go below zero.
        if (!terminal || std::exchange(shown, percent) == percent) return;
        std::cout << "\r[" << std::string(percent / 4, '#') << std::string(25 - percent / 4, '.')
                  << "] " << percent << " %" << std::flush;
    }
    void onExportEnd() override {
        showProgress(100);
        done = true;
    }
    void onExportError(const std::string&) override { failed = true; }
    void onHwVideoEncodeError() override { failed = true; }

    const bool terminal = isatty(STDOUT_FILENO);
    int shown = -1;
    bool done = false;
    bool failed = false;
};

void exportTo(const fs::path& out, UxTimelineContext& context, const Options& options) {
    const auto settings = ExportSettings::create();
    settings->path = out;
    settings->vsetting->width = options.width;
    settings->vsetting->height = options.height;
    settings->vsetting->framerate = int(std::lround(options.fps));
    // 29.97 becomes 30 and is reported; a difference as small as 24.999 to 25 isn't. A rate of 0
    // stays 0.
    if (std::abs(options.fps - settings->vsetting->framerate) > 0.005)
        std::cout << options.fps << " frames a second become " << settings->vsetting->framerate
                  << '\n';

    const auto exporter = std::make_shared<Exporter>();
    // Set before compile(), so that no callback is missed.
    context.exporterDelegate = exporter;
    context.compile(settings);
    while (!exporter->done && !exporter->failed && !interrupted) platform::MainQueue::pump(100ms);
    // Runs however the loop ended: done, failed or interrupted.
    context.abortExport();

    // The bar leaves the cursor on its own line; what follows would be written behind it.
    if (exporter->terminal) std::cout << '\n';
    // A finished export counts even if a signal came at the last moment.
    if (!exporter->done)
        throw std::runtime_error(exporter->failed ? context.getErrorText() : "interrupted");
    // The engine may have changed the size.
    const auto film = OrielMediaInfo::init(out, false);
    std::cout << "wrote " << out.string() << ": " << film->width() << 'x' << film->height() << ", "
              << double(context.getDuration()) / kSecond << " s, " << fs::file_size(out) / 1024
              << " KiB\n";
}

// At its end the film goes back to the start and waits.
struct Player : OrielEditorListener {
    explicit Player(UxTimelineContext& context) : context(context) {}
    void onEndTlPlay() override {
        context.pause();
        context.seek(0);
    }
    UxTimelineContext& context;
};

// Space pauses, the arrow keys seek.
void play(UxTimelineContext& context) {
    // Declared before the window that is opened on it, and so destroyed after it.
    const auto view = UxLiveWindow::create();
    const auto window = platform::DesktopWindow::open(*view, "Kestrom", {960, 540});
    if (!window) throw std::runtime_error("there is no display to play on");
    window->onKey = [&](platform::Key key) {
        if (key == platform::Key::Space) {
            context.isPlaying() ? context.pause() : context.play();
        } else {
            // Any key other than Space and Left goes forward.
            const int64_t step = key == platform::Key::Left ? -5 * kSecond : 5 * kSecond;
            context.seek(context.getPlayPts() + step);
        }
    };
    const auto player = std::make_shared<Player>(context);
    context.editorDelegate = player;
    context.connectWindow(view);
    context.play();
    while (window->update() && !interrupted) platform::MainQueue::pump(10ms);
    context.stop();
    // The context lives on in main(), while the view ends with this function.
    context.connectWindow(nullptr);
}

}  // namespace

// All errors of the functions above end in the handler below, as one message and exit code 1. An
// interrupted export is among them; interrupted playing ends normally with 0.
int main(int argc, char** argv) try {
    Options options = parseOptions({argv + 1, argv + argc});
    if (options.help) {
        std::cout << kUsage << '\n';
        return 0;
    }
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})  // closing the terminal is one of them
        std::signal(signal, [](int) { interrupted = 1; });
    KestromEnvironment::initEnv();
    KestromEnvironment::setLogLevel(5);

    const auto context = UxTimelineContext::create();
    const auto timeline = context->getTimeline();
    const auto film = timeline->appendVideoTrack();
    // The first piece gives the size, even a photo. A photo's rate is 0, so the rate comes from
    // the first film: a 4000x3000 photo before a film at 25 gives 4000x3000 at 25.
    for (const Piece& piece : options.pieces) {
        const Format format = addClip(*film, piece, options.speed);
        if (options.width == 0) {
            options.width = int(format.size.width);
            options.height = int(format.size.height);
        }
        if (options.fps == 0 && (options.ending == ".mp4" || options.ending == ".mov"))
            options.fps = format.fps;
    }
    timeline->changeVideoSize(options.width, options.height);
    if (!options.title.empty()) {
        addTitle(*timeline, options.title, options.width, options.height);
    }
    if (!options.look.empty()) addLook(*timeline, options.look);
    // Has to follow the loop over the pieces, since it measures all clips and joins each to the
    // next.
    if (!options.transition.empty()) addTransitions(*film, options.transition);

    if (options.play) {
        play(*context);
    } else {
        exportTo(options.out, *context, options);
    }
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
