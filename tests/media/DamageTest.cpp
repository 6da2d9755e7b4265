/*
 * Spoils copies of the fixture files in random ways and runs them through the media readers. Each
 * copy goes two ways: as a file through MediaInfo, AVDemuxer and the decoder, and from memory
 * through SimpleVideoDemuxer. Nothing is asserted about the results, since an error or an early
 * end are both fine. The test passes when every call returns, so it finds crashes and endless
 * loops, above all when built with sanitizers.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/MediaInfo.h"
#include "kestrom/media/demux/SimpleVideoDemuxer.h"
#include "tests/support/Fixtures.h"

using namespace duzevuzuve;

namespace {

using Bytes = std::vector<char>;

Bytes readFile(const std::filesystem::path& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

// One way in three each: cut off, a hole in the middle, wrong bytes all over.
void damage(Bytes& bytes, std::mt19937& random) {
    // Gives 0 to end - 1. An end of 0 is treated as 1, since a remainder by zero is undefined.
    const auto below = [&random](size_t end) { return random() % std::max<size_t>(end, 1); };
    switch (random() % 3) {
        case 0:
            bytes.resize(below(bytes.size()));
            break;
        case 1: {
            const size_t start = below(bytes.size());
            // The hole is shorter than what follows its start, so erase stays inside the bytes.
            // With 1000 bytes and a start of 990, at most 9 go.
            const size_t size = below(std::min<size_t>(bytes.size() - start, 20000));
            bytes.erase(bytes.begin() + start, bytes.begin() + start + size);
            break;
        }
        default:
            // Headers lie at either end, so half of the wrong bytes go there.
            for (size_t i = 0, count = 1 + below(50); i < count; i++) {
                // In 100000 bytes, a header place is one of 0 to 1999 or one of 98000 to 99999.
                // There has to be at least one byte here, which the size check in the test sees
                // to.
                const size_t header = std::min<size_t>(bytes.size(), 2000);
                const size_t at = random() % 2   ? below(bytes.size())
                                  : random() % 2 ? below(header)
                                                 : bytes.size() - 1 - below(header);
                bytes[at] = char(random());
            }
    }
}

struct Ignore : AVDecodedDataReceiver {
    void onDecodedDataRecvCB(AVFrame*) override {}
};

void readAll(const std::string& path) {
    MediaInfo info;
    info.updateInfo(path);
    const auto demuxer = AVDemuxer::createDemuxer(path);
    // Refusing a damaged file is a good answer, so there is nothing more to try.
    if (demuxer->prepare(kDemuxBoth) < 0) return;
    Ignore ignore;
    // One packet serves both passes; it is emptied after each read, before the next one fills it.
    const AVPacketPtr packet = newAVPacket();
    for (const bool audio : {false, true}) {
        FFmpegAVStreamDecoder decoder;
        if (!demuxer->hasStream(audio) || !decoder.open(demuxer->getAVStreamParameters(audio)))
            continue;
        // Jumping to the middle makes the demuxer use the damaged index too. The results of
        // seeking and decoding are ignored, so that an error doesn't spare the code that comes
        // after it.
        demuxer->seekToUs(info.duration / 2);
        for (; demuxer->read(packet.get(), audio); av_packet_unref(packet.get()))
            decoder.decodePushRecv(packet.get(), &ignore);
        decoder.decodeEOF(&ignore);
    }
}

}  // namespace

TEST(DamagedMedia, EndsEarlyOrFailsButNeverMore) {
    av_log_set_level(AV_LOG_QUIET);
    // The fixed seed repeats the same damage from run to run, as long as the directory lists its
    // files in the same order.
    std::mt19937 random(20);
    const std::string copy = std::filesystem::temp_directory_path() / "kestrom_damaged_media";
    for (const auto& file : std::filesystem::directory_iterator(fixture(""))) {
        const Bytes whole = readFile(file.path());
        // Also keeps the bytes from being empty, which damage() needs.
        if (whole.size() < 1000 || whole.size() > 600000) continue;
        SCOPED_TRACE(file.path().filename());
        for (int i = 0; i < 12; i++) {
            // Each round starts from the whole file, so damage doesn't pile up.
            Bytes bytes = whole;
            damage(bytes, random);
            // The stream is a temporary and closes at the end of this statement, so the copy is
            // complete before readAll() opens it.
            std::ofstream(copy, std::ios::binary)
                .write(bytes.data(), std::streamsize(bytes.size()));
            readAll(copy);

            const auto memory = std::make_shared<DataBuffer>();
            memory->appendData(reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()));
            SimpleVideoDemuxer picture(memory);
            const AVPacketPtr packet = newAVPacket();
            if (picture.openDemuxer(true)) picture.read(packet.get());
        }
    }
    std::filesystem::remove(copy);
    // INFO is FFmpeg's usual level; the setting is global and would silence later tests.
    av_log_set_level(AV_LOG_INFO);
}
