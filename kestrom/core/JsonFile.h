#pragma once

#include <json/value.h>

#include <string>

// What a JSON file says, comments allowed. A null value when there is no such file or it holds
// something else; the log then says why.
Json::Value loadJsonFile(const std::string& path);
