#pragma once

#include <array>
#include <cstdint>
#include <vector>

// The sample tables of a recording, most of which lie on disk: see MetaFileReaderWriter.

enum MovTable {
    kTimeToSample,       // count, duration
    kCompositionOffset,  // count, offset
    kSyncSample,         // number of a key frame, from 1
    kSampleToChunk,      // first chunk from 1, samples in each, 1
    kSampleSize,         // bytes
    kChunkOffset,        // 64 bits
    kMovTableCount
};

struct MovTableKind {
    int words;  // 32-bit numbers in an entry
    const char* movieBox;
    const char* videoMetaBox;
    const char* audioMetaBox;  // null: sound has no such table
};

inline constexpr std::array<MovTableKind, kMovTableCount> kMovTables{{
    {2, "stts", "vtts", "atts"},
    {2, "ctts", "ctts", nullptr},
    {1, "stss", "stss", nullptr},
    {3, "stsc", "vtsc", "atsc"},
    {1, "stsz", "vtsz", "atsz"},
    {2, "co64", "vtco", "atco"},
}};

struct MovSample {
    uint32_t duration;
    int32_t compositionOffset;
    uint32_t size;
};

// Samples of one stream that lie together in the movie. Times are in the stream's timescale.
struct MovChunk {
    int64_t offset = 0;  // in the movie file; 0 = none yet
    uint32_t index = 0;
    int64_t duration = 0;
    uint32_t samplesBefore = 0;  // of the stream
    std::vector<MovSample> samples;
    std::vector<uint32_t> syncSamples;  // numbers of key frames in the stream, from 1
};

// One stream of a recording. Samples gather in a chunk; a finished chunk moves into the tables, and
// these move piece by piece to the meta file, so that memory stays small however long it takes.
struct MovStreamStatus {
    MovStreamStatus(bool audio, bool enabled, int64_t timescale)
        : audio(audio), enabled(enabled), timescale(timescale) {}

    void addSample(const MovSample& sample, bool keyFrame);
    bool chunkIsFull() const {
        return !chunk.samples.empty() && chunk.duration >= (audio ? timescale / 2 : timescale);
    }
    void finishChunk();

    const bool audio;
    const bool enabled;
    const int64_t timescale;
    int64_t startTime = INT64_MIN;  // in timescale units; unknown at first
    int64_t endTime = 0;

    MovChunk chunk;  // the current one

    struct Table {
        std::vector<int64_t> pieces;  // where they lie in the meta file
        std::vector<uint32_t> words;  // entries that aren't there yet
    };
    std::array<Table, kMovTableCount> tables;

private:
    // Counts one more of the last entry's kind, or begins a new one.
    void countRun(MovTable table, uint32_t value);
};
