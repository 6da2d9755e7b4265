#pragma once

namespace duzevuzuve {

// What the template engines make, by type name.
void registerTemplates();
void registerTemplateTransitions();  // is called by the first

}  // namespace duzevuzuve
