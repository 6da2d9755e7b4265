#pragma once

namespace duzevuzuve {

// What the template engines make, by type name.
void registerTemplates();

}  // namespace duzevuzuve
