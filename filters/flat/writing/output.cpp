/*
 * Tracks across separate writes whether the bytes beyond ASCII form UTF-8; one sequence that
 * doesn't settles the answer until the next `Open`.
 */
#include "filters/flat/writing/output.h"

#include "filters/kit/count_until.h"
#include "platform/code_page.h"

namespace flat {

int32_t Output::Open(const std::string& path, const std::string& shownPath) {
  hasUtf8_ = hasOtherBytes_ = false;
  undecided_.clear();
  return OutputFile::Open(path, shownPath);
}

void Output::Look(std::string_view text) {
  constexpr size_t kLongestCharacter = 4;
  constexpr uint8_t kFirstByte = 0xC0;
  // `text` may point into this copy, so it has to live as long as the loop.
  const std::string joined = undecided_.empty() ? "" : undecided_ + std::string(text);
  if (!undecided_.empty()) text = joined;
  undecided_.clear();
  while (!hasOtherBytes_) {
    text.remove_prefix(flt::CountUntil(text, [](uint8_t byte) { return byte >= 0x80; }));
    if (text.empty()) return;
    std::string_view rest = text;
    if (platform::TakeUtf8(rest)) {
      hasUtf8_ = true;
      text = rest;
    } else if (text.size() < kLongestCharacter && static_cast<uint8_t>(text[0]) >= kFirstByte) {
      // The next write may complete the character: 0xC3 alone waits here, and a following 0xA4
      // makes it valid.
      undecided_ = text;
      return;
    } else {
      hasOtherBytes_ = true;
    }
  }
}

}  // namespace flat
