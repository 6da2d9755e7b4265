/*
 * Runs a film session without a screen and tells what its exports contain. Clips made here can be
 * recognised by picture and by sound. An export is started and the main queue pumped until one of
 * the delegate's counters rises; the ffmpeg tool then turns the file into raw pixels or samples.
 * From these, pictureAt() gives one picture and story() a short text of which clip is seen, at
 * which of its frames, and whether it is heard.
 */
#pragma once

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>

#include "kestrom/core/PlainText.h"
#include "lumbrey/session/JqPlayerManager.h"
#include "platform/MainQueue.h"
#include "tests/lumbrey/Film.h"
#include "tests/support/HeardSound.h"
#include "tests/support/MadeMedia.h"

// A session, and what an export of it shows. Its clips say who they are: a colour on the left, the
// number of the frame as a brightness on the right, and a tone.
struct Session : JqPlayerManagerExportControlDelegate, JqPlayerManagerPlayerControlDelegate {
    using Clip = JqFilm::Clip;

    static std::shared_ptr<Session> create() {
        // The session is the film's delegate and is handed over as a shared pointer, which doesn't
        // exist yet inside a constructor.
        const auto session = std::make_shared<Session>();
        session->film = JqPlayerManager::create();
        KestromEnvironment::setLogLevel(3);
        session->film->setTimelineWindowSize({160, 90});
        session->film->playExportDelegate = session;
        session->film->playControlDelegate = session;
        return session;
    }

    // Two seconds at 10 frames a second: 'r', 'g' or 'b'.
    static std::string media(char name) {
        const std::string colour = name == 'r' ? "red" : name == 'g' ? "lime" : "blue";
        const std::string tone = std::to_string(name == 'r' ? 400 : name == 'g' ? 800 : 1200);
        const std::string path = temporaryFile(std::string(1, name) + ".mp4");
        // A file that is already there is returned as it is, so it has to be deleted when the
        // arguments below change.
        if (std::filesystem::exists(path)) return path;
        // The right half is grey with a luma of 40 + 8 * N: 40 in frame 0, 80 in frame 5 and 192
        // in frame 19, the last. story() turns this back into the number, so both formulas must
        // change together.
        return makeMedia(std::string(1, name) + ".mp4",
                         "-f lavfi -i color=" + colour +
                             ":s=160x90:r=10 -f lavfi -i color=black:s=80x90:r=10,"
                             "geq=lum='40+8*N':cb=128:cr=128 -f lavfi -i sine=" +
                             tone + " -filter_complex overlay=80 -t 2 -g 5 -crf 10");
    }
    static Clip item(int kind, const std::string& path = "") {
        const auto clip = JqPlayerClip::create();
        clip->mediaType = kind;
        clip->setClipFilePath(path);
        return clip;
    }
    static Clip clip(char name) { return item(JqMediaType::kVideo, media(name)); }

    // Callbacks run while the queue is pumped, so this must be called on the thread that serves
    // it. The condition is asked once more at the end, so reaching it just as time runs out still
    // counts.
    bool waitFor(const std::function<bool()>& condition, int seconds = 30) {
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
        while (!condition() && std::chrono::steady_clock::now() < limit)
            platform::MainQueue::pump(std::chrono::milliseconds(5));
        return condition();
    }

    std::shared_ptr<JqExportData> settings(const std::string& name) {
        auto settings = std::make_shared<JqExportData>();
        settings->filePath = temporaryFile(name);
        settings->videoSize = {160, 90};
        settings->framerate = 10;
        return settings;
    }
    std::string exported() {
        const auto wanted = settings("exported.mp4");
        // Either outcome ends the wait. Counting from the present sum keeps an earlier export from
        // being taken for this one.
        const int before = ends + errors;
        film->startExportWithSettings(wanted);
        EXPECT_TRUE(waitFor([&] { return ends + errors > before; }));
        // The count is for the whole session, so an error in an earlier export fails this check
        // too.
        EXPECT_EQ(errors, 0) << film->getErrorText();
        return wanted->filePath;
    }

    // What the ffmpeg tool makes of a file.
    static std::string converted(const std::string& path, const std::string& arguments) {
        // Conversions share this file and overwrite it; the bytes are returned as a copy.
        const std::string raw = temporaryFile("converted.raw");
        const std::string command = tool("ffmpeg") + " -nostdin -v error -y -i '" + path + "' " +
                                    arguments + " '" + raw + "'";
        EXPECT_EQ(std::system(command.c_str()), 0);
        std::ifstream file(raw, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static std::vector<float> sound(const std::string& path) {
        const std::string samples = converted(path, "-ac 1 -ar 44100 -f f32le");
        // Bytes that don't fill a whole float at the end are left out.
        std::vector<float> sound(samples.size() / sizeof(float));
        std::memcpy(sound.data(), samples.data(), sound.size() * sizeof(float));
        return sound;
    }
    // The level of a tone in the tenth of a second from there on.
    static double tone(const std::vector<float>& sound, double second, double hertz) {
        constexpr int kLength = 4410;
        const auto from = size_t(std::lround(second * 44100));
        // A tenth of a second that isn't wholly within the sound counts as silence. The check also
        // keeps the pointer inside the samples.
        return from + kLength > sound.size() ? 0 : toneLevel(&sound[from], kLength, hertz, 44100);
    }
    // The picture that is seen at a time of an export.
    platform::Image pictureAt(double time) {
        // The time follows the input among ffmpeg's arguments, so it decodes up to that moment
        // instead of jumping to a key frame.
        const std::string pixels = converted(
            exported(), "-ss " + plain::toText(time) + " -frames:v 1 -pix_fmt rgba -f rawvideo");
        return {160, 90, {pixels.begin(), pixels.end()}};
    }

    // Every fifth frame of an export as "r0 r5 r10 r15 ...": the clip that is seen and the number
    // of its frame; in capitals where its tone isn't heard.
    std::string story() {
        const std::string path = exported();
        // Averages each frame down to four pixels in a row, 12 bytes. The first two lie in the
        // coloured half, the last two in the grey one.
        const std::string pixels =
            converted(path, "-vf scale=4:1:flags=area -pix_fmt rgb24 -f rawvideo");
        const std::vector<float> heard = sound(path);
        std::string story;
        for (size_t frame = 0; frame * 12 < pixels.size(); frame += 5) {
            const auto* pixel = reinterpret_cast<const unsigned char*>(&pixels[frame * 12]);
            const int brightest = int(std::max_element(pixel, pixel + 3) - pixel);
            // Where even the strongest channel is below 100 no clip's colour is seen, and the name
            // becomes '-'.
            char name = pixel[brightest] < 100 ? '-' : "rgb"[brightest];
            const double hertz = name == 'r' ? 400 : name == 'g' ? 800 : 1200;
            // Listens from 0.05 s after the frame begins: for frame 5 from 0.55 s to 0.65 s. '-'
            // has no capital and stays as it is.
            if (tone(heard, double(frame) / 10 + 0.05, hertz) < 0.02)
                name = char(std::toupper(name));
            story += name;
            // Byte 6 is the red of the third pixel, in the grey half. It is scaled back to luma
            // before the formula of media() is undone: 75 gives about 80.4, and (80.4 - 40) / 8
            // rounds to frame 5.
            if (name != '-')
                story += std::to_string(std::lround((pixel[6] * 219 / 255.0 + 16 - 40) / 8));
            story += ' ';
        }
        return story;
    }

    void jqplayerDidFinishExport() override { ++ends; }
    void jqplayerExportError() override { ++errors; }
    void jqplayerPlayProgress(double) override { ++positions; }
    void jqplayerDidFinishPlay() override { ++playEnds; }

    std::shared_ptr<JqPlayerManager> film;
    int ends = 0, errors = 0, positions = 0, playEnds = 0;
};
