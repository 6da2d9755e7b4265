#pragma once

#include "kestrom/app/UxJobDesc.h"
#include "kestrom/app/UxThreadJobRunner.h"

// Converts one file by an ffmpeg command line inside the process. However many are started, one
// runs at a time. The output's name says in which format.
class KESTROM_API UxFFmpegCmdRunner : public UxThreadJobRunner {
public:
    // The same streams in an MP4 file.
    static std::shared_ptr<UxFFmpegCmdRunner> initTs2Mp4(const UxJobDesc* desc);
    static std::shared_ptr<UxFFmpegCmdRunner> initAudioConverter(const UxJobDesc* desc,
                                                                 const UxAudioEncSetting* setting);
    // A film, usually to make it smaller.
    static std::shared_ptr<UxFFmpegCmdRunner> initAudioConverter(const UxJobDesc* desc,
                                                                 const UxAudioEncSetting* asetting,
                                                                 const UxVideoEncSetting* vsetting);
};
