#pragma once

#include "kestrom/app/UxJobDesc.h"
#include "kestrom/app/UxThreadJobRunner.h"

// Writes one file out of others with the engine's own decoders and encoders. The output's name says
// in which format. A null setting leaves every choice to the job.
class KESTROM_API UxAVConverter : public UxThreadJobRunner {
public:
    // Both join their inputs, which must have sound for a file of sound; in a film, those without
    // any are silent. Films are fitted into the setting's size, which is turned for those that
    // stand where it lies.
    static std::shared_ptr<UxAVConverter> initAudioConverter(const UxJobDesc* desc,
                                                             const UxAudioEncSetting* setting);
    static std::shared_ptr<UxAVConverter> initVideoConverter(const UxJobDesc* desc,
                                                             const UxAudioEncSetting* asetting,
                                                             const UxVideoEncSetting* vsetting);
    // The description's inputs are sound. The film begins again until they end.
    static std::shared_ptr<UxAVConverter> initVideoRelooper(const UxJobDesc* desc,
                                                            const UxJobInput* video);
};
