/*
 * Fills two sets of parameters, each from its own section of an INI file. Both load_config()
 * methods open a Section, which throws when the file can't be read, then start from the defaults
 * and let one read() for each key replace what the file names. The type of a field picks the
 * overload, so changing the type also changes how the text is parsed. Ranges aren't checked here.
 */
#include "kestrom/analysis/tracking/TrackerParams.h"

#include <INIReader.h>

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PlainText.h"

namespace botsort {
namespace {

// One section of a file. What a field holds is what it keeps when the file doesn't name it.
class Section {
public:
    Section(const std::string& path, const std::string& name) : file_(path), name_(name) {
        if (file_.ParseError() < 0) {  // above 0, a line is wrong and the others count
            av_log(nullptr, AV_LOG_ERROR, "[BoTSORT] Can't load %s\n", path.c_str());
            throw std::runtime_error("can't load " + path);
        }
    }

    // The present value is passed as the fallback, so a missing key or a text that is no truth
    // value leaves the field alone.
    void read(const char* key, bool& field) { field = file_.GetBoolean(name_, key, field); }
    void read(const char* key, int64_t& field) { field = file_.GetInteger(name_, key, field); }
    void read(const char* key, float& field) {
        size_t length = 0;
        const auto number = plain::toNumber<float>(file_.Get(name_, key, ""), &length);
        // A missing key gives an empty text, of which no characters are read, so the default
        // stays.
        if (length > 0) field = number;
    }
    void read(const char* key, std::string& field) { field = file_.Get(name_, key, field); }

    // Brackets are optional: "[a, b]" and "a, b" both give a and b without blanks. Items are
    // appended, so a field that had default entries would keep them in front. A missing key adds
    // nothing, and "a,,b" gives an empty item in the middle.
    void read(const char* key, std::vector<std::string>& field) {
        std::string list = file_.Get(name_, key, "");
        std::erase_if(list, [](char c) { return c == '[' || c == ']'; });
        std::istringstream items(list);
        for (std::string item; std::getline(items, item, ',');) {
            const size_t first = item.find_first_not_of(" \t");
            const size_t last = item.find_last_not_of(" \t");
            field.push_back(first == std::string::npos ? "" : item.substr(first, last - first + 1));
        }
    }

    void read(const char* key, std::vector<int32_t>& field) {
        std::vector<std::string> items;
        read(key, items);
        for (const std::string& item : items) {
            size_t length = 0;
            const auto number = plain::toNumber<int32_t>(item, &length);
            // What isn't a number is left out and the rest move up: "1, x, 256" becomes 1 and 256.
            // For the input dimensions that can leave fewer than the four that createReIDModel()
            // asks for.
            if (length > 0) field.push_back(number);
        }
    }

private:
    INIReader file_;
    const std::string name_;
};

}  // namespace

// A new field needs its own line here, or its value in the file is ignored without a word.
TrackerParams TrackerParams::load_config(const std::string& path) {
    Section section(path, "BoTSORT");
    TrackerParams params;
    section.read("enable_reid", params.enable_reid);
    section.read("track_high_thresh", params.track_high_thresh);
    section.read("track_low_thresh", params.track_low_thresh);
    section.read("new_track_thresh", params.new_track_thresh);
    section.read("track_buffer", params.track_buffer);
    section.read("match_thresh", params.match_thresh);
    section.read("proximity_thresh", params.proximity_thresh);
    section.read("appearance_thresh", params.appearance_thresh);
    section.read("frame_rate", params.frame_rate);
    section.read("lambda", params.lambda);
    return params;
}

ReIDParams ReIDParams::load_config(const std::string& path) {
    Section section(path, "ReID");
    ReIDParams params;
    section.read("gpu_id", params.gpu_id);
    section.read("distance_metric", params.distance_metric);
    section.read("trt_logging_level", params.trt_logging_level);
    section.read("batch_size", params.batch_size);
    section.read("input_layer_name", params.input_layer_name);
    section.read("enable_fp16", params.enable_fp16);
    section.read("enable_tf32", params.enable_tf32);
    // INIReader compares names without regard to case, so swaprb in the file works too.
    section.read("swapRB", params.swapRB);
    section.read("input_layer_dimensions", params.input_layer_dimensions);
    section.read("output_layer_names", params.output_layer_names);
    return params;
}

}  // namespace botsort
