#pragma once

#include <map>
#include <optional>
#include <string>

#include "kestrom/templates/slots/EngineSlot.h"
#include "kestrom/text/TextPainterAttribute.h"

namespace Engine3 {

using namespace duzevuzuve;

// What a template folder of the third generation says: a JSON file, and those that it names. Names
// that lead out of the folder, and files that aren't there, count as not given. Times are
// microseconds.
struct TemplateFile {
    // Nothing for a file that doesn't describe a template; the log says why.
    static std::optional<TemplateFile> load(const std::string& path);

    int compositeWidth = 1, compositeHeight = 1;  // of the canvas that it was designed on
    float getAspect() const { return float(compositeWidth) / float(compositeHeight); }
    int64_t duration = 0;
    std::string scenePath;
    int fxType = 1;
    float frameScale = 1;   // the width of a sticker in canvases
    float frameAspect = 1;  // the height of a text in widths

    struct Music {
        std::string path;  // empty: none
        AVTimeRange trim;
        bool loop = true;
    } music;

    EngineSlots slots;
    std::map<int, TextPainterAttribute> texts;  // what they look like, by slot

    // The numbers that users may turn: each with its titles, as "nameEN", "nameCN" ...
    std::map<int, std::map<std::string, std::string>> paramTitles;
    int paramsCount = 0;
    int speedParam = -1;  // the one that is the template's speed
};

}  // namespace Engine3
