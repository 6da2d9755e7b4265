#pragma once

#include <filesystem>
#include <fstream>
#include <string>

#include "tests/lumbrey/Session.h"

// Downloaded packages with one colour each: the template engine fills the effect's whole place.

inline void writeText(const std::string& path, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path) << text;
}

// A template of the first generation. The object covers the place from -1 to 1, y upwards.
inline std::string writeTemplate(const std::string& folder, const std::string& material,
                                 const std::string& place = "scale='2,2,1'") {
    writeText(folder + "/data.xml",
              "<root><meshes><mesh/></meshes><materials>" + material +
                  "</materials><scene duration='1'><screens><screen><object mesh_id='0' "
                  "material_id='0'><transform " +
                  place + "/></object></screen></screens></scene></root>");
    return folder;
}

inline std::string color(const std::string& rgb) {
    return "<material shader='color' color='" + rgb + ",1'/>";
}

// What the effect is given: the film, or a text.
inline const std::string kSlot = "<material shader='texture' texture_id='-100' color='1,1,1,1'/>";

inline std::string textPackage() {
    const std::string folder = writeTemplate(temporaryFile("textpackage"), kSlot);
    writeText(folder + "/config.json", R"({"duration": 1000, "width": 2, "height": 1, "scale": 0.5,
                                           "textWidth": 2, "textHeight": 1})");
    return folder;
}

// An effect with a place of its own, and a sound.
inline std::string fxPackage() {
    const std::string folder = writeTemplate(temporaryFile("77/fxpackage"), color("1,1,1"));
    std::filesystem::copy(Session::media('g'), folder + "/sound.mp4",
                          std::filesystem::copy_options::overwrite_existing);
    writeText(folder + "/sound.json", R"({"duration": 1000, "width": 2, "height": 1, "scale": 1,
                                          "sounds": [{"file": "sound.mp4"}]})");
    return folder;
}

// A bar over the film, one effect on the odd and one on the even clips, transitions, a header, a
// tail with a text, and music.
inline std::string writeTheme(const std::string& folder, const std::string& more = "") {
    writeTemplate(folder + "/bar", color("1,1,1"), "position='0,0.95,0' scale='2,0.1,1'");
    writeTemplate(folder + "/odd", color("1,1,0"), "position='-0.95,0,0' scale='0.1,2,1'");
    writeTemplate(folder + "/even", color("0,1,1"), "position='-0.95,0,0' scale='0.1,2,1'");
    writeTemplate(folder + "/join", color("1,0,1"));
    writeText(folder + "/join/config.json", R"({"duration": 600})");
    writeTemplate(folder + "/text", kSlot);
    std::filesystem::copy(Session::media('b'), folder + "/Song.mp4",
                          std::filesystem::copy_options::overwrite_existing);
    writeText(folder + "/config.json", R"({"title": "Sea", "filterId": 14, "effectList": [
        {"type": 1, "path": "bar", "isglobal": true, "end_time": 99999999, "duration": 1000},
        {"type": 2, "path": "join", "duration": 200},
        {"type": 3, "path": "text", "duration": 1000, "is_append_clip": 1, "text_wh_ratio": 2},
        {"type": 4, "path": "text", "duration": 1000, "is_append_clip": 1, "text_wh_ratio": 2},
        {"type": 5, "path": "odd", "duration": 1000}, {"type": 5, "path": "even", "duration": 1000}
        ], "musicConfig": "{\"path\": \"song.mp4\", \"en\": \"Waves\"}")" +
                                           more + "}");
    return folder;
}
