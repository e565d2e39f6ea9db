// The English text of a message, so that tests don't depend on its wording.
#pragma once

#include <string>

#include "filters/kit/messages.h"
#include "uikit/base/locale_resources.h"

namespace flt {

// Returns the message with these inserts, but without the source and the number that precede it in a log.
inline std::string GetMessageText(uint32_t textId, Inserts inserts = {}) {
  constexpr uint32_t kEnglish = 1033;
  const uikit::ResourceModule* const module = uikit::LoadLocaleDLL(nullptr, kEnglish, "Fxr%s%s");
  const char* const found = module ? module->FindString(textId) : nullptr;
  const std::string_view text = found ? found : "(missing text)";
  return text.starts_with('@') ? ParseMessage(text).FormatText({inserts.begin(), inserts.size()})
                               : common::FormatPrintf(text, inserts);
}

}  // namespace flt
