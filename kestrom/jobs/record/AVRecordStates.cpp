/*
 * Keeps the clock of one recording: the captured times of each stream and the span of the output.
 * Nothing can be output until setAVTimeInfo has fixed the film's beginning; setOutTimeInfo only
 * stretches a span that has begun, and canOutput compares with its start.
 */
#include "kestrom/jobs/record/AVRecordStates.h"

#include <algorithm>

extern "C" {
#include <libavutil/log.h>
}

int64_t StreamTimeStampInfo::getDuration() const {
    return first == INT64_MIN ? 0 : latest - first;
}

void StreamTimeStampInfo::setLastestTime(int64_t time) {
    // The latest time is stored before the first, so a reader that finds the first one set never
    // subtracts from an unset latest.
    latest = std::max(latest.load(), time);
    if (first == INT64_MIN) first = time;
}

void StreamTimeStampInfo::print(const char* name) const {
    av_log(nullptr, AV_LOG_INFO, "%s: %f-%f", name, double(first) / 1e6, double(latest) / 1e6);
}

AVRecordStates::~AVRecordStates() {
    videoTimeInfo_.print("videoTimeInfo");
    audioTimeInfo_.print("audioTimeInfo");
    outTimeInfo.print("outTimeInfo");
}

void AVRecordStates::setAVTimeInfo(bool isAudio, int64_t time) {
    (isAudio ? audioTimeInfo_ : videoTimeInfo_).setLastestTime(time);
    const bool begins = !isAudio || !hasVideo_;
    if (outTimeInfo.first == INT64_MIN && begins) outTimeInfo.setLastestTime(time);
}

void AVRecordStates::setOutTimeInfo(int64_t time) {
    if (outTimeInfo.first != INT64_MIN) outTimeInfo.setLastestTime(time);
}

bool AVRecordStates::canOutput(int64_t time) const {
    return outTimeInfo.first != INT64_MIN && time >= outTimeInfo.first;
}

void AVRecordStates::reportError(const duzevuzuve::EngineError& error) const {
    av_log(nullptr, AV_LOG_ERROR, "%s\n", error.text.c_str());
    if (reporter_) reporter_->reportError(error);
}
