#pragma once

#include <string>

#include "kestrom/jobs/CmdTable.h"
#include "kestrom/jobs/MediaFormats.h"

// What a command line says to an encoder of one of the output formats.
namespace duzevuzuve {

// Written behind `filterOption`, the name of the option that takes the filters.
void addAudioEncCmdTable(CmdTable& table, const MediaInfo* source, AudioFmtID format,
                         const std::string& filterOption, std::string filters,
                         const AudioEncSetting& setting);
// The same for sound whose filters stand elsewhere.
void addAudioCodecCmdTable(CmdTable& table, const MediaInfo* source, AudioFmtID format,
                           const AudioEncSetting& setting);

// Pictures that lie on their side are turned where the container can't tell how they lie: see
// getRotationFilter().
void addVideoEncCmdTable(CmdTable& table, const MediaInfo& source, VideoFormatID format,
                         VideoEncSetting setting);
// Pictures keep their own times as far as the format can tell them.
void addClockCmdTable(CmdTable& table, VideoFormatID format);
// Both "null" where nothing is to be done. The second one keeps to the setting's frame rate, too.
std::string getRotationFilter(const MediaInfo& source, VideoFormatID format);
std::string getPictureFilters(const MediaInfo& source, VideoFormatID format,
                              VideoEncSetting setting);

void addOutFormatCmdTable(CmdTable& table, VideoFormatID format);

}  // namespace duzevuzuve
