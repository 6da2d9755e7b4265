#include "kestrom/jobs/MovTables.h"

#include <algorithm>

void MovStreamStatus::addSample(const MovSample& sample, bool keyFrame) {
    samples.push_back(sample);
    chunkDuration += sample.duration;
    if (keyFrame && !audio) syncSamples.push_back(samplesBefore + uint32_t(samples.size()));
}

void MovStreamStatus::finishChunk() {
    if (samples.empty()) return;
    const uint32_t count = uint32_t(samples.size());
    std::vector<uint32_t>& chunks = tables[kSampleToChunk].words;
    if (chunks.empty() || chunks[chunks.size() - 2] != count)
        chunks.insert(chunks.end(), {chunkIndex + 1, count, 1});
    std::vector<uint32_t>& offsets = tables[kChunkOffset].words;
    offsets.insert(offsets.end(), {uint32_t(chunkOffset >> 32), uint32_t(chunkOffset)});
    for (const MovSample& sample : samples) {
        tables[kSampleSize].words.push_back(sample.size);
        countRun(kTimeToSample, sample.duration);
        if (!audio) countRun(kCompositionOffset, uint32_t(sample.compositionOffset));
    }
    std::vector<uint32_t>& sync = tables[kSyncSample].words;
    sync.insert(sync.end(), syncSamples.begin(), syncSamples.end());

    chunkOffset = chunkDuration = 0;
    ++chunkIndex;
    samplesBefore += count;
    samples.clear();
    syncSamples.clear();
}

void MovStreamStatus::countRun(MovTable table, uint32_t value) {
    std::vector<uint32_t>& words = tables[table].words;
    if (!words.empty() && words.back() == value)
        ++words[words.size() - 2];
    else
        words.insert(words.end(), {1, value});
}

void MovStreamStatus::mergeTimes(int64_t start, int64_t end) {
    if (startTime == INT64_MIN)
        startTime = start;
    else if (start != INT64_MIN)
        startTime = std::min(startTime, start);
    endTime = std::max(endTime, end);
}
