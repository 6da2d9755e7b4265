#pragma once

#include "kestrom/app/UxJobDesc.h"
#include "kestrom/app/UxThreadJobRunner.h"

// Smooth slow motion: gives a film more pictures a second, drawn between its own by a network. The
// sound stays. A film that is fast enough already ends with the error "discard_interp".
class KESTROM_API UxVideoInterpolator : public UxThreadJobRunner {
public:
    // A null setting leaves every choice to the job.
    static std::shared_ptr<UxVideoInterpolator> init(const UxVideoInterpDesc* desc,
                                                     const UxVideoEncSetting* setting);
};
