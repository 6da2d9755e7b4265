#pragma once

#include <optional>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/ExportSetting.h"

namespace duzevuzuve {

class Timeline;

// What keeps an export from succeeding, as far as that is known before it begins.
std::optional<EngineError> findExportObstacle(const ExportSetting& setting,
                                              const Timeline& timeline);

}  // namespace duzevuzuve
