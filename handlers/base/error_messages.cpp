#include "handlers/base/error_messages.h"

#include "handlers/strings.enu.h"
#include "manager/tav.h"
#include "uikit/base/locale_resources.h"

namespace handlers {
namespace {

char errorText[1024];

}  // namespace

void LoadTexts() {
  if (uikit::g_hinstResource) return;
  uint32_t locale = 0;
  std::string error;
  uikit::g_hinstResource =
      uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, "Obj%s%s", &locale, &error);
  if (!uikit::g_hinstResource) throw common::CException(TAV_FAILED, error);
}

std::string Text(uint32_t message, std::initializer_list<common::Insert> inserts) {
  LoadTexts();
  return common::FormatPrintf(uikit::FastString(message), inserts);
}

void Obj_Error(uint32_t message, std::initializer_list<common::Insert> inserts) {
  throw common::CException(TAV_FAILED, Text(message, inserts));
}

void Obj_XvtTavError(int32_t code) {
  if (code != TAV_OK) throw common::CException(code, Tav_GetErrorA());
}

int32_t Guarded(const std::function<void()>& work) noexcept {
  try {
    work();
    return 0;
  } catch (const common::CException& failure) {
    common::CopyErrorText(failure.GetText(), errorText, sizeof errorText);
    return failure.GetCode();
  } catch (...) {
    snprintf(errorText, sizeof errorText, "%s", uikit::FastString(msg::kOutOfMemory));
    return TAV_FAILED;
  }
}

const char* ErrorText() {
  return errorText;
}

}  // namespace handlers
