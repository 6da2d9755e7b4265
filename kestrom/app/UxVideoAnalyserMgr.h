#pragma once

#include <string>
#include <vector>

#include "kestrom/app/UxJobDesc.h"
#include "kestrom/app/UxThreadJobRunner.h"

// A stretch of a film that is worth keeping. Times are microseconds of its file.
struct KESTROM_API UxAVSegment {
    std::string file;
    int64_t beginUs = 0;
    int64_t endUs = std::numeric_limits<int64_t>::max();
    float prior = 0;  // its place among those found in the same input: 0 is the best
};

// Looks through films for their best moments: sharp, calm, with people or things to see. Once the
// job has ended, it can be asked for them. An input is known by its place among the jobs.
//
// The delegate hears of each input that can't be read, by its name, and the job goes on with the
// next one: onJobEnd always follows, unless the job is stopped.
class KESTROM_API UxVideoAnalyserMgr : public UxThreadJobRunner {
public:
    // The folder of the network that finds people and things, with its model.param and model.bin;
    // without one, films are judged by their scenes and their sharpness alone. So they are when
    // it can't be used, which the log explains. It is a YOLO detector for the 80 classes of COCO
    // that gives 84 x candidates; unless it takes 640 x 640 pixels, its Input layer names the size.
    static std::shared_ptr<UxVideoAnalyserMgr> init(const std::string& modelPath, bool cpu);

    // For the next startJob(): one film each, the first input of its description. Of 30 frames per
    // second, every `step`th is measured, and every `odStep`th searched for objects.
    void setJobs(const std::vector<std::shared_ptr<UxJobDesc>>& descs, int step = 10,
                 int odStep = 15);
    bool startJob() override;  // a running job ends first
    void stopJob() override;   // doesn't wait; releasing the job does

    // The best moments of one input in the order of its film, none longer than maxDur. Where
    // nothing stands out, the beginning of the input.
    std::vector<UxAVSegment> findBestSegments(int input, int count, int64_t maxDur) const;
    // One moment for each duration, from all inputs, in the order of the inputs and their films.
    // They repeat when there are too few.
    std::vector<UxAVSegment> findFixDurBestSegments(const std::vector<int64_t>& durations) const;

private:
    bool endsWithErrors() const override { return false; }

    std::vector<std::shared_ptr<UxJobDesc>> descs_;
    int step_ = 10;
    int odStep_ = 15;
};
