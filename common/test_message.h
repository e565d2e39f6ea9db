// For tests: recognizes messages by their numbers, so that a message can be reworded without breaking a test.
#pragma once

#include <gmock/gmock.h>

#include <regex>
#include <string>
#include <string_view>

#include "platform/module.h"
#include "platform/resource.h"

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

// Whether a text contains this message with any inserts. The default module has the messages of the engine.
inline bool ContainsMessage(std::string_view text, uint32_t id, const std::string& module = "tavenu4") {
  static const std::regex placeholder("%(\\d+!\\w+!|[sdu])");
  const std::string message = ReadEnglishText(module, id);
  size_t at = 0;
  for (std::sregex_token_iterator part(message.begin(), message.end(), placeholder, -1), end; part != end;
       ++part) {
    at = text.find(part->str(), at);
    if (at == text.npos) return false;
    at += part->length();
  }
  return !message.empty();
}

// The same as a matcher: EXPECT_THAT(error, HasMessage(msg::kNotAHeading)).
inline auto HasMessage(uint32_t id, const std::string& module = "tavenu4") {
  return testing::ResultOf(
      "whether it contains \"" + ReadEnglishText(module, id) + '"',
      [id, module](std::string_view text) { return ContainsMessage(text, id, module); }, testing::IsTrue());
}

}  // namespace common
