// Help topics. The texts with these IDs are queries that find the topics in the help infobase.
#pragma once

#include <cstdint>

namespace template_editor {

enum HelpTopic : uint32_t {
  kContentsTopic = 3000,
  kWizardTopic,
  kPropertiesTopic,
  kQueryTopic,
  kGridTopic,
  kToolbarsTopic,
};

}  // namespace template_editor
