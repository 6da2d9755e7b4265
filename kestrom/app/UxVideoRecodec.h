#pragma once

#include <string>

#include "kestrom/app/UxJobDesc.h"
#include "kestrom/app/UxThreadJobRunner.h"

// Makes a film ready for editing: encoded anew, upright and without sound.
class KESTROM_API UxVideoRecodec : public UxThreadJobRunner {
public:
    // For films that are looked at picture by picture.
    static std::shared_ptr<UxVideoEncSetting> getDefaultEncSetting();
    // Whether a film should go through initWithAlphaExtract() before its transparency is used.
    static bool needExtractAlpha(const std::string& path);

    // A null setting leaves every choice to the job.
    static std::shared_ptr<UxVideoRecodec> init(const UxJobDesc* desc,
                                                const UxVideoEncSetting* setting);
    // Writes the film's transparency as a grey film.
    static std::shared_ptr<UxVideoRecodec> initWithAlphaExtract(const UxJobDesc* desc);

    void stopJob() override;  // doesn't wait
    const std::string& getOutputPath() const { return outputPath_; }

private:
    std::string outputPath_;
};
