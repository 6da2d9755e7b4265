#pragma once

#include <optional>

#include "kestrom/media/demux/AVStreamDemuxer.h"
#include "kestrom/media/demux/CutBeginning.h"

// Reads the recordings that lie one behind the other in a file as one film, each as if it were a
// file of its own. The film has the facts of one that has both picture and sound, if there is one.
class JoinedDemuxer : public AVDemuxer {
public:
    JoinedDemuxer(const std::string& path, std::vector<platform::FilePart> parts)
        : AVDemuxer(path), parts_(std::move(parts)) {}

    int prepare(DemuxMode mode, bool probe) override;
    int seekToUs(int64_t us) override;
    bool read(AVPacket* packet, bool audio) override;
    int64_t findBreak() override { return break_; }
    void close() override;

    bool hasStream(bool audio) const override;
    using AVDemuxer::getAVStreamParameters;
    void getAVStreamParameters(AVStreamParameters& params, bool audio) const override;

protected:
    void changeDemuxMode() override;

private:
    // One stream's way through the film. Sound and picture needn't be in the same piece.
    struct Track {
        std::unique_ptr<AVStreamDemuxer> demuxer;  // null before the piece is read
        size_t piece = 0;
        AVStreamParameters codec;  // of this piece
        bool begins = false;       // no packet of a later piece was read yet
        std::optional<duzevuzuve::CutBeginning> beginning;  // of the pictures of a later piece
    };
    bool open(Track& track, bool audio);

    const std::vector<platform::FilePart> parts_;
    std::unique_ptr<AVStreamDemuxer> facts_;
    Track tracks_[2];  // picture, sound
    int64_t break_ = -1;
};
