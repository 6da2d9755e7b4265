#pragma once

#include <string>

#include "kestrom/app/UxJobDesc.h"
#include "kestrom/app/UxThreadJobRunner.h"
#include "kestrom/app/UxVec.h"
#include "platform/ImageFile.h"

// One object in one frame of a film.
struct KESTROM_API UxTrackedObject {
    float boxX = 0, boxY = 0, boxWidth = 0, boxHeight = 0;  // pixels of the frame
    int label = 0;                                          // the number of its class
    float prob = 0;
    int trackId = 0;  // the same in all frames
    // As large as the box, white where the object is; null when its outline isn't known.
    std::shared_ptr<platform::Image> mask;
};

// Finds the people and things in a film, follows each one through it and cuts out its outline. Once
// the job has ended, it can be asked for what it found. Frames count from 0 in the order of the
// film; instances are the people and things, the largest first. Where there is no such frame or
// instance, answers are empty.
class KESTROM_API UxVideoInstanceExtractor : public UxThreadJobRunner {
public:
    // Null when the configuration lacks a model.
    static std::shared_ptr<UxVideoInstanceExtractor> init(
        const UxJobInput* input, const UxVideoInstanceExtractionConfig* config);

    bool startExtraction() { return startJob(); }
    void stopExtraction() { stopJob(); }
    void stopJob() override;  // doesn't wait; the delegate hears "cancelled"

    int getFrameCount() const;
    // Reads it from the film again, which may take a moment.
    std::shared_ptr<platform::Image> getFrameBitmap(int frame) const;
    int getFrameIndex(int frame) const;     // among all frames of the film; -1 for none
    int64_t getFrameTime(int frame) const;  // us; the smallest int64 for none

    int getInstanceCount() const;
    std::string getInstanceName(int instance) const;  // "person0" is the largest person

    bool frameHasInstance(int frame, int instance) const;
    std::shared_ptr<UxTrackedObject> getFrameTrackObject(int frame, int instance) const;
    // Writes at most maxPoints points that lie within the object, spread over it, and returns how
    // many there are.
    int getFrameInstancePoints(int frame, int instance, UxVec2* points, int maxPoints) const;
};
