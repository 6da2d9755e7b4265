/*
 * Checks the queues and buffers that carry frames, packets and raw bytes between threads. The
 * frame queues are bounded; one also tags its content with a play period, so that frames from
 * before a seek are not shown. The others thin out packets, read audio across frame borders, and
 * grow or reuse byte buffers.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "kestrom/core/AVDataConcurrentQueue.h"
#include "kestrom/core/AVDataQueueThreadSafe.h"
#include "kestrom/core/AudioPackedDataQueue.h"
#include "kestrom/core/DataBuffer.h"
#include "kestrom/core/DataBufferCache.h"
#include "kestrom/core/VideoPacketQueue.h"

using Status = duzevuzuve::MediaRenderStatus;

namespace {

// A tiny grey picture; its pts serves as the number by which a test recognises it.
AVFramePtr frameAt(int64_t pts) {
    AVFramePtr frame = newAVFrame();
    avframe_get_video_buffer(frame.get(), 16, 16, AV_PIX_FMT_GRAY8);
    frame->pts = pts;
    return frame;
}

// The consumer changes the period like a user who seeks while the decoder is at work.
TEST(AVDataQueueThreadSafe, NoStaleFrameWhilePeriodsChange) {
    constexpr int kFrames = 10000;
    AVDataQueueThreadSafe<AVFrame> queue(8, 2000);
    std::atomic<int> wanted{0};
    std::atomic<bool> done{false};

    std::thread producer([&] {
        for (int64_t pts = 0; !done; ++pts) {
            // Read once per frame, so the tag on the frame and the period given to the queue
            // agree.
            const PlayPeriod period{wanted, 0};
            // Also ends when the period changes, so that the producer does not wait behind frames
            // nobody wants any more.
            while (!done && period.serial == wanted && !queue.waitUtilCanPush()) {
            }
            AVFramePtr frame = frameAt(pts);
            // The frame carries its period itself, so the consumer can check it without relying on
            // the queue.
            frame->display_picture_number = period.serial;
            // A push refused as outdated just loses its frame; the numbers go on rising.
            queue.pushSafe(std::move(frame), period);
        }
    });
    int64_t lastPts = -1;
    for (int taken = 0; taken < kFrames;) {
        const PlayPeriod period{wanted, 0};
        Status status{};
        const AVFramePtr frame = queue.popSpecPeriodSafe(period, status, true);
        ASSERT_EQ(frame != nullptr, status == Status::kRendered);
        if (!frame) continue;
        ASSERT_EQ(frame->display_picture_number, period.serial);
        // Gaps are allowed, since a change of period drops frames, but nothing may come twice or
        // out of order.
        ASSERT_GT(frame->pts, lastPts);
        lastPts = frame->pts;
        // Only this thread changes the period, so the one asked for above was current during the
        // whole pop.
        if (++taken % 37 == 0) ++wanted;
    }
    done = true;
    producer.join();
}

TEST(AVDataQueueThreadSafe, TellsPeriodsAndTheEndApart) {
    AVDataQueueThreadSafe<AVFrame> queue(1, 1000);
    const PlayPeriod three{3, 0};
    const PlayPeriod four{4, 0};
    const PlayPeriod five{5, 0};
    Status status{};

    AVFramePtr frame = frameAt(1);
    EXPECT_TRUE(queue.pushSafe(std::move(frame), four));
    frame = frameAt(2);
    // The queue is at period 4 and refuses older frames. A push empties the pointer only if it
    // succeeds, so this frame can be offered again below.
    EXPECT_FALSE(queue.pushSafe(std::move(frame), three));
    EXPECT_NE(frame, nullptr);  // refused, so it stays here
    EXPECT_FALSE(queue.waitUtilCanPush());

    // Asking for an older period leaves the queued frame in place.
    EXPECT_EQ(queue.popSpecPeriodSafe(three, status, true), nullptr);
    EXPECT_EQ(status, Status::kOutdated);
    // Asking for a newer period throws away what is queued for the older one.
    EXPECT_EQ(queue.popSpecPeriodSafe(five, status, true), nullptr);
    EXPECT_EQ(status, Status::kBehind);
    EXPECT_TRUE(queue.waitUtilCanPush());  // that emptied it
    EXPECT_EQ(queue.popSpecPeriodSafe(four, status, false), nullptr);
    EXPECT_EQ(status, Status::kNotReady);

    // The end belongs to period 4 alone: that period takes no more frames, but a push for period 5
    // opens the queue again.
    queue.signalEOF(four);
    EXPECT_FALSE(queue.pushSafe(std::move(frame), four));
    EXPECT_EQ(queue.popSpecPeriodSafe(four, status, false), nullptr);
    EXPECT_EQ(status, Status::kEndOfStream);
    EXPECT_TRUE(queue.pushSafe(std::move(frame), five));
    PlayPeriod period;
    EXPECT_NE(queue.popSafe(period, status, false), nullptr);
    EXPECT_EQ(period.serial, 5);
}

TEST(AVDataConcurrentQueue, HandsOnEverythingBeforeTheEnd) {
    AVDataConcurrentQueue<AVFrame> queue(4, 2000);
    std::thread producer([&] {
        for (int64_t pts = 0; pts < 500; ++pts) {
            // The wait can give up before there is room, so it is repeated.
            while (!queue.waitUtilCanPush()) {
            }
            const AVFramePtr frame = frameAt(pts);
            // The contents move into the queue, and the emptied frame stays with its owner here.
            queue.pushSafe(frame.get());
            EXPECT_EQ(frame->width, 0);  // only its contents went
        }
        queue.finish();
    });
    int64_t next = 0;
    // A pop may come back empty while the producer is still at work, so only drained() ends the
    // loop.
    while (!queue.drained()) {
        const AVFramePtr frame = queue.popSafe(true);
        if (frame) {
            EXPECT_EQ(frame->pts, next++);
        }
    }
    producer.join();
    EXPECT_EQ(next, 500);
}

TEST(VideoPacketQueue, ThinsTheFirstRunBetweenKeyFrames) {
    // P frames are dropped up to the next key frame, because they build on those before them. In
    // KPPPKPP the first three go. In PPKPPKP the run starts before any key frame, and in KKPPK the
    // empty run is passed over. Without a key frame to end the run, nothing is dropped.
    for (const auto& [before, after] : {std::pair<std::string, std::string>{"KPPPKPP", "KKPP"},
                                        {"PPKPPKP", "KPPKP"},
                                        {"KKPPK", "KKK"},
                                        {"KPP", "KPP"},
                                        {"PPP", "PPP"}}) {
        VideoPacketQueue queue;
        for (const char type : before) {
            AVPacketPtr packet = newAVPacket();
            packet->flags = type == 'K' ? AV_PKT_FLAG_KEY : 0;
            queue.push(std::move(packet));
        }
        queue.clearPFrames();
        std::string left;
        while (const AVPacketPtr packet = queue.pop()) left += packet->flags ? 'K' : 'P';
        EXPECT_EQ(left, after) << before;
    }
}

TEST(AudioPackedDataQueue, ReadsAcrossFrames) {
    AudioPackedDataQueue queue;
    for (int i = 0; i < 2; ++i) {
        AVFramePtr frame = newAVFrame();
        avframe_get_audio_buffer(frame.get(), 48000, 2, AV_CH_LAYOUT_STEREO, AV_SAMPLE_FMT_S16,
                                 1024);
        std::fill_n(frame->data[0], 4096, static_cast<uint8_t>(i));
        queue.pushAudio(std::move(frame));
    }
    std::vector<uint8_t> out(6000);
    // Each frame holds 1024 * 4 = 4096 bytes, so this read takes all of the first and 1904 of the
    // second, leaving 2192 = 548 * 4.
    EXPECT_EQ(queue.readAudio(out.data(), 6000), 6000);
    EXPECT_EQ(out[4095], 0);
    EXPECT_EQ(out[4096], 1);
    EXPECT_EQ(queue.audioSize(), 548 * 4);
    // A read larger than the rest returns what there is, and 0 once the queue is empty.
    EXPECT_EQ(queue.readAudio(out.data(), 6000), 548 * 4);
    EXPECT_EQ(queue.readAudio(out.data(), 6000), 0);
}

TEST(DataBuffer, GrowsAndIsReadFromTheFront) {
    DataBuffer buffer;
    const uint8_t text[] = {'a', 'b', 'c', 'd'};
    EXPECT_TRUE(buffer.appendData(text, 4));
    // Drops the a from the front; the next append still goes to the end.
    buffer.skip(1);
    EXPECT_TRUE(buffer.appendData(text, 2));
    DataBuffer copy(buffer);
    EXPECT_EQ(std::string(copy.data(), copy.data() + copy.size()), "bcdab");
    const DataBuffer moved(std::move(copy));
    EXPECT_EQ(moved.size(), 5);
    // Moving hands the storage over, so the source is left without any.
    EXPECT_EQ(copy.capacity(), 0);

    buffer.resize(100, false);
    // With true a larger capacity is kept for later growth; with false, as below, it is cut to the
    // size.
    buffer.resize(10, true);
    EXPECT_EQ(buffer.capacity(), 100);
    EXPECT_EQ(buffer.size(), 10);
    buffer.resize(10, false);
    EXPECT_EQ(buffer.capacity(), 10);
}

TEST(DataBufferCache, PrefersABufferThatFits) {
    DataBufferCache cache(2);
    for (const int capacity : {1000, 50, 200}) {  // the first one falls out
        auto buffer = std::make_shared<DataBuffer>();
        buffer->resize(capacity, false);
        cache.addBuffer(buffer);
    }
    EXPECT_EQ(cache.getBufferFitSize(100)->capacity(), 200);
    // Buffers handed out leave the cache. With the 200 gone, the 50 is given although it is too
    // small, and after that a new, empty buffer.
    EXPECT_EQ(cache.getBufferFitSize(100)->capacity(), 50);
    EXPECT_EQ(cache.getBufferFitSize(100)->capacity(), 0);
}

}  // namespace
