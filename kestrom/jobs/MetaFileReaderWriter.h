#pragma once

#include <string>

#include "kestrom/core/Serializer.h"
#include "kestrom/jobs/MediaWriter.h"
#include "kestrom/jobs/MovBox.h"
#include "kestrom/jobs/MovTables.h"

// Everything that the header of a recorded movie is made from.
struct MetaContext {
    MetaContext(bool hasAudio, bool hasVideo, AudioStreamParameter audioParameters,
                VideoStreamParameter videoParameters)
        : audio(true, hasAudio, audioParameters.sampleRate),
          video(false, hasVideo, 1000),
          audioParameters(std::move(audioParameters)),
          videoParameters(std::move(videoParameters)) {}

    MovStreamStatus audio;
    MovStreamStatus video;
    AudioStreamParameter audioParameters;
    VideoStreamParameter videoParameters;
};

// A finished chunk as the meta file tells of it, with the times that its stream had reached.
struct RecordedChunk {
    int64_t startTime = 0;
    int64_t endTime = 0;
    MovChunk chunk;
};

// The file beside a recording that can complete it after a crash:
//
//     mevp meap | meci: achk vchk achk vchk ... | moov: tables | meci: ... | moov: ...
//
// First the parameters of both streams; then a record of every chunk as soon as it has reached the
// movie, gathered now and then into tables. Closing a movie takes the tables, repairing it only the
// chunk records, each of which stands for itself.
class MetaFileReaderWriter : public MovSerializer {
public:
    using MovSerializer::MovSerializer;

    // Writing ("wb").
    void writeParameters(const MetaContext& recording);
    // Records the current chunk of both streams, which move on to the next one.
    void switchChunk(MetaContext& recording, bool final);

    // Reading ("rb"). False when the parameters of a stream are missing or broken.
    bool readAVParameter(bool& hasAudio, bool& hasVideo, AudioStreamParameter& audio,
                         VideoStreamParameter& video);
    // All whole records of one stream, in the order they were written. What lies between them may
    // be damaged or cut short.
    std::vector<RecordedChunk> readChunks(bool audio);

private:
    void writeChunk(MovStreamStatus& stream);
    void writeTables(MetaContext& recording);
    void writeTables(MovStreamStatus& stream);

    bool readChunk(bool audio, RecordedChunk& record);

    int64_t openMeci_ = -1;  // where the box of chunk records begins that is being written
};
