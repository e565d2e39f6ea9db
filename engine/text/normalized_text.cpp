/*
 * Replaces typographic apostrophes, drops soft hyphens and maps positions back by counting the
 * hyphens dropped before them.
 */
#include "engine/text/normalized_text.h"

#include <algorithm>

namespace engine {

void NormalizedText::Replace() {
  copy_.reserve(text_.size());
  for (const char c : text_) {
    if (c == kSoftHyphen)
      hyphens_.push_back(copy_.size());
    else
      copy_ += c == kTypographicApostrophe ? '\'' : c;
  }
  text_ = copy_;
}

size_t NormalizedText::GetSourceOffset(size_t offset) const {
  // An entry equal to `offset` counts too: with `hyphens_` {1}, offset 0 stays 0 and 1 becomes 2.
  return offset + static_cast<size_t>(std::ranges::upper_bound(hyphens_, offset) - hyphens_.begin());
}

TextRange NormalizedText::GetSourceRange(TextRange wordRange) const {
  const size_t start = GetSourceOffset(wordRange.start);
  return {start, GetSourceOffset(wordRange.start + wordRange.length - 1) + 1 - start};
}

}  // namespace engine
