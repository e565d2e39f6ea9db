#include "controls/document/editor/tracked_range.h"

#include <ranges>

#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/plain_record_text.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

CharacterRange ParagraphAt(const Record& record, uint32_t offset) {
  const TextLocation place = record.Locate(offset);
  return {place.paragraphStart, place.ParagraphEnd()};
}

bool IsOnlyParagraph(const Record& record) {
  return ParagraphAt(record, 0).to == record.Length();
}

LinkPtr LinkAt(const Record& record, uint32_t offset, bool isNote) {
  const TextLocation place = record.Locate(offset);
  return isNote ? place.paragraph->note : place.run->link;
}

CharacterRange GetRangeAround(const Record& record, uint32_t offset, bool isNote) {
  return isNote ? ParagraphAt(record, offset) : FindLinkRange(record, offset);
}

// Returns the range of text that has this link or note. Returns nothing if there are several such ranges, or
// none.
std::optional<CharacterRange> FindOnly(const Record& record, const LinkPtr& link, bool isNote) {
  std::optional<CharacterRange> only;
  const bool isOnly = record.ForEachRun(0, record.Length(), [&](const TextLocation& place) {
    if ((only && place.offset < only->to) || !IsSameLink(LinkAt(record, place.offset, isNote), link))
      return true;
    return !std::exchange(only, GetRangeAround(record, place.offset, isNote));
  });
  return isOnly ? only : std::nullopt;
}

// Returns whether less than half of the text has changed. Between the first and the last difference, words
// that occur in both texts count as unchanged.
bool IsMostlyTheSame(std::string_view before, std::string_view now) {
  const size_t half = std::max(before.size(), now.size()) / 2;
  const size_t head = static_cast<size_t>(std::ranges::mismatch(before, now).in1 - before.begin());
  before.remove_prefix(head);
  now.remove_prefix(head);
  const size_t tail = static_cast<size_t>(
      std::mismatch(before.rbegin(), before.rend(), now.rbegin(), now.rend()).first - before.rbegin());
  before.remove_suffix(tail);
  now.remove_suffix(tail);
  const auto wordsOf = [](std::string_view text) {
    std::vector<std::string_view> words;
    for (const auto& word : std::views::split(text, ' ')) words.emplace_back(word.begin(), word.end());
    std::ranges::sort(words);
    return words;
  };
  std::vector<std::string_view> shared;
  std::ranges::set_intersection(wordsOf(before), wordsOf(now), std::back_inserter(shared));
  size_t same = head + tail;
  for (const std::string_view word : shared) same += word.size() + 1;
  return same > half;
}

// Finds the remembered range of text again after other users have changed the record.
class Search {
 public:
  Search(const Record& before, CharacterRange wanted, bool isNote, const Record& now)
      : before_{before, GetCharacters(before)},
        now_{now, GetCharacters(now)},
        wanted_(wanted),
        isNote_(isNote),
        link_(LinkAt(before, wanted.from, isNote)),
        isWholeLink_(link_ && GetRangeAround(before, wanted.from, isNote) == wanted) {}

  std::optional<CharacterRange> Find() const {
    // Usually, other users have changed the text only before the range, or only after it.
    const std::string &old = before_.text, &text = now_.text;
    const auto sameHead = std::ranges::mismatch(old, text).in1 - old.begin();
    if (wanted_.to <= sameHead && IsAt(now_, wanted_.from)) return At(wanted_.from);
    const auto changedHead =
        old.rend() - std::mismatch(old.rbegin(), old.rend(), text.rbegin(), text.rend()).first;
    const auto moved = static_cast<uint32_t>(wanted_.from + text.size() - old.size());
    if (wanted_.from >= changedHead && IsAt(now_, moved)) return At(moved);

    // Search for the words in the range only if they occurred just once in the old text. Otherwise, another
    // occurrence could be mistaken for them.
    if (FindOnlyWords(before_))
      if (const auto from = FindOnlyWords(now_)) return At(*from);
    if (isWholeLink_ && FindOnly(before_.record, link_, isNote_))
      return FindOnly(now_.record, link_, isNote_);

    // Other users may have corrected the paragraph. If less than half of it is the same, it could be a
    // different text.
    const bool isCorrected = isNote_ && IsOnlyParagraph(before_.record) && IsOnlyParagraph(now_.record) &&
                             IsMostlyTheSame(old, text);
    return isCorrected && IsAt(now_, 0) ? std::optional(At(0)) : std::nullopt;
  }

 private:
  struct Version {
    const Record& record;
    std::string text;
  };

  // Returns whether the text at `from` has the same links, or the same note, as the remembered range.
  bool IsAt(const Version& version, uint32_t from) const {
    if (isNote_)
      return ParagraphAt(version.record, from).from == from &&
             IsSameLink(LinkAt(version.record, from, true), link_);
    return version.record.ForEachRun(from, from + Length(), [&](const TextLocation& place) {
      return IsSameLink(place.run->link, LinkAt(before_.record, wanted_.from + place.offset - from, false));
    });
  }

  CharacterRange At(uint32_t from) const {
    return isWholeLink_ ? GetRangeAround(now_.record, from, isNote_) : CharacterRange{from, from + Length()};
  }

  // Returns where this version of the record contains the text of the remembered range. Returns nothing if
  // the text occurs several times or not at all.
  std::optional<uint32_t> FindOnlyWords(const Version& version) const {
    const std::string_view words = std::string_view(before_.text).substr(wanted_.from, Length());
    std::optional<uint32_t> only;
    for (size_t at = 0; !words.empty() && (at = version.text.find(words, at)) != words.npos; ++at) {
      const auto from = static_cast<uint32_t>(at);
      if (IsAt(version, from) && std::exchange(only, from)) return std::nullopt;
    }
    return only;
  }

  uint32_t Length() const { return wanted_.to - wanted_.from; }

  const Version before_;
  const Version now_;
  const CharacterRange wanted_;
  const bool isNote_;
  const LinkPtr link_;
  const bool isWholeLink_;
};

// Returns the range of the link or note `expectedLink` if the caret touches it. The caret also touches a link
// that ends right before it.
std::optional<CharacterRange> FindExpectedLink(const Record& record, uint32_t caret, bool isNote,
                                               const LinkPtr& expectedLink) {
  for (const uint32_t offset : {caret, caret - (caret > 0)})
    if (IsSameLink(LinkAt(record, offset, isNote), expectedLink))
      return GetRangeAround(record, offset, isNote);
  // If the end of a paragraph is hidden, the next paragraph continues on the same line, and its note is
  // displayed on that line. So the note may belong to a paragraph below the caret's paragraph.
  return isNote ? FindOnly(record, expectedLink, true) : std::nullopt;
}

}  // namespace

std::optional<TrackedRange> TrackRange(DocumentViewModel& view, bool isNote, const LinkPtr& expectedLink) {
  const Selection selection = view.GetSelection();
  const Position caret = selection.caret;
  if (!isNote && !expectedLink) {
    const auto [start, end] = std::minmax(selection.anchor, caret);
    const Record first = view.Records().Text(start.record);
    return TrackedRange{false,        start.record, first, view.Records().Text(end.record),
                        start.offset, end.offset};
  }
  const Record& record = view.Records().Text(caret.record);
  const std::optional<CharacterRange> stretch =
      expectedLink ? FindExpectedLink(record, caret.offset, isNote, expectedLink)
                   : ParagraphAt(record, caret.offset);
  if (!stretch) return std::nullopt;
  return TrackedRange{isNote, caret.record, record, record, stretch->from, stretch->to};
}

void SelectTrackedRange(Editor& editor, const TrackedRange& range) {
  LoadedRecords& records = editor.Records();
  const auto find = [&](const Record& before, CharacterRange wanted) {
    const bool isOnlyRecord = !records.Page() || (IsNone(before.id) && records.IsEmptyPage());
    const std::optional<uint32_t> index =
        isOnlyRecord ? std::optional(0u) : editor.GetRecordWriter().FindIndex(before.id);
    if (!index) controls::Fail(ZRCTRL_NO_DATA, msg::kPlaceIsGone);
    const Record& now = records.Text(*index);
    if (now.id != before.id) throw PageChangedError();
    const std::optional<CharacterRange> found = Search(before, wanted, range.isNote, now).Find();
    if (!found) controls::Fail(ZRCTRL_NO_DATA, msg::kPlaceIsGone);
    return std::pair(Position{*index, found->from}, Position{*index, found->to});
  };
  if (range.first.id == range.last.id) {
    const auto [start, end] = find(range.first, {range.from, range.to});
    editor.GetView().Select(start, range.isNote ? start : end);
  } else {
    const Position start = find(range.first, {range.from, range.first.Length()}).first;
    editor.GetView().Select(start, find(range.last, {0, range.to}).second);
  }
  // If only the record's end mark remains of the text, nothing is selected, so a link can't be set.
  if (!range.isNote && range.from != range.to && editor.GetView().GetSelection().IsEmpty())
    controls::Fail(ZRCTRL_NO_DATA, msg::kPlaceIsGone);
  editor.LockSelectedRecords();
}

}  // namespace document
