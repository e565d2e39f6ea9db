#include "uikit/base/reason_text.h"

#include "platform/error_text.h"
#include "uikit/base/locale_resources.h"

namespace uikit {

std::string ReasonText(int error) {
  const char* text = FindString(platform::kReasonTexts + static_cast<uint32_t>(error));
  return text ? text : platform::ErrorText(error);
}

}  // namespace uikit
