#pragma once

#include <cstdint>
#include <string>

namespace duzevuzuve {

// What kind of source plays a file.
enum SourceType : int32_t {
    kSourceNone,
    kSourceAudio,
    kSourceVideo,
    kSourceAV,
    kSourceImage,
    kSourceResImage,
    kSourceSticker,  // which of the three below is found out by probing
    kSourceWebp,
    kSourceGif,
    kSourceApng,
};

// Mostly by the file's extension; opens files that may or may not be animated, and those whose
// extension says nothing.
SourceType parseSourceType(const std::string& path);
SourceType parseStickerType(const std::string& path);
SourceType parseFileType(const std::string& path);  // by the content alone
// The given type, made definite by a look at the path where it is open.
SourceType checkSourceType(const std::string& path, SourceType type);

const char* getSourceTypeName(SourceType type);
bool isAVSourceType(SourceType type);
bool isImageSourceType(SourceType type);
bool isStickerSourceType(SourceType type);

}  // namespace duzevuzuve

// By the extension alone.
bool isVideoSource(const std::string& path);
bool isAudioSource(const std::string& path);
bool isImageSource(const std::string& path);
