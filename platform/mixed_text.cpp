#include "platform/mixed_text.h"

#include "platform/code_page.h"

namespace platform {

std::string MixedToUtf8(std::string_view text) {
  std::string converted;
  converted.reserve(text.size());
  while (!text.empty()) {
    std::string_view rest = text;
    const std::optional<char32_t> code = TakeUtf8(rest);
    AppendUtf8(code ? *code : ToUnicode(static_cast<uint8_t>(text.front())), &converted);
    text = code ? rest : text.substr(1);
  }
  return converted;
}

}  // namespace platform
