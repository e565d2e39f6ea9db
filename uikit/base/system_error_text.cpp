#include "uikit/base/system_error_text.h"

#include "platform/error_text.h"
#include "uikit/base/locale_resources.h"

namespace uikit {

std::string GetErrorReason(int error) {
  const char* text = FindString(platform::kFirstReasonText + static_cast<uint32_t>(error));
  return text ? text : platform::GetErrorText(error);
}

}  // namespace uikit
