#include "controls/document/view/caret_movement.h"

#include <cstring>

#include "controls/document/view/strings.enu.h"
#include "controls/document/view/text_coordinates.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/code_page.h"

namespace document {
namespace {

// A position that is moved from one visible character to the next.
class Cursor {
 public:
  Cursor(LoadedRecords& records, Position position) : records_(records), position_(position) {}

  Position Get() const { return position_; }

  // Moves to the next visible character. At the end of the text, returns false and doesn't move.
  bool Forward() {
    Position next = FindShown(position_);
    if (++next.offset == records_.Text(next.record).Length()) {
      if (next.record + 1 >= records_.Count()) return false;
      next = {next.record + 1};
    }
    position_ = FindShown(next);
    return true;
  }

  // Moves to the previous visible character. At the start of the text, returns false and doesn't move.
  bool Back() {
    for (Position at = position_; at != Position{};) {
      at = at.offset > 0 ? Position{at.record, at.offset - 1}
                         : records_.ClampPosition({at.record - 1, DOCUMENT_END});
      const TextLocation location = records_.Locate(at);
      if (!records_.GetLayout(at.record).IsHidden(location)) return position_ = at, true;
      at.offset = location.runStart;
    }
    return false;
  }

  char Character() const { return records_.Locate(FindShown(position_)).Character(); }

  bool IsInWord() const {
    const char c = Character();
    if (static_cast<uint8_t>(c) <= ' ' || (c == kImportedHardSpace && IsHardSpace())) return false;
    return !std::strchr(".,?!:;", c) || (std::strchr(".,:", c) && IsBetweenDigits());
  }

  // Reports whether the character ends a line, a paragraph or a cell.
  bool IsAtLineEnd() const {
    const char c = Character();
    return c == kEndMark || c == kLineBreak;
  }

  // Reports whether a link starts here directly after a character of a word, as the number of a footnote
  // does. The word ends before such a link.
  bool IsAtMark() const {
    const LinkPtr link = records_.Locate(FindShown(position_)).run->link;
    Cursor before = *this;
    return link && before.Back() && before.IsInWord() &&
           !IsSameLink(records_.Locate(before.position_).run->link, link);
  }

  void ForwardWhile(bool inWord) {
    while (IsInWord() == inWord && Forward() && !(inWord && IsAtMark())) continue;
  }

  // Moves to the next word, but not beyond the end of the line.
  void ForwardToWordOrLineEnd() {
    while (!IsInWord() && !IsAtLineEnd()) Forward();
  }

  // Moves to the start of the word if `inWord` is true. Otherwise, moves back over blanks and punctuation to
  // the end of the previous word.
  void BackWhile(bool inWord) {
    for (Cursor before = *this; before.Back() && before.IsInWord() == inWord;) {
      position_ = before.position_;
      if (inWord && IsAtMark()) return;
    }
  }

 private:
  Position FindShown(Position at) const { return FindVisiblePositionFrom(records_, at); }

  bool IsHardSpace() const {
    const Position at = FindShown(position_);
    return HasHardSpace(records_.GetLayout(at.record).GetCharLook(records_.Locate(at)));
  }

  bool IsBetweenDigits() const {
    Cursor before = *this, after = *this;
    return before.Back() && platform::IsDigit(before.Character()) && after.Forward() &&
           platform::IsDigit(after.Character());
  }

  LoadedRecords& records_;
  Position position_;
};

// Reports whether the user has scrolled the caret out of view. Movements then start from the text in view.
// Returns false if text is selected, or if the window is too small to show anything.
bool HasScrolledAway(DocumentViewModel& view) {
  const ZSIZE size = view.GetViewport().Size();
  return view.GetSelection().IsEmpty() && size.width > 0 && size.height > 0 && !view.CaretRect();
}

// Returns the text position at a point in the window. If frozen header rows are at this point, returns the
// position below them, because the headers themselves don't scroll.
Position GetTextPositionAt(DocumentViewModel& view, int64_t x, int64_t y) {
  const PointInfo info = GetPointInfo(view, x, y);
  return info.zone == Zone::kFrozenRows ? GetPointInfo(view, x, info.textTop).nearest : info.nearest;
}

// Moves the caret to the position that `motion` returns for its current position. If the caret is out of
// view, `motion` gets a position in view instead. If table cells are selected, it gets the first or last
// position in the caret's cell.
void Move(DocumentViewModel& view, MoveDirection direction, bool extend,
          const std::function<Position(Position)>& motion) {
  Position start = view.GetSelection().caret;
  if (HasScrolledAway(view)) {
    const Viewport& viewport = view.GetViewport();
    start =
        GetTextPositionAt(view, viewport.Margin() + viewport.Size().width / 3, viewport.Size().height / 4);
  } else if (view.GetSelection().kind == Selection::Kind::kCells) {
    const TextLocation location = view.Records().Locate(start);
    start.offset = direction == MoveDirection::kBack ? location.cellStart : location.CellEnd() - 1;
  }
  view.MoveCaret(motion(start), extend);
  view.RevealCaret();
}

// Returns the vertical position directly above or below the line, measured from the top of the record. If the
// line is the first or last one in its cell, also skips the empty space in the cell and around the table.
int64_t GetHeightBeyond(const LineBox& line, const TextLocation& location, MoveDirection direction) {
  if (direction == MoveDirection::kBack) {
    if (!line.table || line.Start() != location.cellStart) return line.top - 1;
    return (line.cell->row == 0 ? line.tableTop : line.CellBox().top) - 1;
  }
  if (!line.table || line.End() != location.CellEnd()) return line.Bottom();
  return line.cell->EndRow() == location.table->Rows() ? line.tableTop + line.table->height
                                                       : line.CellBox().bottom;
}

// Returns the position in the next or previous line that is nearest to the caret's goal (see `CaretGoal`), or
// nothing at the end or start of the text.
std::optional<Position> FindNextLine(DocumentViewModel& view, Position from, MoveDirection direction) {
  LoadedRecords& records = view.Records();
  uint32_t record = from.record;
  const LineBox line = records.GetLayout(record).FindLine(from.offset);
  int64_t y = GetHeightBeyond(line, records.Locate(from), direction);
  int64_t x = view.GetCaretGoal().x;
  if (y < 0) {
    if (record == 0) return std::nullopt;
    y = records.GetLayout(--record).Height() - 1;
  } else if (y >= records.GetLayout(record).MeasureHeightUpTo(y + 1)) {
    if (record + 1 >= records.Count()) {
      if (!line.table) return std::nullopt;
      return records.ClampPosition({record, DOCUMENT_END});  // the empty line after the table
    }
    ++record;
    y = 0;
  } else if (line.table && y >= line.CellBox().top && y < line.CellBox().bottom) {
    x = line.CellBox().left;  // the next line is in this cell, even if the caret's goal isn't
  }
  return FindNearestPosition(view, record, records.GetLayout(record).FindLineAt(x, y), view.GetCaretGoal().x);
}

// Returns the range around `offset` that consists of runs for which `isIncluded` returns true.
template <class Predicate>
CharacterRange FindRangeAround(const Record& record, uint32_t offset, const Predicate& isIncluded) {
  CharacterRange range{offset, offset};
  for (TextLocation location; range.from > 0 && isIncluded(*(location = record.Locate(range.from - 1)).run);)
    range.from = location.runStart;
  for (TextLocation location;
       range.to < record.Length() && isIncluded(*(location = record.Locate(range.to)).run);)
    range.to = location.RunEnd();
  return range;
}

// Returns the offset of the character directly before or after the caret that has a link, or nothing if
// neither has one. If both have a link, returns the one before the caret for kBack, and the one after the
// caret for kForward.
std::optional<uint32_t> FindTouchedLink(const Record& record, uint32_t offset, MoveDirection direction) {
  const bool before = offset > 0 && record.Locate(offset - 1).run->link;
  if (before && direction == MoveDirection::kBack) return offset - 1;
  if (record.Locate(offset).run->link) return offset;
  return before ? std::optional(offset - 1) : std::nullopt;
}

// Returns the visible links of a record, each starting at its first visible character. Links that contain
// only an end mark are left out, because there is nothing to see.
std::vector<CharacterRange> GetVisibleLinks(LoadedRecords& records, uint32_t index) {
  std::vector<CharacterRange> links;
  const Record record = records.GetRecordCopy(index);
  const auto hasNoLink = [](const TextLocation& location) { return !location.run->link; };
  if (record.ForEachRun(0, record.Length(), hasNoLink)) return links;
  const RecordLayout& layout = records.GetLayout(index);
  record.ForEachRun(0, record.Length(), [&](const TextLocation& location) {
    const bool isNew = links.empty() || location.offset >= links.back().to;
    if (isNew && location.run->link && location.Character() != kEndMark && !layout.IsHidden(location))
      links.push_back({location.offset, FindLinkRange(record, location.offset).to});
    return true;
  });
  return links;
}

std::optional<CharacterRange> FindNextLink(LoadedRecords& records, uint32_t index, CharacterRange here,
                                           MoveDirection direction) {
  std::optional<CharacterRange> before;
  for (const CharacterRange& link : GetVisibleLinks(records, index)) {
    if (direction == MoveDirection::kForward && link.from >= here.to) return link;
    if (direction == MoveDirection::kBack && link.to <= here.from) before = link;
  }
  return before;
}

// Returns where to place the caret for a link: before its first character, or, for kBack, after its last one.
// If a caret at this position would belong to another link or to none, returns the position one character
// further inside the link.
Position GetCaretPositionAtLink(LoadedRecords& records, uint32_t index, CharacterRange link,
                                MoveDirection direction) {
  const Position edge{index, direction == MoveDirection::kBack ? link.to : link.from};
  const LinkPtr touched = GetLinkLocation(records, Selection::Between(records, edge, edge)).run->link;
  if (IsSameLink(touched, records.Locate({index, link.from}).run->link)) return edge;
  return {index, direction == MoveDirection::kBack ? link.to - 1 : link.from + 1};
}

// Returns the index of the other bracket of the pair, or nothing if the word doesn't contain it.
std::optional<size_t> FindOtherBracket(std::string_view word, size_t at) {
  constexpr std::string_view kOpening = "([{<", kClosing = ")]}>";
  const size_t kind = std::min(kOpening.find(word[at]), kClosing.find(word[at]));
  const bool isOpening = word[at] == kOpening[kind];
  int depth = 0;
  for (size_t i = at; i < word.size(); isOpening ? ++i : --i) {
    depth += (word[i] == kOpening[kind]) - (word[i] == kClosing[kind]);
    if (depth == 0) return i;
  }
  return std::nullopt;
}

// Returns the word between two positions without the brackets and quotation marks around it, so that they
// stay when the user types over the word. In "book(s)", the brackets belong to the word.
std::pair<Position, Position> ExcludeBrackets(LoadedRecords& records, Position from, Position to) {
  constexpr std::string_view kBrackets = "([{<)]}>", kQuotes = "\"'\x82\x84\x8B\x91\x92\x93\x94\x9B\xAB\xBB";
  std::string text;
  std::vector<Position> positions;
  for (Cursor cursor(records, from); cursor.Get() < to; cursor.Forward()) {
    text += cursor.Character();
    positions.push_back(cursor.Get());
  }
  positions.push_back(to);
  std::string_view word = text;
  const auto isAroundWord = [&](size_t at) {
    if (kQuotes.find(word[at]) != kQuotes.npos) return true;
    if (kBrackets.find(word[at]) == kBrackets.npos) return false;
    const std::optional<size_t> other = FindOtherBracket(word, at);
    return !other || *other == word.size() - 1 - at;
  };
  while (word.size() > 1 && isAroundWord(0)) word.remove_prefix(1);
  while (word.size() > 1 && isAroundWord(word.size() - 1)) word.remove_suffix(1);
  const auto start = static_cast<size_t>(word.data() - text.data());
  return {positions[start], positions[start + word.size()]};
}

}  // namespace

Position FindVisiblePositionFrom(LoadedRecords& records, Position position) {
  const RecordLayout& layout = records.GetLayout(position.record);
  for (TextLocation location; layout.IsHidden(location = layout.Text().Locate(position.offset));)
    position.offset = std::max(position.offset + 1, location.RunEnd() - 1);
  return position;
}

std::optional<Position> FindVisiblePositionBefore(LoadedRecords& records, Position position) {
  Cursor cursor(records, position);
  return cursor.Back() ? std::optional(cursor.Get()) : std::nullopt;
}

Position GetMovementStart(DocumentViewModel& view) {
  if (!HasScrolledAway(view)) return view.GetSelection().caret;
  Viewport& viewport = view.GetViewport();
  return GetTextPositionAt(view, viewport.TextLeft() + view.GetCaretGoal().x, viewport.Size().height / 4);
}

CharacterRange FindLinkRange(const Record& record, uint32_t offset) {
  const LinkPtr link = record.Locate(offset).run->link;
  return FindRangeAround(record, offset, [&](const Run& run) { return IsSameLink(run.link, link); });
}

int64_t GetPageScrollDistance(int32_t viewSize) {
  return (int64_t{viewSize} * 9 + 5) / 10;
}

bool MoveByCharacters(DocumentViewModel& view, MoveDirection direction, uint32_t count, bool extend) {
  Move(view, direction, extend, [&](Position start) {
    Cursor cursor(view.Records(), start);
    while (count > 0 && (direction == MoveDirection::kBack ? cursor.Back() : cursor.Forward())) --count;
    return cursor.Get();
  });
  return count == 0;
}

void MoveByWord(DocumentViewModel& view, MoveDirection direction, bool extend) {
  Move(view, direction, extend, [&](Position start) {
    Cursor cursor(view.Records(), start);
    if (direction == MoveDirection::kBack) {
      cursor.BackWhile(false);
      cursor.BackWhile(true);
    } else if (extend && !cursor.IsAtLineEnd()) {
      // Don't select the end of the paragraph or cell together with its last word. Otherwise, replacing the
      // word would also join the paragraph with the next one, or empty two rows of the table.
      cursor.ForwardWhile(true);
      cursor.ForwardToWordOrLineEnd();
    } else {
      cursor.ForwardWhile(true);
      cursor.ForwardWhile(false);
    }
    return cursor.Get();
  });
}

void MoveByCell(DocumentViewModel& view, MoveDirection direction, bool extend) {
  Move(view, direction, extend, [&](Position start) {
    const TextLocation location = view.Records().Locate(start);
    if (!location.table) return start;
    if (direction == MoveDirection::kForward) return Position{start.record, location.CellEnd()};
    return Position{start.record, location.blockStart + location.table->Cells().GetStart(
                                                            std::max<size_t>(location.cellIndex, 1) - 1)};
  });
}

void MoveByLines(DocumentViewModel& view, MoveDirection direction, uint32_t count, bool extend) {
  Position position = GetMovementStart(view);
  for (; count > 0; --count) {
    const std::optional<Position> next = FindNextLine(view, position, direction);
    if (!next) break;
    position = *next;
  }
  if (count > 0 && extend) {
    const LineBox line = view.Records().GetLayout(position.record).FindLine(position.offset);
    position.offset = direction == MoveDirection::kBack ? line.Start() : line.End() - 1;
  }
  view.MoveCaret(position, extend);
  view.GetViewport().RevealPosition(position, kAnywhere);
  view.RememberCaretLine();
}

void MoveByPage(DocumentViewModel& view, MoveDirection direction, bool extend) {
  Viewport& viewport = view.GetViewport();
  const int32_t height = viewport.Size().height;
  const int64_t distance = GetPageScrollDistance(height);
  const bool moved = viewport.ScrollByPage(direction == MoveDirection::kBack ? -distance : distance);
  const int64_t y = moved ? view.GetCaretGoal().y : direction == MoveDirection::kBack ? 0 : height;
  view.MoveCaret(GetTextPositionAt(view, viewport.TextLeft() + view.GetCaretGoal().x, y), extend);
}

void MoveToEndOfLine(DocumentViewModel& view, MoveDirection direction, bool extend) {
  Move(view, direction, extend, [&](Position start) {
    const std::vector<PlacedCharacter> line = view.Records()
                                                  .GetLayout(start.record)
                                                  .FindLine(start.offset)
                                                  .GetPlacedCharacters(view.GetTypesetter());
    return Position{start.record, (direction == MoveDirection::kBack ? line.front() : line.back()).offset};
  });
}

void MoveToEndOfParagraph(DocumentViewModel& view, MoveDirection direction, bool extend) {
  Move(view, direction, extend, [&](Position start) {
    const TextLocation location = view.Records().Locate(start);
    return Position{start.record, direction == MoveDirection::kBack ? location.paragraphStart
                                                                    : location.ParagraphEnd() - 1};
  });
}

void MoveToEndOfText(DocumentViewModel& view, MoveDirection direction, bool extend) {
  view.MoveCaret(direction == MoveDirection::kBack ? Position{} : Position{DOCUMENT_END, DOCUMENT_END},
                 extend);
  view.RevealCaret();
}

void MoveToEndOfLink(DocumentViewModel& view, MoveDirection direction, bool extend) {
  Move(view, direction, extend, [&](Position start) {
    const Record& record = view.Records().Text(start.record);
    const std::optional<uint32_t> touched = FindTouchedLink(record, start.offset, direction);
    if (!touched) controls::Fail(ZRCTRL_FAILED, msg::kNoLinkHere);
    const CharacterRange link = FindLinkRange(record, *touched);
    return Position{start.record, direction == MoveDirection::kBack ? link.from : link.to};
  });
}

bool SelectField(DocumentViewModel& view, const tagTAVID& field) {
  const auto [index, caret] = view.GetSelection().caret;
  const Record& record = view.Records().Text(index);
  const auto hasField = [&](const Run& run) {
    return std::ranges::count(run.attributes->fields, field) != 0;
  };
  const CharacterRange range = FindRangeAround(record, caret, hasField);
  if (range.from == range.to) return false;
  view.Select({index, range.from}, {index, std::min(range.to, record.Length() - 1)});
  return true;
}

void MoveToNextLink(DocumentViewModel& view, MoveDirection direction,
                    const std::function<void()>& beforeRecord) {
  LoadedRecords& records = view.Records();
  const Position start = GetMovementStart(view);
  const TextLocation touched = GetLinkLocation(records, Selection::Between(records, start, start));
  CharacterRange here{start.offset, start.offset};
  if (touched.run->link) here = FindLinkRange(records.Text(start.record), touched.offset);
  uint32_t record = start.record;
  std::optional<CharacterRange> next = FindNextLink(records, record, here, direction);
  while (!next) {
    if (record == (direction == MoveDirection::kBack ? 0 : records.Count() - 1))
      controls::Fail(ZRCTRL_FAILED, msg::kNoMoreLinks);
    beforeRecord();
    if (direction == MoveDirection::kBack)
      --record;
    else
      ++record;
    next = FindNextLink(records, record,
                        direction == MoveDirection::kBack ? CharacterRange{DOCUMENT_END} : CharacterRange{},
                        direction);
  }
  view.MoveCaret(GetCaretPositionAtLink(records, record, *next, direction), false);
  view.RevealCaret();
}

void SelectWord(DocumentViewModel& view, Position character) {
  LoadedRecords& records = view.Records();
  Cursor cursor(records, character);
  if (!cursor.IsInWord()) cursor.BackWhile(false);
  cursor.BackWhile(true);
  // Don't select note numbers in the word or directly after it, so that the notes aren't deleted when the
  // user types over the word.
  Position start = cursor.Get();
  if (cursor.IsAtMark()) start.offset = FindLinkRange(records.Text(start.record), start.offset).to;
  if (!Cursor(records, start).IsInWord()) {
    while (cursor.IsAtMark()) cursor.BackWhile(true);
    start = cursor.Get();
  }
  // If the line has no word before the character, as in an empty line of an address, don't select anything.
  const TextLocation place = records.Locate(character);
  Position lineStart{character.record, character.offset};
  while (lineStart.offset > place.paragraphStart &&
         place.paragraph->text[lineStart.offset - place.paragraphStart - 1] != kLineBreak)
    --lineStart.offset;
  if (start < lineStart || !Cursor(records, start).IsInWord()) return;
  Cursor end(records, start);
  end.ForwardWhile(true);
  const auto [from, to] = ExcludeBrackets(records, start, end.Get());
  view.Select(from, to);
  view.RememberCaretColumn();
}

bool SelectWordAtCaret(DocumentViewModel& view) {
  Cursor character(view.Records(), view.GetSelection().caret);
  if (!character.IsInWord() && !(character.Back() && character.IsInWord())) return false;
  SelectWord(view, character.Get());
  return !view.GetSelection().IsEmpty();
}

void SelectAndShow(DocumentViewModel& view, Position anchor, Position caret) {
  view.Select(anchor, caret);
  caret = view.GetSelection().caret;
  const Line& line = *view.Records().GetLayout(caret.record).FindLine(caret.offset).line;
  const std::optional<ZRECT> shown = view.CaretRect();
  if (!shown || shown->Height() < line.height - line.above - line.below)
    view.GetViewport().RevealPosition(
        caret, caret.offset == view.Records().Locate(caret).blockStart ? kAtTop : kUpperThird);
  view.RememberCaretColumn();
  view.RememberCaretLine();
}

}  // namespace document
