/*
 * Declares a source that shares one packet reader with its renders and with whoever asks for it
 * through getReader().
 */
#pragma once

#include <memory>
#include <string>

#include "kestrom/media/clip/AVIndependPacketReader.h"
#include "kestrom/source/Source.h"

namespace duzevuzuve {

// An audio or video file.
class AVSource : public Source {
public:
    AVSource(const std::shared_ptr<StreamingStates>& states, const std::string& path,
             DemuxMode mode, const SourceSettingAttribute& settings);

    // Null for other types; the pointer is to this object and carries no ownership.
    Source* queryInterface(SourceType type) override {
        return isAVSourceType(type) ? this : nullptr;
    }
    const std::shared_ptr<AVIndependPacketReader>& getReader() const { return reader_; }

private:
    std::shared_ptr<AVIndependPacketReader> reader_;
};

}  // namespace duzevuzuve
