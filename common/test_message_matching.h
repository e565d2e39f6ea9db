// For tests: recognizes messages by their numbers, so that a message can be reworded without breaking a test.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <string_view>

#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"

namespace common {

// Returns the English text with this number from a resource module such as "zrcenu4", with its placeholders.
inline std::string ReadEnglishText(const std::string& module, uint32_t id) {
  const auto find = reinterpret_cast<platform::FindResourceProc>(
      platform::FindModuleProcedure(platform::LoadModule(module), platform::kFindResource));
  size_t size = 0;
  const uint8_t* text = find ? find(nullptr, id, &size) : nullptr;
  if (!text) ADD_FAILURE() << module << " has no text " << id;
  return text ? reinterpret_cast<const char*>(text) : "";
}

// Returns the length of a placeholder such as "%s" or "%1!lu!" at the start of this text, or 0 if there is
// none.
inline size_t GetPlaceholderLength(std::string_view text) {
  if (text.size() < 2 || text[0] != '%') return 0;
  if (text[1] == 's' || text[1] == 'd' || text[1] == 'u') return 2;
  const size_t type = text.find('!');
  const size_t end = type == text.npos ? type : text.find('!', type + 1);
  return text[1] >= '0' && text[1] <= '9' && end != text.npos ? end + 1 : 0;
}

// Reports whether a text contains this message, whatever values have replaced its placeholders. By default,
// looks for a message from the engine.
inline bool ContainsMessage(std::string_view text, uint32_t id, const std::string& module = "tavenu4") {
  const std::string message = ReadEnglishText(module, id);
  size_t position = 0;
  std::string part;  // the words between two placeholders
  for (size_t i = 0; i <= message.size(); ++i) {
    const size_t length = GetPlaceholderLength(std::string_view(message).substr(i));
    if (i < message.size() && length == 0) {
      part += message[i];
      continue;
    }
    position = text.find(part, position);
    if (position == text.npos) return false;
    position += part.size();
    part.clear();
    if (length > 0) i += length - 1;
  }
  return !message.empty();
}

// Matches a text that contains the message: EXPECT_THAT(error, HasMessage(msg::kNotAHeading)).
inline auto HasMessage(uint32_t id, const std::string& module = "tavenu4") {
  return testing::ResultOf(
      "whether it contains \"" + ReadEnglishText(module, id) + '"',
      [id, module](std::string_view text) { return ContainsMessage(text, id, module); }, testing::IsTrue());
}

}  // namespace common
