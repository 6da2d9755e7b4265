#pragma once

#include "platform/Label.h"

namespace duzevuzuve {

std::optional<platform::Image> drawLabelPicture(const platform::Label& label);

}  // namespace duzevuzuve
