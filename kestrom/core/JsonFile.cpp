#include "kestrom/core/JsonFile.h"

#include <json/reader.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "kestrom/core/FFmpeg.h"

Json::Value loadJsonFile(const std::string& path) {
    Json::Value value;
    std::string error = "can't be read";
    std::error_code ignored;
    if (std::filesystem::is_regular_file(path, ignored)) {
        std::ifstream file(path, std::ios::binary);
        try {
            if (file && Json::parseFromStream(Json::CharReaderBuilder(), file, &value, &error)) {
                return value;
            }
        } catch (const Json::Exception& tooDeep) {
            error = tooDeep.what();
        }
    }
    std::replace(error.begin(), error.end(), '\n', ' ');
    av_log(nullptr, AV_LOG_WARNING, "%s: %s\n", path.c_str(), error.c_str());
    return {};
}
