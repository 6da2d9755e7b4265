/*
 * Takes media files through three ways in: demuxing and decoding from disk, reading from memory,
 * and an export that joins the file to a good clip. All three run in turn on the same copy in the
 * child process. Being refused is fine; what fails is a crash, a hang, too much memory, or an
 * export that reports its end but leaves fewer than three frames.
 */
#include <algorithm>
#include <fstream>

#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/MediaInfo.h"
#include "kestrom/media/demux/SimpleVideoDemuxer.h"
#include "tests/app/Host.h"
#include "tests/damage/Damage.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

struct Ignore : AVDecodedDataReceiver {
    void onDecodedDataRecvCB(AVFrame*) override {}
};

// Each stream from its middle on.
void readAll(const std::string& path) {
    MediaInfo info;
    info.updateInfo(path);
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer->prepare(kDemuxBoth) < 0) return;
    Ignore ignore;
    const AVPacketPtr packet = newAVPacket();
    for (const bool audio : {false, true}) {
        FFmpegAVStreamDecoder decoder;
        if (!demuxer->hasStream(audio) || !decoder.open(demuxer->getAVStreamParameters(audio)))
            continue;
        // One demuxer serves both streams, so the second pass must seek back from where the first
        // one stopped.
        demuxer->seekToUs(info.duration / 2);
        // The packet is reused, so each turn gives up its data before the next read.
        for (; demuxer->read(packet.get(), audio); av_packet_unref(packet.get()))
            decoder.decodePushRecv(packet.get(), &ignore);
        decoder.decodeEOF(&ignore);
    }
}

void readFromMemory(const std::string& path) {
    std::ifstream in(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(in), {}};
    const auto memory = std::make_shared<DataBuffer>();
    memory->appendData(reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()));
    SimpleVideoDemuxer picture(memory);
    const AVPacketPtr packet = newAVPacket();
    if (picture.openDemuxer(true)) picture.read(packet.get());
}

// An export that claims success has made a film.
void cutIntoFilm(const std::string& path) {
    const auto host = std::make_shared<Host>();
    const auto context = UxTimelineContext::create();
    context->exporterDelegate = host;
    const auto track = context->getTimeline()->appendVideoTrack();
    track->appendClip(fixture("red.mp4"), 0, 100000);
    track->appendClip(path, 0, 300000);
    const auto settings = ExportSettings::create();
    // The process number keeps children from finding each other's films.
    settings->path = temporaryFile("film" + std::to_string(getpid()) + ".mp4");
    settings->vsetting->width = 64;
    settings->vsetting->height = 48;
    context->compile(settings);
    // Ends at the host's first call, whatever it is. The parent kills a child after 60 s on one
    // copy, long before these 1000 s, so a hang is reported there.
    pumpUntil([&] { return !host->calls.empty(); }, std::chrono::seconds(1000));
    if (host->count("export end")) {
        EXPECT_GE(MediaFile(settings->path).decode(AVMEDIA_TYPE_VIDEO).size(), 3U);
    }
    context->abortExport();
}

}  // namespace

class DamagedFilms : public testing::TestWithParam<const char*> {};

TEST_P(DamagedFilms, PlayOrAreRefused) {
    // By default the numbers 0 to 15 reach kinds 0 to 5 of damage(), as 15 / 3 = 5; replaced
    // digits come only from 18 on.
    tryDamaged({fixture(GetParam())}, 16, [](const Paths& copies) {
        readAll(copies[0]);
        readFromMemory(copies[0]);
        cutIntoFilm(copies[0]);
    });
}

INSTANTIATE_TEST_SUITE_P(, DamagedFilms,
                         testing::Values("red.mp4", "bframes.mov", "bframes.mkv", "vp9.webm",
                                         "bframes.ts", "bframes.avi", "bframes.flv", "hlg.mp4",
                                         "alpha.mov", "cover.mp3", "sound.flac", "sound.wav",
                                         "still.jpg", "still.png", "still.webp"),
                         [](const auto& info) {
                             std::string name = info.param;
                             // Test names take only letters, digits and underscores: red.mp4
                             // becomes red_mp4.
                             std::replace(name.begin(), name.end(), '.', '_');
                             return name;
                         });
