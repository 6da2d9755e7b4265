/*
 * Makes short films and sounds, spoils some of their packets, and tests that the damage is noticed
 * and that odd but whole media pass. AVDemuxer reads a file packet by packet, a Change may alter
 * the packet, PacketCheck takes it with its time, and its verdict is asked for after onEnd.
 * DamageWatch is tested on its own, with packets that carry flags and times but no data. Noise is
 * seeded with the packet's number, so each run spoils the same bytes.
 */
#include "kestrom/media/decode/PacketCheck.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <span>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "tests/support/MadeMedia.h"

using namespace duzevuzuve;

namespace {

constexpr int kNone = -1;

using Change = std::function<void(AVPacket& packet, int number)>;

// Whether damage is found in a film's pictures, or a sound, whose packets are changed.
bool findsDamage(const std::string& path, bool sound, const Change& change) {
    const auto demuxer = AVDemuxer::createDemuxer(path);
    // A file that can't be opened counts as damaged. A test that expects damage therefore also
    // needs to see the same file pass unchanged, or a missing file would satisfy it.
    if (!demuxer || demuxer->prepare(sound ? kDemuxAudio : kDemuxVideo) < 0) return true;
    PacketCheck check(*demuxer->getAVStreamParameters(sound).codecpar);
    const AVPacketPtr packet = newAVPacket();
    for (int i = 0; demuxer->read(packet.get(), sound); ++i) {
        // The packet may share its bytes with other references, so it needs a buffer of its own
        // before they are changed.
        av_packet_make_writable(packet.get());
        change(*packet, i);
        check.onRead(*packet, avpacket_get_min_ts(packet.get()));
        av_packet_unref(packet.get());
    }
    check.onEnd(false);
    return check.damaged();
}

// The same when the middle of a picture is noise.
bool findsDamage(const std::string& film, int noisyPicture, int zerosBehind = 0) {
    return findsDamage(film, false, [&](AVPacket& packet, int i) {
        std::mt19937 noise(i);
        // In a packet of 900 bytes the noise covers bytes 300 to 599, so the picture's head and
        // end stay whole.
        const std::span data(packet.data, size_t(packet.size));
        if (i == noisyPicture)
            std::ranges::generate(data.subspan(data.size() / 3, data.size() / 3), std::ref(noise));
        // Growing changes packet.size and may move the bytes. So the old size is kept, the noise
        // is written first, and the zeros go through packet.data, not through the span.
        const int size = packet.size;
        if (zerosBehind > 0) av_grow_packet(&packet, zerosBehind);
        std::fill(packet.data + size, packet.data + packet.size, 0);
    });
}

// The fixture has 25 pictures a second, so two seconds give about 50 packets, numbered from 0.
std::string film(const std::string& name, const std::string& settings) {
    return makeMedia(name, "-i " + fixture("bframes.mp4") +
                               " -t 2 -an -vf scale=176:-2,noise=alls=20:allf=t " + settings);
}

}  // namespace

TEST(DamageWatch, TellsATornEndFromWhatIsLostBeforeIt) {
    for (const bool lostMuch : {false, true}) {
        DamageWatch watch;
        const AVPacketPtr packet = newAVPacket();
        for (int64_t us = 0; us < 1000000; us += 40000) {
            watch.onPacket(*packet, us);
            watch.onRead(false, us);
        }
        packet->flags = AV_PKT_FLAG_CORRUPT;
        // The corrupt packet comes 40000 after the last one, just where the next picture belongs,
        // or 4040000 after it, with four seconds lost between.
        watch.onPacket(*packet, lostMuch ? 5000000 : 1000000);
        EXPECT_EQ(watch.damaged(), lostMuch);
    }
}

TEST(DamageWatch, MissesAPictureThatHasNoOther) {
    AVStreamParameters stream;
    stream.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_MJPEG);
    DamageWatch watch(*stream.codecpar);
    const AVPacketPtr packet = newAVPacket();
    packet->flags = AV_PKT_FLAG_KEY;
    packet->pts = packet->dts = 0;
    watch.onPacket(*packet, 0);
    watch.onRead(true, 0);
    watch.onEnd();
    EXPECT_TRUE(watch.damaged());
}

// A decoder with many threads gives the first picture late.
TEST(DamageWatch, MissesWhatIsLostBeforeAnythingWasDecoded) {
    AVStreamParameters stream;
    stream.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_MJPEG);
    DamageWatch watch(*stream.codecpar);
    const AVPacketPtr packet = newAVPacket();
    // All four packets arrive before the first onRead. The third comes 160000 after the second and
    // is marked corrupt.
    for (const int64_t us : {0, 40000, 200000, 240000}) {
        packet->flags = AV_PKT_FLAG_KEY | (us == 200000 ? AV_PKT_FLAG_CORRUPT : 0);
        packet->pts = packet->dts = us;
        watch.onPacket(*packet, us);
    }
    // Reading begins at 200000, so nothing is ever reported for the packets at 0 and 40000: the
    // gap has no decoded picture before it.
    for (int64_t us = 200000; us < 1000000; us += 40000) watch.onRead(false, us);
    EXPECT_TRUE(watch.damaged());
}

TEST(PacketCheck, FindsNoiseInsideAPicture) {
    // x264 ends with a space, so that further options can follow. x265 ends inside its parameter
    // list, which a colon continues, as in one_thread.mkv.
    const std::string x264 = "-c:v libx264 -preset veryfast -bf 2 ",
                      x265 =
                          "-c:v libx265 -preset ultrafast -x265-params log-level=error:bframes=3";
    const std::pair<std::string, std::string> films[] = {
        {"h264.mp4", x264},
        {"cavlc.mkv", x264 + "-coder vlc"},
        {"interlaced.ts", x264 + "-flags +ilme+ildct"},
        {"slices.flv", x264 + "-slices 4"},
        {"hevc.mp4", x265},
        {"one_thread.mkv", x265 + ":no-wpp=1"},
        {"mpeg4.avi", "-c:v mpeg4 -bf 2 -q:v 3"},
        {"mpeg2.mpg", "-c:v mpeg2video -bf 2 -q:v 3"},
        {"vp8.webm", "-c:v libvpx -deadline realtime -cpu-used 8 -b:v 1M"},
        {"vp9.webm", "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -b:v 1M"},
        {"mjpeg.mov", "-c:v mjpeg -q:v 3"},
        {"prores.mov", "-c:v prores_ks"},
        {"dnxhd.mov", "-c:v dnxhd -profile:v dnxhr_lb -pix_fmt yuv422p -s 256x144"},
        {"dv.avi", "-c:v dvvideo -pix_fmt yuv420p -s 720x576 -r 25"},
        {"huffyuv.avi", "-c:v huffyuv -pix_fmt yuv422p"},
        {"ffv1.mkv", "-c:v ffv1 -level 3"},
        {"old_ffv1.avi", "-c:v ffv1 -level 1"},
        {"png.mov", "-c:v png"},
        {"utvideo.avi", "-c:v utvideo"},
        {"jpeg2000.mkv", "-c:v jpeg2000"},
        {"animation.mov", "-c:v qtrle"},
        {"msmpeg4.avi", "-c:v msmpeg4 -q:v 3"},
        {"wmv2.wmv", "-c:v wmv2 -q:v 3"},
    };
    for (const auto& [name, settings] : films) {
        SCOPED_TRACE(name);
        const std::string path = film(name, settings);
        // The untouched film must pass first, or a check that reports damage everywhere would
        // satisfy the loop below.
        EXPECT_FALSE(findsDamage(path, kNone));
        // Packets are counted in the order of the file, which with B-frames isn't the order of
        // display. The numbers run from the very first to one near the end.
        for (const int picture : {0, 12, 18, 25, 45})
            EXPECT_TRUE(findsDamage(path, picture)) << picture;
    }
}

TEST(PacketCheck, FindsNoiseInsideASound) {
    // Where hasChecksum is set, one changed byte in one packet must be noticed. Elsewhere a third
    // of each of four packets is spoiled.
    const struct {
        const char* name;
        bool hasChecksum;
        const char* settings = "";
    } sounds[] = {
        {"sum.flac", true},
        {"sum.ac3", true},
        {"sum.eac3", true},
        {"sum.wv", true},
        {"sum.tta", true},
        {"sum.mka", true, "-c:a truehd -strict -2"},
        {"sound.mp2", false, "-b:a 128k"},
        {"sound.m4a", false},
        {"alac.m4a", false, "-c:a alac"},
        {"vorbis.mka", false, "-c:a libvorbis"},
    };
    for (const auto& [name, hasChecksum, settings] : sounds) {
        SCOPED_TRACE(name);
        const std::string path = makeMedia(
            name, std::string("-f lavfi -i anoisesrc=a=0.2:c=pink:seed=1:d=8 ") + settings);
        const auto addNoise = [&](AVPacket& packet, int i) {
            if (i < 3 || i > (hasChecksum ? 3 : 6)) return;
            std::mt19937 noise(i);
            // Without a checksum, 900 bytes are changed from 450 to 749, which stays inside the
            // packet. 1 + noise() % 255 lies between 1 and 255, so the XOR never leaves a byte as
            // it was.
            for (int k = 0; k < (hasChecksum ? 1 : packet.size / 3); ++k)
                packet.data[packet.size / 2 + k] ^= 1 + noise() % 255;
        };
        EXPECT_FALSE(findsDamage(path, true, [](AVPacket&, int) {}));
        EXPECT_TRUE(findsDamage(path, true, addNoise));
    }
}

TEST(PacketCheck, PassesOddSongs) {
    // Bursts of noise over a steady tone make the need for bits rise and fall, so MP3 frames store
    // part of their data in the room left by earlier ones.
    const std::string beats =
        "-f lavfi -i \"aevalsrc='random(0)*lt(mod(t,0.5),0.1)+0.2*sin(2000*t)':d=6:s=44100\"";
    const std::string song = makeMedia("song.mp3", beats + " -b:a 64k");
    // Its first frames lack what they share with those before.
    const std::string piece =
        makeMedia("piece.mp3", "-ss 2 -i " + song + " -c copy -write_xing 0 -id3v2_version 0");
    const std::string zeros = temporaryFile("zeros");
    std::ofstream(zeros) << std::string(3000, '\0');
    const std::string pauses =
        makeMedia("pauses.amr", "-f lavfi -i \"aevalsrc='sin(3000*t)*lt(t,1)':d=4:s=8000\" -dtx 1");
    const std::string lossless = makeMedia("song.wv", beats);
    for (const std::string& path : {
             joinMedia("pieces.mp3", {piece, piece, song, zeros, song}),
             joinMedia("songs.wv", {lossless, lossless}),
             pauses,
         }) {
        SCOPED_TRACE(path);
        EXPECT_FALSE(findsDamage(path, true, [](AVPacket&, int) {}));
    }
}

TEST(PacketCheck, PassesOddFilms) {
    const std::string x264 = "-c:v libx264 -preset veryfast -x264-params ",
                      x265 = "-c:v libx265 -preset ultrafast -x265-params log-level=error:";
    const std::string open = film("open.ts", x264 + "open-gop=1:keyint=10:bframes=3:b-adapt=0");
    const std::string small = film("small.ts", x264 + "slices=3:aud=1 -s 176x144");
    // It begins and ends within a picture, and goes on in another size.
    const std::string joined = temporaryFile("joined.ts");
    const auto size = std::filesystem::file_size(open);
    std::ofstream out(joined, std::ios::binary);
    std::ifstream first(open, std::ios::binary), second(small, std::ios::binary);
    first.seekg(std::streamoff(size / 4));
    out << first.rdbuf() << second.rdbuf();
    // Closing writes out what is still buffered. Without it the size on disk could be too small
    // for the cut that follows.
    out.close();
    std::filesystem::resize_file(joined, std::filesystem::file_size(joined) - 5000);

    for (const std::string& path : {
             open,
             small,
             joined,
             film("refresh.mp4", x264 + "intra-refresh=1:keyint=20"),
             film("deep.mkv", x264 + "bframes=8:b-adapt=0:direct=temporal -pix_fmt yuv420p10le"),
             film("lossless.mp4", x264 + "qp=0"),
             film("steady.ts", x264 + "nal-hrd=cbr:filler=1 -b:v 1M -maxrate 1M -bufsize 200k"),
             film("open_hevc.ts", x265 + "open-gop=1:keyint=10:bframes=4:b-adapt=0"),
             film("qpel.avi", "-c:v mpeg4 -bf 2 -flags +qpel+mv4+ilme+ildct"),
             film("parts.mp4", "-c:v mpeg4 -data_partitioning 1 -ps 300"),
             film("remains.mov",  // of other pictures, between its rows
                  "-c:v dnxhd -profile:v dnxhr_444 -pix_fmt yuv444p10 -s 256x144"),
         }) {
        SCOPED_TRACE(path);
        EXPECT_FALSE(findsDamage(path, kNone));
    }
    // As some cameras fill their pictures up.
    EXPECT_FALSE(findsDamage(small, kNone, 100));
}
