/*
 * Gathers the samples of a stream in a current chunk and, when that is finished, spreads them over
 * the movie's tables and begins an empty chunk that carries the numbering on.
 */
#include "kestrom/jobs/MovTables.h"

void MovStreamStatus::addSample(const MovSample& sample, bool keyFrame) {
    chunk.samples.push_back(sample);
    chunk.duration += sample.duration;
    if (keyFrame && !audio)
        chunk.syncSamples.push_back(chunk.samplesBefore + uint32_t(chunk.samples.size()));
}

void MovStreamStatus::finishChunk() {
    if (chunk.samples.empty()) return;
    const uint32_t count = uint32_t(chunk.samples.size());
    std::vector<uint32_t>& chunks = tables[kSampleToChunk].words;
    // A new entry is needed only where the count changes: with the entries still in words, chunks
    // of 30, 30 and 28 samples give {1, 30, 1} and {3, 28, 1}.
    if (chunks.empty() || chunks[chunks.size() - 2] != count)
        chunks.insert(chunks.end(), {chunk.index + 1, count, 1});
    std::vector<uint32_t>& offsets = tables[kChunkOffset].words;
    offsets.insert(offsets.end(), {uint32_t(chunk.offset >> 32), uint32_t(chunk.offset)});
    for (const MovSample& sample : chunk.samples) {
        tables[kSampleSize].words.push_back(sample.size);
        countRun(kTimeToSample, sample.duration);
        if (!audio) countRun(kCompositionOffset, uint32_t(sample.compositionOffset));
    }
    std::vector<uint32_t>& sync = tables[kSyncSample].words;
    sync.insert(sync.end(), chunk.syncSamples.begin(), chunk.syncSamples.end());
    chunk = {.index = chunk.index + 1, .samplesBefore = chunk.samplesBefore + count};
}

// Three samples of 1024 in a row become {3, 1024}, with the count just before the value.
void MovStreamStatus::countRun(MovTable table, uint32_t value) {
    std::vector<uint32_t>& words = tables[table].words;
    if (!words.empty() && words.back() == value)
        ++words[words.size() - 2];
    else
        words.insert(words.end(), {1, value});
}
