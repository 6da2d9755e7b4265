#pragma once

#include <string>
#include <vector>

namespace duzevuzuve {

// The transitions that need no template.
void registerTransitions();
std::vector<std::string> getTransitionNames();

}  // namespace duzevuzuve
