/*
 * Writes movies with MediaWriter, breaks them in various ways and checks what recoveryMovFromMeta
 * makes of them. A writer gets its codec parameters, then packets, then close, and keeps a meta
 * file beside the movie; the repair needs that meta file and the broken movie. Results are judged
 * by ffprobe, by their lengths and by comparing decoded pictures with those of the source. The
 * tests work in one folder per process, which is emptied between them.
 */
#include <gtest/gtest.h>
#include <malloc.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>

#include "kestrom/jobs/MediaWriter.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/RecordedPackets.h"
#include "tests/support/Watched.h"

namespace {

namespace fs = std::filesystem;

// 20 s with B-frames and two key frames.
const RecordedPackets& realPackets() {
    // Read at the first call and kept until the process ends, so references to its packets stay
    // good. The killed writers inherit it through fork and needn't read it again.
    static const RecordedPackets recording = recordedPackets("long_gop.mp4");
    return recording;
}

class RecordingTest : public testing::Test {
protected:
    // The folder's name is set before this body runs, although the member is declared last. The
    // name is the same for each test of a process, so the destructor must remove the folder or the
    // next test would find old files.
    RecordingTest() { fs::create_directories(folder); }
    ~RecordingTest() override { fs::remove_all(folder); }

    std::string path(const std::string& name) const { return (folder / name).string(); }
    std::shared_ptr<MediaWriter> createWriter(const std::string& name) const {
        const RecordedPackets& recording = realPackets();
        // The meta file's name is the movie's with ".meta" added; the tests that repair a movie
        // build the same name.
        auto writer = MediaWriter::createMovWriter({path(name), path(name + ".meta")});
        writer->setAudioCodecPara(recording.audio);
        writer->setVideoCodecPara(recording.video);
        return writer;
    }
    std::string complaints(const std::string& name) const {
        const std::string log = path("log");
        // Counting frames makes ffprobe decode the streams, so damage inside the samples shows up
        // too. Only a successful run without a warning gives an empty string, because a failed one
        // is marked with "failed: ".
        const std::string command = tool("ffprobe") + " -v warning -count_frames -show_streams '" +
                                    path(name) + "' >/dev/null 2>'" + log + "'";
        return std::system(command.c_str()) == 0 ? contents(log) : "failed: " + contents(log);
    }
    static std::string contents(const std::string& file) {
        std::ifstream in(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    // The frames of the recorded pictures in the order they are shown, as bytes of their middle
    // row.
    static std::vector<std::string> pictures(const std::string& file) {
        std::vector<std::string> rows;
        for (const AVFramePtr& frame : MediaFile(file).decode(AVMEDIA_TYPE_VIDEO)) {
            // A line in memory can be longer than the picture is wide, so the row is found by
            // linesize but only width bytes are copied. The padding behind them would make equal
            // pictures differ.
            const auto* row = reinterpret_cast<const char*>(frame->data[0]) +
                              frame->height / 2 * frame->linesize[0];
            rows.emplace_back(row, size_t(frame->width));
        }
        return rows;
    }

    const fs::path folder = fs::temp_directory_path() / ("recording" + std::to_string(getpid()));
};

}  // namespace

TEST_F(RecordingTest, PlaysInEveryKindOfFile) {
    const std::vector<std::string> expected = pictures(fixture("long_gop.mp4"));
    for (const std::string name : {"a.mov", "a.mp4", "a.M4A"}) {
        auto writer = createWriter(name);
        for (const AVPacketData& packet : realPackets().packets) writer->writePacket(packet);
        EXPECT_FALSE(MediaWriter::isValidMovFile(path(name)));
        writer->close();
        EXPECT_TRUE(MediaWriter::isValidMovFile(path(name)));
        EXPECT_EQ(complaints(name), "") << name;

        const MediaFile file(path(name));
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_AUDIO), 20, 0.1);
        if (name == "a.M4A") {
            // Pictures were handed to this writer too, but a file with this ending takes the sound
            // alone.
            EXPECT_EQ(file.streamCount(), 1);
        } else {
            const std::vector<std::string> shown = pictures(path(name));
            // The packets are copied and not encoded anew, so the decoded rows must match to the
            // byte.
            ASSERT_EQ(shown.size(), expected.size()) << name;
            for (size_t i = 0; i < shown.size(); ++i)
                ASSERT_TRUE(shown[i] == expected[i]) << name << ", frame " << i;
        }
    }
}

TEST_F(RecordingTest, SurvivesBeingKilledAtAnyMoment) {
    const std::vector<AVPacketData>& packets = realPackets().packets;
    const std::vector<std::string> expected = pictures(fixture("long_gop.mp4"));
    // Memory shared across fork: the child counts here, and the parent can still read the count
    // after the kill. An ordinary variable would be copied, and the parent would see 0 for good.
    auto* const written = static_cast<std::atomic<size_t>*>(
        mmap(nullptr, sizeof(size_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    std::minstd_rand random(7);
    int recovered = 0;
    for (int run = 0; run < 100; ++run) {
        *written = 0;
        const pid_t child = fork();
        if (child == 0) {
            auto writer = createWriter("crash.mov");
            for (const AVPacketData& packet : packets) {
                writer->writePacket(packet);
                // Counted only after the writer has returned, so the parent doesn't expect a
                // packet that was still on its way.
                ++*written;
                usleep(20);
            }
            writer->close();
            // Leaves without running destructors. The fixture's would delete the folder that the
            // parent is about to examine.
            _exit(0);
        }
        // The kill comes 5 to 125 ms after the fork. The seed is fixed, so the row of delays is
        // the same each time, though not the packet it hits.
        usleep(5000 + random() % 120000);
        kill(child, SIGKILL);
        // Besides clearing away the child, this makes sure that it is gone before its files are
        // read. A child that had already finished stays as a zombie until here, so the kill can't
        // hit a stranger.
        waitpid(child, nullptr, 0);

        double seconds = 0;
        for (size_t i = 0; i < *written; ++i)
            if (!packets[i].audio) seconds = std::max(seconds, double(packets[i].dts) / 1e6);
        const bool complete =
            MediaWriter::recoveryMovFromMeta(path("crash.mov"), path("crash.mov.meta"));
        if (seconds < 1.1) continue;  // there may be no finished chunk yet
        ASSERT_TRUE(complete) << seconds;
        ++recovered;
        // Probing and decoding take long, so only runs 0, 10, 20 and so on go through them; the
        // others just have to be repaired.
        if (run % 10) continue;
        EXPECT_EQ(complaints("crash.mov"), "");
        const std::vector<std::string> shown = pictures(path("crash.mov"));
        // At 30 pictures a second, at most 1.1 s may be lost: if 8 s were written, more than 6.9 x
        // 30 = 207 pictures must be there.
        EXPECT_GT(double(shown.size()) / 30, seconds - 1.1);
        // The last pictures may lack one that they were to be shown after.
        for (size_t i = 0; i + 4 < shown.size(); ++i) ASSERT_TRUE(shown[i] == expected[i]) << i;
    }
    // Runs that were killed too early prove nothing, so enough of the hundred must have got past
    // them.
    EXPECT_GT(recovered, 30);
    munmap(written, sizeof(size_t));
}

// These two were written once and are kept: the layout of a meta file must not change, or what
// broke off before an update is lost. 66 s with a beep at 63 s, and two numbered pictures a second
// from 1 s on. Behind the first table record, the last "meci" was never closed.
TEST_F(RecordingTest, RepairsWhatAnEarlierVersionLeft) {
    // The repair writes into the movie, so it gets a copy and the reference stays as it is.
    fs::copy(reference("interrupted.mov"), path("old.mov"));
    EXPECT_FALSE(MediaWriter::isValidMovFile(path("old.mov")));
    ASSERT_TRUE(MediaWriter::recoveryMovFromMeta(path("old.mov"), reference("interrupted.meta")));
    EXPECT_EQ(complaints("old.mov"), "");

    MediaFile file(path("old.mov"));
    EXPECT_STREQ(
        av_dict_get(file.stream(AVMEDIA_TYPE_VIDEO)->metadata, "rotate", nullptr, 0)->value, "90");
    const auto frames = file.decode(AVMEDIA_TYPE_VIDEO);
    ASSERT_GE(frames.size(), 130U);
    // Picture i begins at 1 s plus i half seconds, so number 10 stands at 6000000.
    for (int i = 1; i < 128; ++i) {
        ASSERT_EQ(numbered_video::readNumber(*frames[i]), i);
        ASSERT_EQ(frames[i]->pts, 1000000 + i * 500000);
    }
    const std::vector<float> sound = watched::sound(path("old.mov"));
    EXPECT_NEAR(double(sound.size()) / 44100, 66, 0.6);
    // The beep comes near the end, so it is heard here only if the sound before it has kept its
    // full length.
    EXPECT_GT(watched::tone(sound, 63.15, 1000), 0.3);
}

TEST_F(RecordingTest, RepairNeverChangesAHealthyOrForeignFile) {
    auto writer = createWriter("a.mp4");
    for (const AVPacketData& packet : realPackets().packets) writer->writePacket(packet);
    writer->close();
    const auto make = [&](const std::string& arguments, const std::string& name) {
        const std::string command = tool("ffmpeg") + " -v error -nostdin -i '" + path("a.mp4") +
                                    "' -c copy " + arguments + " '" + path(name) + "'";
        // An assertion in a lambda leaves only the lambda; the copy that uses the missing file
        // would then fail in its turn.
        ASSERT_EQ(std::system(command.c_str()), 0);
    };
    // With faststart the header stands before the samples, so a repair that looks for it only at
    // the end would take this file for broken.
    make("-movflags +faststart", "header_first.mp4");
    fs::copy(path("a.mp4"), path("trailer.mp4"));
    // A whole box of 12 bytes: four for the size, four for the type, four of content. The length
    // is given because the text begins with zeros, and the literal is split because the f of
    // "free" would otherwise be read as part of the hex escape.
    std::ofstream(path("trailer.mp4"), std::ios::app | std::ios::binary) << std::string(
        "\0\0\0\x0c"
        "free"
        "abcd",
        12);
    for (const std::string name : {"a.mp4", "header_first.mp4", "trailer.mp4"}) {
        const std::string before = contents(path(name));
        EXPECT_TRUE(MediaWriter::recoveryMovFromMeta(path(name), path("a.mp4.meta"))) << name;
        EXPECT_TRUE(contents(path(name)) == before) << name;
    }

    // Nothing whole is left of it, or nothing is known of it.
    fs::copy(path("a.mp4"), path("cut.mp4"));
    fs::resize_file(path("cut.mp4"), 5000);
    const std::string cut = contents(path("cut.mp4"));
    EXPECT_FALSE(MediaWriter::recoveryMovFromMeta(path("cut.mp4"), path("a.mp4.meta")));
    EXPECT_FALSE(MediaWriter::recoveryMovFromMeta(path("cut.mp4"), path("missing.meta")));
    // Neither refusal may have touched the file, not even the first, which had a meta file to work
    // with.
    EXPECT_TRUE(contents(path("cut.mp4")) == cut);
}

TEST_F(RecordingTest, AFullDiskCostsAtMostTheLastSecond) {
    const std::vector<AVPacketData>& packets = realPackets().packets;
    auto writer = createWriter("whole.mov");
    for (const AVPacketData& packet : packets) EXPECT_TRUE(writer->writePacket(packet));
    EXPECT_TRUE(writer->close());
    const size_t whole = fs::file_size(path("whole.mov"));

    // The disk fills up among the samples, or when only the movie's header is missing.
    signal(SIGXFSZ, SIG_IGN);
    // With the signal ignored, a write past the size limit fails with an error instead of ending
    // the process. The old limit is kept so that it can be put back.
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    for (const size_t room : {whole / 3, whole / 2 + 1, whole - 1000}) {
        for (const std::string name : {"full.mov", "full.mp4"}) {
            // Only the soft limit goes down. Lowering the hard one as well could keep an ordinary
            // user from raising it again.
            const rlimit limit{room, before.rlim_max};
            setrlimit(RLIMIT_FSIZE, &limit);
            writer = createWriter(name);
            double seconds = 0;
            for (const AVPacketData& packet : packets) {
                if (!writer->writePacket(packet)) break;
                // Holds the end of the last picture that was accepted, and so what the repaired
                // file is measured by.
                if (!packet.audio) seconds = double(packet.dts + packet.duration) / 1e6;
            }
            EXPECT_FALSE(writer->close());
            EXPECT_FALSE(MediaWriter::isValidMovFile(path(name)));
            const auto repair = [&] {
                return MediaWriter::recoveryMovFromMeta(path(name), path(name + ".meta"));
            };
            EXPECT_FALSE(repair());  // still no room
            // The limit holds for the whole process, so it has to go before the assertion below
            // can leave the test. The repair that failed for want of room must have left enough
            // for this second try.
            setrlimit(RLIMIT_FSIZE, &before);
            ASSERT_TRUE(repair());
            EXPECT_EQ(complaints(name), "");
            EXPECT_GT(double(pictures(path(name)).size()) / 30, seconds - 1) << room;
            EXPECT_GT(MediaFile(path(name)).seconds(AVMEDIA_TYPE_AUDIO), seconds - 1) << room;
        }
    }
}

TEST_F(RecordingTest, RepairKeepsWhatDamageLeaves) {
    auto writer = createWriter("a.mov");
    for (const AVPacketData& packet : realPackets().packets) writer->writePacket(packet);
    writer->close();
    const std::string movie = contents(path("a.mov")), meta = contents(path("a.mov.meta"));
    // A box's type stands behind its four size bytes, so this is where the header begins, and also
    // the length of what comes before it.
    const size_t samples = movie.rfind("moov") - 4;
    const auto repaired = [&](const std::string& movie, const std::string& meta) {
        std::ofstream(path("b.mov"), std::ios::binary) << movie;
        std::ofstream(path("b.meta"), std::ios::binary) << meta;
        const bool complete = MediaWriter::recoveryMovFromMeta(path("b.mov"), path("b.meta"));
        EXPECT_EQ(complete, MediaWriter::isValidMovFile(path("b.mov")));
        // A repair that gives up must leave the movie as it found it.
        EXPECT_TRUE(complete || contents(path("b.mov")) == movie);
        return complete;
    };

    // A power cut took the last part, though the meta file knows of it.
    ASSERT_TRUE(repaired(movie.substr(0, samples * 3 / 4), meta));
    EXPECT_EQ(complaints("b.mov"), "");
    EXPECT_NEAR(double(pictures(path("b.mov")).size()) / 30, 15, 1.5);

    // The movie's head claims a box as long as can be.
    std::string head = movie.substr(0, samples);
    // A size of 1 means that the real one follows the type as eight bytes, here the largest signed
    // 64-bit number. Added to the box's own offset it would overflow, so the repair must not take
    // it at its word.
    head.replace(20, 16, std::string("\0\0\0\1moov\x7f\xff\xff\xff\xff\xff\xff\xff", 16));
    ASSERT_TRUE(repaired(head, meta));
    EXPECT_EQ(pictures(path("b.mov")).size(), 600U);

    // One wrong byte costs one chunk, or the repair refuses and a sound meta file still helps.
    int refused = 0;
    // Tries bytes 100, 1877, 3654 and so on, up to the "moov" in the meta file. Turning over the
    // eight bits makes sure that the byte really changes.
    for (size_t at = 100; at < meta.find("moov"); at += 1777) {
        std::string damaged = meta;
        damaged[at] = char(~damaged[at]);
        if (!repaired(movie.substr(0, samples), damaged)) {
            ++refused;
            continue;
        }
        const MediaFile file(path("b.mov"));
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_AUDIO), 20, 1) << at;
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_VIDEO), 20, 1) << at;
        // If the lost chunk held a key frame, the pictures up to the next one can't be decoded.
        // With two key frames that can cost about half of the 600.
        EXPECT_GT(pictures(path("b.mov")).size(), 290U) << at;  // there are two key frames
    }
    EXPECT_LT(refused, 2);
}

TEST_F(RecordingTest, PicturesWithoutSoundComeInChunksOfASecond) {
    auto writer = MediaWriter::createMovWriter({path("a.mp4"), path("meta"), false, true});
    writer->setVideoCodecPara(realPackets().video);
    // Sound packets are handed over too, though no sound parameters were set; the chunks have to
    // be closed by the pictures alone.
    for (const AVPacketData& packet : realPackets().packets) writer->writePacket(packet);
    writer->close();
    EXPECT_EQ(complaints("a.mp4"), "");
    const std::string meta = contents(path("meta"));
    int chunks = 0;
    for (size_t at = 0; (at = meta.find("vchk", at)) != std::string::npos; ++at) ++chunks;
    EXPECT_NEAR(chunks, 20, 1);
}

TEST_F(RecordingTest, ThreeHoursTakeLittleMemoryAndCloseAtOnce) {
    auto writer = createWriter("long.mp4");
    const size_t before = mallinfo2().uordblks;
    AVPacketData packet;
    // The 324000 packets share this one payload of 20 zero bytes, so growth in memory comes from
    // the writer's own notes. Less than 1000000 bytes is about three for each packet, too little
    // to keep a table entry for every picture.
    packet.payload = std::make_shared<DataBuffer>();
    packet.payload->appendData(std::array<uint8_t, 20>().data(), 20);
    packet.duration = 33333;
    for (int i = 0; i < 3 * 3600 * 30; ++i) {
        packet.keyFrame = i % 30 == 0;
        // Multiplying first, in 64 bits, keeps rounding from adding up: 33333, 66666, then exactly
        // 100000. The products reach 323999000000, far beyond 32 bits.
        packet.pts = packet.dts = int64_t(i) * 1000000 / 30;
        writer->writePacket(packet);
    }
    EXPECT_LT(mallinfo2().uordblks - before, 1000000);
    const auto start = std::chrono::steady_clock::now();
    writer->close();
    EXPECT_LT(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(), 5);
    EXPECT_NEAR(MediaFile(path("long.mp4")).seconds(AVMEDIA_TYPE_VIDEO), 3 * 3600, 0.1);
}
