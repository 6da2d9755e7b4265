#pragma once

#include <string>

// The key under which a template keeps a title in the language of a code such as zh-Hans or en_US.
std::string getCountryCodeByLanguageCode(const std::string& code);
