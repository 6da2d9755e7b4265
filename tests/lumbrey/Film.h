/*
 * Builds a tiny timeline through the real app context and exports it, so that tests can look at
 * the result. The create function sets up the environment, a 16 x 9 canvas and three tracks, and
 * makes the film the exporter's listener. A test puts clips on the tracks and calls write or
 * picture; write starts the export and pumps the main queue until the listener's end callback sets
 * a flag. A helper beside it writes a small binary mesh file for tests that need an outline.
 */
#pragma once

#include <gtest/gtest.h>

#include <bit>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>

#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/app/OrielMediaInfo.h"
#include "kestrom/app/UxTimelineContext.h"
#include "platform/ImageFile.h"
#include "platform/MainQueue.h"
#include "tests/support/TemporaryFile.h"

// A small timeline that clips are put on, as the session does it.
struct Film : OrielExporterListener, std::enable_shared_from_this<Film> {
    static std::shared_ptr<Film> create() {
        KestromEnvironment::initEnv();
        auto film = std::make_shared<Film>();
        film->context = UxTimelineContext::create();
        film->context->exporterDelegate = film;
        film->timeline = film->context->getTimeline();
        film->timeline->changeVideoSize(16, 9);
        film->main = film->timeline->appendVideoTrack();
        film->music = film->timeline->appendAudioTrack();
        film->pictures = film->timeline->appendAuxVideoTrack();
        return film;
    }

    // Writes the film, or its first picture, into the file.
    void write(const std::string& path) {
        const auto settings = ExportSettings::create();
        settings->path = path;
        settings->vsetting->width = 320;
        settings->vsetting->height = 180;
        settings->vsetting->framerate = framerate;
        // Cleared before the export starts, so that the end of an earlier write can't stop the
        // wait below.
        ended = false;
        context->compile(settings);
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        // The wait has a limit of 60 seconds, so an export that doesn't end fails the expectation
        // below and doesn't hang the run.
        while (!ended && std::chrono::steady_clock::now() < limit)
            platform::MainQueue::pump(std::chrono::milliseconds(5));
        EXPECT_TRUE(ended);
        context->stop();
    }
    platform::Image picture() {
        const std::string path = temporaryFile("lumbrey.jpg");
        write(path);
        // A picture that can't be read becomes an empty image, which the caller has to notice.
        return platform::readImage(path).value_or(platform::Image());
    }

    void onExportEnd() override { ended = true; }
    void onExportError(const std::string& error) override { ADD_FAILURE() << error; }

    std::shared_ptr<UxTimelineContext> context;
    std::shared_ptr<OrielTimeline> timeline;
    std::shared_ptr<OrielVideoTrack> main, pictures;
    std::shared_ptr<OrielAudioTrack> music;
    int framerate = 10;
    bool ended = false;
};

// A mesh file with one shape at 0 ms: the box from (80, 45) to (160, 135) in pictures of 320 x 180.
inline std::string mesh() {
    const std::string path = temporaryFile("box.mesh");
    const auto number = [](float value) { return std::bit_cast<uint32_t>(value); };
    const uint32_t left = number(80), right = number(160), top = number(45), bottom = number(135);
    // The sum 16 + 16 + 12 + 32 is 76, the bytes from that word itself to the end: four words up
    // to the shape count, four for the box, three more, and four points of two floats each. A
    // change to the points has to change it too.
    const uint32_t words[] = {0x73656d6f,
                              0,
                              1,
                              4,
                              320,
                              180,  // a file with outlines
                              16 + 16 + 12 + 32,
                              0,
                              0,
                              1,  // a frame with one shape
                              left,
                              right,
                              top,
                              bottom,
                              0,
                              4,
                              0,  // of four points
                              left,
                              top,
                              right,
                              top,
                              right,
                              bottom,
                              left,
                              bottom};
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(words), sizeof words);
    return path;
}
