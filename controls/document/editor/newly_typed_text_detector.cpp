/*
 * Decides whether text was typed since `Note`, by comparing the remembered record with the current
 * one from both ends. The memory counts only while the record ID and the view's `ShownTextCount`
 * are unchanged. Otherwise the current text also serves as the old one, so no typed characters are
 * found.
 */
#include "controls/document/editor/newly_typed_text_detector.h"

#include <algorithm>

#include "controls/document/text/plain_record_text.h"

namespace document {
namespace {

size_t CommonStart(std::string_view a, std::string_view b) {
  return static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
}

size_t CommonEnd(std::string_view a, std::string_view b) {
  return static_cast<size_t>(std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin());
}

}  // namespace

void NewlyTypedTextDetector::Note(const Record& before) {
  // Keeps the earlier text, because a later one would already contain typed characters.
  if (IsSameRecord(before)) return;
  before_ = before;
  textsShown_ = view_.ShownTextCount();
}

bool NewlyTypedTextDetector::IsSameRecord(const Record& record) const {
  return record.id == before_.id && view_.ShownTextCount() == textsShown_;
}

bool NewlyTypedTextDetector::IsNewTextAbove(const Record& record, uint32_t from, uint32_t to) const {
  const std::string now = GetCharacters(record), then = IsSameRecord(record) ? GetCharacters(before_) : now;
  std::string_view before = then;
  const size_t unchanged = CommonEnd(before, now);
  if (to + unchanged > now.size()) return false;
  before.remove_suffix(unchanged);
  // The text above `from` must be unchanged. This also ensures that `before` has the `from`
  // characters removed next.
  if (CommonStart(before, now) < from) return false;
  // The user may also have changed the old text below the new text. So don't look for all of the old text at
  // `to`, but only for more than half of it.
  before.remove_prefix(from);
  const std::string_view text = now;
  // If "abcd" became "xxabcZ" and `to` is 2, three of the four old characters follow `to` and none
  // match at `from`, so "xx" is new.
  const size_t below = CommonStart(before, text.substr(to));
  return before.empty() ||
         (2 * below > before.size() && below > CommonStart(before, text.substr(from, to - from)));
}

bool NewlyTypedTextDetector::IsNewTextAboveNote(const Record& record, const TextLocation& location) const {
  if (!location.paragraph->note || location.offset + 1 == location.ParagraphEnd()) return false;
  const auto hasOther = [&](const TextLocation& at) {
    return !IsSameLink(at.paragraph->note, location.paragraph->note);
  };
  if (IsSameRecord(record) && before_.ForEachParagraph(0, before_.Length(), hasOther)) return false;
  return IsNewTextAbove(record, location.paragraphStart, location.offset);
}

}  // namespace document
