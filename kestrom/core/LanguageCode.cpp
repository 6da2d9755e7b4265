#include "kestrom/core/LanguageCode.h"

#include <cctype>

std::string getCountryCodeByLanguageCode(const std::string& code) {
    if (code.size() < 2) return "nameEN";
    std::string language = code.substr(0, 2);
    for (char& c : language) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));

    if (language == "ZH") {
        const bool simplified = code == "zh_CN" || code == "zh_SG" || code == "zh-Hans";
        return simplified ? "nameCN" : "nameTW";
    }
    if (language == "HE") return "nameIW";
    if (language == "IN") return "nameID";
    if (language == "NB") return "nameNO";
    return "name" + language;
}
