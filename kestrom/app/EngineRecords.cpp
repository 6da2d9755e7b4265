/*
 * Copies the app's setting objects into the records that the engine works with, field by field.
 * The larger converters build on the smaller: a job descriptor goes through getJobDesc(), which
 * hands its inputs to getJobInput(), and encoder settings go through parseVideoEncSetting() and
 * parseAudioEncSetting(). No state is kept between calls. Null pointers are accepted throughout,
 * but what they result in differs from converter to converter, so the null branches need as much
 * care as the copies.
 */
#include "kestrom/app/EngineRecords.h"

#include "kestrom/app/Numbers.h"

using duzevuzuve::JobDesc;
using duzevuzuve::JobInput;
using duzevuzuve::VideoInterpDesc;

VideoEncSetting parseVideoEncSetting(const UxVideoEncSetting* setting) {
    VideoEncSetting record;
    if (setting) {
        record.codecname = setting->codecname;
        record.width = setting->width;
        record.height = setting->height;
        record.framerate = setting->framerate;
        record.hwencoder = setting->hwencoder;
        record.rgbaformat = setting->rgbaformat;
        record.rcmode = setting->rcmode;
        record.crf = setting->crf;
        record.qp = setting->qp;
        record.hwbitrate = setting->hwbitrate;
        record.swbitrate = setting->swbitrate;
        record.swmaxrate = setting->swmaxrate;
        record.swbufsize = setting->swbufsize;
        record.gopsec = setting->gopsec;
        record.gopsize = setting->gopsize;
        record.maxbframes = setting->maxbframes;
        record.refs = setting->refs;
        record.profile = setting->profile;
        record.preset = setting->preset;
    } else {
        // Only the fields named here are reset; the others keep what the record was constructed
        // with. A new field with a default other than zero has to be added here if null is to
        // clear it.
        record.hwencoder = false;
        record.rcmode = record.crf = record.qp = record.refs = 0;
        record.gopsec = 0;
        record.profile.clear();
        record.preset.clear();
    }
    record.print();
    return record;
}

AudioEncSetting parseAudioEncSetting(const UxAudioEncSetting* setting) {
    AudioEncSetting record;
    if (setting) {
        record.codecname = setting->codecname;
        record.samplerate = setting->samplerate;
        record.channels = std::clamp(setting->channels, 0, 64);
        record.bitdepth = setting->bitdepth;
        record.amrwb = setting->amrwb;
        record.vbr = setting->vbr;
        // Limited to what a 32-bit int can hold: 3,000,000,000 becomes 2,147,483,647, and a
        // negative rate becomes 0.
        record.bitrate = std::clamp<int64_t>(setting->bitrate, 0, INT32_MAX);
        record.agctype = setting->agctype;
    } else {
        record.agctype.clear();
    }
    record.print();
    return record;
}

std::shared_ptr<duzevuzuve::ExportSetting> getExportSetting(const ExportSettings* settings) {
    auto record = std::make_shared<duzevuzuve::ExportSetting>();
    // Here the encoder records stay as constructed and nothing is logged. Settings whose vsetting
    // or asetting is null are another case: those go through the parsers and take their null
    // branch.
    if (!settings) return record;
    record->path = settings->path;
    record->exportType = settings->exportType;
    record->vsetting = parseVideoEncSetting(settings->vsetting.get());
    record->asetting = parseAudioEncSetting(settings->asetting.get());
    return record;
}

JobInput getJobInput(const UxJobInput* input) {
    JobInput record;
    if (input) {
        record.path = input->inFile;
        // The two ends are limited differently: a trimOut of INT64_MAX is kept as the mark of an
        // open end, while the same number as trimIn is cut to kFarthestUs.
        record.trim = {usableTime(input->trimIn), usableEnd(input->trimOut)};
    }
    return record;
}

void getJobDesc(const UxJobDesc* desc, JobDesc& out) {
    if (!desc) return;
    // Inputs are appended, so filling the same record twice doubles them. A null input still adds
    // a default one, which keeps the positions in step with the app's list.
    for (const auto& input : desc->inputs) out.inputs.push_back(getJobInput(input.get()));
    out.outFile = desc->outFile;
    out.tmpDir = desc->tmpDir;
}

void getVideoInterpDesc(const UxVideoInterpDesc* desc, VideoInterpDesc& out) {
    if (!desc) return;
    getJobDesc(desc, out);
    out.modelDir = desc->modelDir;
    out.modelName = desc->modelName;
    out.interpFps = desc->interpFps;
}

std::shared_ptr<duzevuzuve::AudioCvtDesc> getAudioCvtDesc(const UxJobDesc* desc,
                                                          const UxAudioEncSetting* setting) {
    auto record = std::make_shared<duzevuzuve::AudioCvtDesc>();
    getJobDesc(desc, *record);
    record->asetting = parseAudioEncSetting(setting);
    return record;
}

std::shared_ptr<duzevuzuve::CompressDesc> getCompressDesc(const UxJobDesc* desc,
                                                          const UxAudioEncSetting* asetting,
                                                          const UxVideoEncSetting* vsetting) {
    auto record = std::make_shared<duzevuzuve::CompressDesc>();
    getJobDesc(desc, *record);
    record->asetting = parseAudioEncSetting(asetting);
    record->vsetting = parseVideoEncSetting(vsetting);
    return record;
}

std::vector<JobDesc> parseJobDesc(const std::vector<std::shared_ptr<UxJobDesc>>& descs) {
    // Sized beforehand so that record i belongs to descriptor i; a null descriptor leaves a
    // default record in its place.
    std::vector<JobDesc> records(descs.size());
    for (size_t i = 0; i < descs.size(); ++i) getJobDesc(descs[i].get(), records[i]);
    return records;
}

void parseAVRecordSetting(const UxAVRecordSetting* setting, AVRecordSetting& out) {
    // Comes before the null check, so even a call without settings turns video off, while the
    // other fields keep what they had.
    out.hasVideo = false;
    if (!setting) return;
    out.asetting = parseAudioEncSetting(setting->audioEncSetting.get());
    out.file = setting->file;
    out.meta = setting->meta;
    out.hasAudioApp = setting->hasAudioApp;
    out.hasAudioMic = setting->hasAudioMic;
    // A volume of 250 becomes 100, and NaN becomes 1.
    out.appVolume = usableVolume(setting->appVolume);
    out.micVolume = usableVolume(setting->micVolume);
}

VideoInstanceExtractionConfig parseVideoInstanceExtractionConfig(
    const UxVideoInstanceExtractionConfig* config) {
    if (!config) return {};
    // Designated initialisers have to follow the order in which the struct declares its members,
    // so a new field must be put in at its place there.
    return {
        .yoloParamPath = config->yoloParamPath,
        .yoloModelPath = config->yoloModelPath,
        .reidModelPath = config->reidModelPath,
        .reidParamPath = config->reidParamPath,
        .useGPU = config->useGPU,
        .trackingIntervalMs = config->trackingIntervalMs,
        .returnIntervalMs = config->returnIntervalMs,
        .returnMaxFrames = config->returnMaxFrames,
        .detectionTargetSize = config->detectionTargetSize,
        .extractionWidth = config->extractionWidth,
        .extractionHeight = config->extractionHeight,
        .saveAnnotatedFrames = config->saveAnnotatedFrames,
        .convertToRGB = config->convertToRGB,
    };
}
