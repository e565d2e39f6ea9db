// The texts that are queries on the help infobase.
#pragma once

#include <cstdint>

namespace stencil {

enum HelpTopic : uint32_t {
  kContentsTopic = 3000,
  kWizardTopic,
  kPropertiesTopic,
  kQueryTopic,
  kGridTopic,
  kToolbarsTopic,
};

}  // namespace stencil
