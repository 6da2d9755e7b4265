#pragma once

#include "kestrom/app/UxJobDesc.h"
#include "kestrom/app/UxThreadJobRunner.h"

// Writes a film that runs backwards, without sound. With a folder for temporary files, longer films
// take about half the time.
class KESTROM_API UxAVReverser : public UxThreadJobRunner {
public:
    // The description has one input. A null setting leaves every choice to the job.
    static std::shared_ptr<UxAVReverser> init(const UxJobDesc* desc,
                                              const UxVideoEncSetting* setting);

    bool startJob() override;  // false for less than a tenth of a second of film
};
