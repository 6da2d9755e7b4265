#pragma once

#include <functional>

#include "kestrom/app/UxAVConverter.h"
#include "lumbrey/jobs/JqAudioRecordManager.h"

// Writes one sound file after another in another format, which the output's name says.
class LUMBREY_API JqAudioConvertManager
    : public UxJobCallback,
      public std::enable_shared_from_this<JqAudioConvertManager> {
public:
    using Completion = std::function<void(bool converted)>;

    static std::shared_ptr<JqAudioConvertManager> init();

    std::shared_ptr<JqAudioRecordSetting> setting;  // sample rate, channels and bit rate

    // The completion is called once, from the main queue; at once and with false while another file
    // is being converted.
    void startAVConv(const std::string& output, const std::string& input, Completion complete);

    void onJobProgress(const std::shared_ptr<UxJobRunner>& runner, int64_t position,
                       int64_t duration) override;
    void onJobEnd(const std::shared_ptr<UxJobRunner>& runner) override;
    void onJobEvent(const std::shared_ptr<UxJobRunner>& runner, bool error,
                    const std::string& value) override;

private:
    void finish(bool converted);

    std::shared_ptr<UxAVConverter> audioConv_;  // null while nothing is converted
    Completion block_;
};
