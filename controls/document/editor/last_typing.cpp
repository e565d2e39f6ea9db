/*
 * Finds out whether text was typed above older text, by comparing the record's characters with a
 * snapshot from before the typing. Without a snapshot that still applies, the current text counts
 * as old.
 */
#include "controls/document/editor/last_typing.h"

#include <algorithm>

#include "controls/document/text/characters.h"

namespace document {
namespace {

size_t CommonStart(std::string_view a, std::string_view b) {
  return static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
}

size_t CommonEnd(std::string_view a, std::string_view b) {
  return static_cast<size_t>(std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin());
}

}  // namespace

void LastTyping::Note(const Record& before) {
  // Later calls for the same record keep the first snapshot, so the comparison covers all typing
  // since then.
  if (IsInto(before)) return;
  before_ = before;
  textsShown_ = view_.TextsShown();
}

bool LastTyping::IsInto(const Record& record) const {
  return record.id == before_.id && view_.TextsShown() == textsShown_;
}

bool LastTyping::IsAbove(const Record& record, uint32_t from, uint32_t to) const {
  const std::string now = CharactersOf(record), then = IsInto(record) ? CharactersOf(before_) : now;
  std::string_view before = then;
  const size_t unchanged = CommonEnd(before, now);
  // A range that reaches into the unchanged ending isn't new.
  if (to + unchanged > now.size()) return false;
  before.remove_suffix(unchanged);
  if (CommonStart(before, now) < from) return false;
  // What stood there has been changed too: it is where at least half of that still begins.
  before.remove_prefix(from);
  const std::string_view text = now;
  // If "abcdef" became "Xabcdeg", `from` is 0 and `to` is 1: five of six old characters follow the
  // X and none match it, so X is above.
  const size_t below = CommonStart(before, text.substr(to));
  return before.empty() ||
         (2 * below > before.size() && below > CommonStart(before, text.substr(from, to - from)));
}

bool LastTyping::IsAboveNote(const Record& record, const Place& place) const {
  if (!place.paragraph->note || place.offset + 1 == place.ParagraphEnd()) return false;
  const auto hasOther = [&](const Place& at) { return !SameLink(at.paragraph->note, place.paragraph->note); };
  // If no paragraph had this note when typing began, there is no older noted text to stand above.
  if (IsInto(record) && before_.ForEachParagraph(0, before_.Length(), hasOther)) return false;
  return IsAbove(record, place.paragraphStart, place.offset);
}

}  // namespace document
