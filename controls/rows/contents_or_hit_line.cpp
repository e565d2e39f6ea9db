/*
 * Builds a line's text and hit ranges from record tokens, carrying an open hit from one call to
 * the next.
 */
#include "controls/rows/contents_or_hit_line.h"

#include <algorithm>

#include "common/txr.h"

namespace controls {

void MarkedText::AddToken(uint32_t token, uintptr_t a, uintptr_t b, size_t maxLength) {
  const size_t available = maxLength - std::min(maxLength, text.size());
  if (token == TXR_TEXT) text.append(reinterpret_cast<const char*>(a), std::min<size_t>(b, available));
  if (token >= TXR_TAB && token <= TXR_PAGE_BREAK && available > 0) text += ' ';
  if (token == TXR_SPAN_A) {
    if (a && !isInHit_) hits.push_back({text.size(), text.size()});
    isInHit_ = a != 0;
  }
  // An open hit grows with each token, so it can span several texts and blanks.
  if (isInHit_) hits.back().end = text.size();
}

}  // namespace controls
