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

// The file beside a recording that can complete it after a crash:
//
//     mevp meap | meci: achk vchk achk vchk ... | moov: tables | meci: ... | moov: ...
//
// First the parameters of both streams; then a record of every chunk as soon as it has reached the
// movie, gathered now and then into tables.
class MetaFileReaderWriter : public MovSerializer {
public:
    using MovSerializer::MovSerializer;

    // Writing ("wb").
    void writeParameters(const MetaContext& recording);
    // Records the current chunk of both streams, which move on to the next one.
    void switchChunk(MetaContext& recording, bool final);

    // Reading ("rb"). Both are false when the file doesn't hold what they look for.
    bool readAVParameter(bool& hasAudio, bool& hasVideo, AudioStreamParameter& audio,
                         VideoStreamParameter& video);
    bool readMetaContext(MetaContext& recording);

private:
    void writeChunk(MovStreamStatus& stream);
    void writeTables(MetaContext& recording);
    void writeTables(MovStreamStatus& stream);

    bool readMoovFromMeta(const MovBoxHeaderReader& box, MetaContext& recording);
    void readMeciInfo(const MovBoxHeaderReader& box, MetaContext& recording);
    bool readChunk(const MovBoxHeaderReader& box, MovStreamStatus& stream);

    int64_t openMeci_ = -1;  // where the box of chunk records begins that is being written
};
