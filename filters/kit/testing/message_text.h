// Returns the English text of a message, so that tests don't depend on its wording.
#pragma once

#include <string>

#include "common/test_message_matching.h"
#include "filters/kit/messages.h"

namespace flt {

// Returns the message with its placeholders filled in, but without the source and the number that precede it
// in a log.
inline std::string GetMessageText(uint32_t textId, Inserts inserts = {}) {
  const std::string text = common::ReadEnglishText("fxrenu4", textId);
  return text.starts_with('@') ? ParseMessage(text).FormatText({inserts.begin(), inserts.size()})
                               : common::FormatPrintf(text, inserts);
}

}  // namespace flt
