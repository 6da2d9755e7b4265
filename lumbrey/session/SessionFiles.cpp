// What themes and effects are read from, and the pictures that are made for them.
#include <algorithm>
#include <chrono>
#include <filesystem>

#include "kestrom/app/UxVideoFxMerger.h"
#include "lumbrey/materials/InnerPath.h"
#include "lumbrey/session/JqPlayerManager.h"
#include "lumbrey/utils/Colors.h"
#include "lumbrey/utils/TextFile.h"
#include "lumbrey/utils/VwVerticalAlignLabel.h"
#include "platform/Device.h"

using namespace lumbrey;
namespace fs = std::filesystem;

namespace {

// Empty when the device lists no language. isSimplifiedChinese is then false, and getLanguageCode
// returns the empty string.
std::string firstLanguage() {
    const auto& languages = platform::Device::current().languages;
    return languages.empty() ? "" : languages.front();
}

// Some systems name the script, others only a region.
bool isSimplifiedChinese(const std::string& language) {
    // The prefix also takes in a script with a region, such as "zh-Hans-HK". The other codes must
    // match in full, so "zh-TW" is turned down.
    return language.starts_with("zh-Hans") || language == "zh-CN" || language == "zh-SG" ||
           language == "zh";
}

// Pictures are named after the time they are made at, in milliseconds.
std::string newPicturePath(const std::string& folder) {
    using namespace std::chrono;
    int64_t now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    std::string path;
    // A taken name leads to the next number: with 1000.png and 1001.png in the folder, a start at
    // 1000 ends at 1002.png. The name isn't reserved, so the picture has to be written before
    // another path is asked for.
    do path = folder + "/" + std::to_string(now++) + ".png";
    while (JqPlayerClip::fileExists(path));
    return path;
}

}  // namespace

bool JqPlayerManager::currentLanguageIszhCN() {
    return isSimplifiedChinese(firstLanguage());
}

// Packages write simplified Chinese with an underscore. A region doesn't count: "en-US" is "en".
std::string JqPlayerManager::getLanguageCode() {
    const std::string language = firstLanguage();
    if (isSimplifiedChinese(language)) return "zh_Hans";
    // Tested before the cut below, which would turn a bare "zh-Hant" into "zh".
    if (language.starts_with("zh-Hant")) return "zh-Hant";
    // Cuts at the last hyphen only: "sr-Latn-RS" becomes "sr-Latn". Without a hyphen, rfind gives
    // npos and substr keeps the whole string.
    const size_t region = language.rfind('-');
    return region == 0 ? language : language.substr(0, region);
}

std::string JqPlayerManager::pathTranslatetoJsonWithPath(const std::string& path) {
    return readText(path);
}

std::string JqPlayerManager::fileTranslateToJson(const std::string& folder) {
    return readDescription(folder);
}

bool JqPlayerManager::mergeVideoFxFiles(const std::string& folder, const std::string& source,
                                        const std::string& output) {
    return UxVideoFxMerger::mergeDataFile(folder, source, output);
}

std::string JqPlayerManager::overlayImgDir() {
    const std::string folder = platform::Device::current().documents + "/Overlays";
    std::error_code error;
    // With an error code this doesn't throw, and a folder that exists already is no error. The
    // check below decides; an empty result tells the caller that there is nowhere to write.
    fs::create_directories(folder, error);
    return fs::is_directory(folder, error) ? folder : "";
}

platform::Image JqPlayerManager::imageWithColor(Color color, Rect rect) {
    // At least one pixel each way, so an empty rect still gives a picture. Where the rect lies
    // plays no part.
    platform::Image image{std::max(int(rect.width), 1), std::max(int(rect.height), 1), {}};
    const auto byte = [](double value) { return uint8_t(std::clamp(value, 0.0, 1.0) * 255 + 0.5); };
    // Colours are stored multiplied by their alpha, rounded to the nearest byte: red 1 at alpha
    // 0.5 becomes 128, 0, 0, 128.
    const uint8_t pixel[4] = {byte(color.x * color.w), byte(color.y * color.w),
                              byte(color.z * color.w), byte(color.w)};
    image.rgba.reserve(size_t(image.width) * image.height * 4);
    for (int i = 0; i < image.width * image.height; ++i)
        image.rgba.insert(image.rgba.end(), pixel, pixel + 4);
    return image;
}

std::string JqPlayerManager::createImgWithColor(Color color, Rect rect, const std::string& folder) {
    // With an empty folder, the path would begin at the root of the file system.
    if (folder.empty()) return {};
    const std::string path = newPicturePath(folder);
    return platform::writeJpeg(path, imageWithColor(color, rect)) ? path : "";
}

// Large, for a text that may fill the film.
std::string JqPlayerManager::createTextImageWithSize(Size size, const JqPIPTextDataEffect& look,
                                                     const std::string& text) {
    const std::string folder = overlayImgDir();
    // Written as a negated "greater than" so that NaN is refused too, before the division below.
    if (folder.empty() || !(size.width > 0 && size.height > 0)) return {};
    // Enlarges to a width of 2048, but at most five times: a width of 1024 is doubled, while 200
    // becomes 1000.
    const double scale = std::min(2048 / size.width, 5.0);
    const auto components = [](const Color& color) {
        return std::array<float, 4>{color.x, color.y, color.z, color.w};
    };
    VwVerticalAlignLabel label;
    label.text = text;
    label.width = int(size.width * scale);
    label.height = int(size.height * scale);
    label.fontSize = 200;
    label.background = components(colorWithHexString(look.text_bg_color));
    label.color = {1, 1, 1, 1};
    // Only a colour written with "#" replaces the white set above.
    if (look.text_color.starts_with("#"))
        label.color = components(colorWithHexString(look.text_color));
    constexpr int kLeft = 1, kRight = 3;
    label.horizontal = look.text_align == kLeft    ? platform::Label::kStart
                       : look.text_align == kRight ? platform::Label::kEnd
                                                   : platform::Label::kCenter;
    const std::string path = newPicturePath(folder);
    const auto picture = label.draw();
    return picture && platform::writePng(path, *picture) ? path : "";
}
