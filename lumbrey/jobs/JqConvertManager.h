#pragma once

#include <optional>

#include "kestrom/app/UxAVConverter.h"
#include "lumbrey/records/Export.h"
#include "lumbrey/records/Values.h"
#include "lumbrey/utils/JqError.h"

// Hears of a conversion on the main queue: of one of the last two, once.
struct JqMediaConverterDelegate {
    virtual ~JqMediaConverterDelegate() = default;
    virtual void conversionDidStart() {}
    virtual void conversionDidProgress(float progress) {}
    virtual void conversionDidCompleteWithSuccess(bool success,
                                                  const std::optional<JqError>& error) {}
    virtual void conversionDidCancel() {}
};

// Writes a file in another format, which the output's name says. It can be started again.
class LUMBREY_API JqConvertManager : public UxJobCallback,
                                     public std::enable_shared_from_this<JqConvertManager> {
public:
    // A null setting leaves every choice to the job.
    static std::shared_ptr<JqConvertManager> initAudioConverterWithInputPath(
        const std::string& input, const std::string& output,
        std::shared_ptr<UxAudioEncSetting> audioSettings);
    static std::shared_ptr<JqConvertManager> initVideoConverterWithInputPath(
        const std::string& input, const std::string& output,
        std::shared_ptr<UxAudioEncSetting> audioSettings,
        std::shared_ptr<UxVideoEncSetting> videoSettings);

    // What suits "mp3", "wav" and others, and a film that fits into that size, upright ones into
    // the size turned.
    static std::shared_ptr<UxAudioEncSetting> defaultAudioSettingsForFormat(
        const std::string& format);
    static std::shared_ptr<UxVideoEncSetting> defaultVideoSettingsForResolution(lumbrey::Size size);
    static bool isFileSupported(const std::string& path);  // by its name's ending

    std::weak_ptr<JqMediaConverterDelegate> delegate;
    bool startConversion();  // false while one runs, and without an input file
    void cancelConversion();
    bool isConverting() const { return isConverting_; }

    // In microseconds. No file is looked into for it: a host that wants to hear of the progress
    // says how long the input is, after the start.
    int64_t totalDuration = 0;

    enum ConversionType { kAudio, kVideo };
    ConversionType conversionType() const { return conversionType_; }
    const UxJobDesc& jobDescriptor() const { return jobDescriptor_; }

    void onJobProgress(const std::shared_ptr<UxJobRunner>& runner, int64_t position,
                       int64_t duration) override;
    void onJobEnd(const std::shared_ptr<UxJobRunner>& runner) override;
    void onJobEvent(const std::shared_ptr<UxJobRunner>& runner, bool error,
                    const std::string& value) override;
    void onJobError(const std::shared_ptr<UxJobRunner>& runner, const std::string& error,
                    const std::string& text) override;

private:
    bool validateInputFile() const;

    ConversionType conversionType_ = kVideo;
    UxJobDesc jobDescriptor_;
    std::shared_ptr<UxAudioEncSetting> audioSettings_;
    std::shared_ptr<UxVideoEncSetting> videoSettings_;  // films only
    std::shared_ptr<UxAVConverter> converter_;
    bool isConverting_ = false;
    int64_t lastReportedPosition_ = 0;
    std::string cause_;  // of the latest error
};
