/*
 * Converts a text once and finds original positions from the places where soft hyphens were
 * dropped.
 */
#include "engine/text/plain_text.h"

#include <algorithm>

namespace engine {

void PlainText::Replace() {
  copy_.reserve(text_.size());
  for (const char c : text_) {
    if (c == kSoftHyphen)
      hyphens_.push_back(copy_.size());
    else
      copy_ += c == kTypographicApostrophe ? '\'' : c;
  }
  text_ = copy_;
}

size_t PlainText::SourceOf(size_t at) const {
  return at + static_cast<size_t>(std::ranges::upper_bound(hyphens_, at) - hyphens_.begin());
}

TextRange PlainText::SourceOf(TextRange word) const {
  const size_t start = SourceOf(word.start);
  // Maps the last character, not the end, so that a soft hyphen right after the word stays
  // outside.
  return {start, SourceOf(word.start + word.length - 1) + 1 - start};
}

}  // namespace engine
