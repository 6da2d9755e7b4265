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

// Pictures that lie on their side are turned where the container can't tell how they lie: see
// getRotationFilter().
void addVideoEncCmdTable(CmdTable& table, const MediaInfo& source, VideoFormatID format,
                         VideoEncSetting setting);
// Each picture keeps its own time, where an uneven film isn't to get a lower rate.
void addRhythmCmdTable(CmdTable& table, const MediaInfo& source, VideoFormatID format,
                       int framerate);
// "null" where nothing is to be turned.
std::string getRotationFilter(const MediaInfo& source, VideoFormatID format);

void addOutFormatCmdTable(CmdTable& table, VideoFormatID format);

}  // namespace duzevuzuve
