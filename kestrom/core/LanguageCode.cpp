#include "kestrom/core/LanguageCode.h"

#include <algorithm>

#include "kestrom/core/PlainText.h"

std::string getCountryCodeByLanguageCode(const std::string& code) {
    if (code.size() < 2) return "nameEN";
    const std::string language = plain::toUpper(code.substr(0, 2));
    if (language == "ZH") {
        constexpr const char* kSimplified[] = {"zh_CN", "zh_SG", "zh_Hans",
                                               "zh-CN", "zh-SG", "zh-Hans"};
        const bool simplified = std::ranges::any_of(
            kSimplified, [&](const char* start) { return code.starts_with(start); });
        return simplified ? "nameCN" : "nameTW";
    }
    if (language == "HE") return "nameIW";
    if (language == "IN") return "nameID";
    if (language == "NB") return "nameNO";
    return "name" + language;
}
