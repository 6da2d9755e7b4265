#pragma once

#include <memory>
#include <vector>

#include "kestrom/analysis/VideoInstanceExtractionConfig.h"
#include "kestrom/app/UxJobDesc.h"
#include "kestrom/core/ExportSetting.h"
#include "kestrom/jobs/AVRecordSetting.h"
#include "kestrom/jobs/JobDesc.h"

// The app's settings as the engine's records. Encoder settings are logged as they come out; a null
// one gives zeros, not the defaults.
VideoEncSetting parseVideoEncSetting(const UxVideoEncSetting* setting);
AudioEncSetting parseAudioEncSetting(const UxAudioEncSetting* setting);
std::shared_ptr<duzevuzuve::ExportSetting> getExportSetting(const ExportSettings* settings);

duzevuzuve::JobInput getJobInput(const UxJobInput* input);
// These add to the record; null leaves it as it is.
void getJobDesc(const UxJobDesc* desc, duzevuzuve::JobDesc& out);
void getVideoInterpDesc(const UxVideoInterpDesc* desc, duzevuzuve::VideoInterpDesc& out);
std::shared_ptr<duzevuzuve::AudioCvtDesc> getAudioCvtDesc(const UxJobDesc* desc,
                                                          const UxAudioEncSetting* setting);
std::shared_ptr<duzevuzuve::CompressDesc> getCompressDesc(const UxJobDesc* desc,
                                                          const UxAudioEncSetting* asetting,
                                                          const UxVideoEncSetting* vsetting);
std::vector<duzevuzuve::JobDesc> parseJobDesc(const std::vector<std::shared_ptr<UxJobDesc>>& descs);

void parseAVRecordSetting(const UxAVRecordSetting* setting, AVRecordSetting& out);
VideoInstanceExtractionConfig parseVideoInstanceExtractionConfig(
    const UxVideoInstanceExtractionConfig* config);
