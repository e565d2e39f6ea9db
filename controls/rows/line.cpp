/*
 * Collects a line's text and hit ranges token by token; `inHit_` remembers an open hit between
 * calls.
 */
#include "controls/rows/line.h"

#include <algorithm>

#include "common/txr.h"

namespace controls {

void MarkedText::Take(uint32_t token, uintptr_t a, uintptr_t b, size_t most) {
  // Gives 0 instead of wrapping around if the text already exceeds `most`.
  const size_t room = most - std::min(most, text.size());
  if (token == TXR_TEXT) text.append(reinterpret_cast<const char*>(a), std::min<size_t>(b, room));
  if (token >= TXR_TAB && token <= TXR_PAGE_BREAK && room > 0) text += ' ';
  if (token == TXR_SPAN_A) {
    if (a && !inHit_) hits.push_back({text.size(), text.size()});
    inHit_ = a != 0;
  }
  if (inHit_) hits.back().end = text.size();
}

}  // namespace controls
