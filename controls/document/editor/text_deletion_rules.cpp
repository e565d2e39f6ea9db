#include "controls/document/editor/text_deletion_rules.h"

#include <ranges>
#include <string_view>

#include "controls/document/changes/text_attribute_changes.h"
#include "controls/document/layout/typesetter.h"
#include "platform/code_page.h"

namespace document {
namespace {

bool IsInField(const Run& run, const tagTAVID& field) {
  return std::ranges::count(run.attributes->fields, field) > 0;
}

// Removes the run from all fields for which `isLeft` returns false, and from its link if `isLeft` returns
// false for the link. `isLeft` gets a function that returns whether another run has the same field or link.
template <class IsLeft>
void KeepFieldsAndLink(Run& run, IsLeft isLeft) {
  CharAttributes attributes = *run.attributes;
  std::erase_if(attributes.fields, [&](const tagTAVID& field) {
    return !isLeft([&](const Run& other) { return IsInField(other, field); });
  });
  run.attributes = InternedValue(attributes);
  if (!isLeft([&](const Run& other) { return IsSameLink(other.link, run.link); })) RemoveLink(run);
}

void SetFields(Run& run, const std::vector<tagTAVID>& fields) {
  CharAttributes attributes = *run.attributes;
  attributes.fields = fields;
  run.attributes = InternedValue(attributes);
}

Run CopyAttributes(const Run& run) {
  return {.attributes = run.attributes, .link = run.link, .isHeading = run.isHeading};
}

// Returns a run with the fields and the link that new text at the caret gets in any case.
Run GetSurroundings(DocumentViewModel& view) {
  if (view.GetDeletedText().run) return *view.GetDeletedText().run;
  const Position caret = view.GetSelection().caret;
  const Record& record = view.Records().Text(caret.record);
  const TextLocation place = record.Locate(caret.offset);
  if (caret.offset == place.cellStart) return {};
  // If the user pressed Enter after a field value or a link, the paragraph end is also part of it. Look at
  // the next character instead, because the caret is still after the value or link.
  const uint32_t end = place.cell ? place.CellEnd() : record.Length();
  uint32_t next = caret.offset;
  while (record.Locate(next).Character() == kEndMark)
    if (++next == end) return {};
  Run run = CopyAttributes(*record.Locate(caret.offset - 1).run);
  const Run& after = *record.Locate(next).run;
  KeepFieldsAndLink(run, [&](auto hasSame) { return hasSame(after); });
  return run;
}

bool ContainsField(const Fragment& fragment, const tagTAVID& field) {
  const auto isOutside = [&](const TextLocation& place) { return !IsInField(*place.run, field); };
  return !std::ranges::all_of(
      fragment, [&](const Record& record) { return record.ForEachRun(0, record.Length(), isOutside); });
}

bool IsEmptyField(const Mark& mark) {
  return mark.kind == Mark::Kind::kEmptyField;
}

// Reports whether all of the text to insert is in this field.
bool IsWholeTextInField(const Fragment& text, const tagTAVID& field) {
  const auto isInside = [&](const TextLocation& place) { return IsInField(*place.run, field); };
  return text[0].Length() > 1 && std::ranges::all_of(text, [&](const Record& record) {
           return record.ForEachRun(0, record.Length() - (&record == &text.back()), isInside);
         });
}

// Reports whether text that begins with `next` and is inserted at this offset belongs to the word before it.
bool ContinuesWord(const Paragraph& paragraph, uint32_t offset, char next) {
  return offset > 0 && platform::IsAlphanumeric(paragraph.text[offset - 1]) && !IsControl(next) &&
         next != ' ' && next != kImportedHardSpace;
}

// Reports whether this is a blank, a punctuation mark or a paragraph end. When users select a word with the
// keyboard, they also select these characters after it.
bool IsSeparator(char character) {
  constexpr std::string_view kSeparators = " .,;:!?)]";
  return character == kEndMark || kSeparators.find(character) != kSeparators.npos;
}

// Returns the attributes of the first deleted character that isn't a separator, or nothing if there is none.
std::optional<Run> FindFirstWordRun(LoadedRecords& records, Position from, Position to) {
  for (Position at = from; at != to;) {
    const TextLocation place = records.Locate(at);
    if (!IsSeparator(place.Character())) return CopyAttributes(*place.run);
    if (++at.offset == records.Text(at.record).Length()) at = {at.record + 1};
  }
  return std::nullopt;
}

// Returns the attributes of the last deleted character that isn't a separator, or nothing if there is none.
std::optional<Run> FindLastWordRun(LoadedRecords& records, Position from, Position to) {
  for (Position at = to; at != from;) {
    at = at.offset > 0 ? Position{at.record, at.offset - 1}
                       : Position{at.record - 1, records.Text(at.record - 1).Length() - 1};
    const TextLocation place = records.Locate(at);
    if (!IsSeparator(place.Character())) return CopyAttributes(*place.run);
  }
  return std::nullopt;
}

}  // namespace

std::vector<Mark> GetRemainingMarks(LoadedRecords& records, Position from, Position to, DeletionKind kind) {
  const TextLocation first = records.Locate(from), next = records.Locate(to);
  const bool isInParagraph = from.record == to.record && first.paragraphStart == next.paragraphStart;
  const uint32_t start = first.offset - first.paragraphStart, end = next.offset - next.paragraphStart;
  const bool isFirstLeft = isInParagraph || kind == DeletionKind::kReplace || start > 0;
  const bool isLastLeft =
      isInParagraph || kind == DeletionKind::kReplace || end + 1 < next.paragraph->Length();
  std::vector<Mark> remaining;
  const auto addNamed = [&](const Paragraph& paragraph, uint32_t markFrom, uint32_t markTo) {
    for (const Mark& mark : paragraph.GetMarksBetween(markFrom, markTo))
      if (!IsNone(mark.id)) remaining.push_back(mark);
  };
  if (kind != DeletionKind::kCut) {
    if (isFirstLeft) addNamed(*first.paragraph, start, isInParagraph ? end : first.paragraph->Length());
    if (isLastLeft && !isInParagraph) addNamed(*next.paragraph, 0, end);
  }
  // If an empty line is joined with the next one, its empty fields also stay. Text never moves into a table.
  const bool isOneCharacter =
      to == Position{from.record, from.offset + 1} ||
      (to == Position{from.record + 1} && from.offset + 1 == records.Text(from.record).Length());
  if (isOneCharacter && !isFirstLeft && kind == DeletionKind::kDelete && first.table == next.table)
    std::ranges::copy_if(first.paragraph->marks, std::back_inserter(remaining), IsEmptyField);
  // If the text on both sides is in the same field, the field isn't empty.
  const Run before = start == 0 ? Run{} : first.paragraph->RunAt(start - 1);
  std::erase_if(remaining, [&](const Mark& mark) {
    return IsEmptyField(mark) && IsInField(before, mark.id) && IsInField(*next.run, mark.id);
  });
  // Other marks, such as comments, apply to the text up to the next mark or change of attributes. Only the
  // last marks before `to` can therefore apply to characters that aren't deleted.
  if (!next.paragraph->GetMarksBetween(end, end + 1).empty()) return remaining;
  const uint32_t runStart = next.runStart - next.paragraphStart;
  const std::span<const Mark> deleted =
      next.paragraph->GetMarksBetween(isInParagraph ? std::max(start, runStart) : runStart, end);
  for (const Mark& mark : deleted)
    if (mark.offset == deleted.back().offset && IsNone(mark.id)) remaining.push_back(mark);
  return remaining;
}

uint32_t MoveEmptyFieldsAfterWord(const TextLocation& first, const TextLocation& next, Paragraph& end) {
  const uint32_t from = next.offset - next.paragraphStart;
  // In "10cm", there may already be a field between the number and the unit. It stays there.
  if (from > 0 && platform::IsAlphanumeric(next.paragraph->text[from - 1])) return 0;
  uint32_t to = from;
  while (platform::IsAlphanumeric(next.paragraph->text[to])) ++to;
  if (to == from || !ContinuesWord(*first.paragraph, first.offset - first.paragraphStart, next.Character()))
    return 0;
  Paragraph word{.marks = end.marks};
  word.Append(*next.paragraph, from, to);
  const auto isMoved = [](const Mark& mark) { return mark.offset == 0 && IsEmptyField(mark); };
  if (std::ranges::none_of(word.marks, isMoved)) return 0;
  for (Mark& mark : std::ranges::stable_partition(word.marks, std::not_fn(isMoved))) mark.offset = to - from;
  word.Append({&kEndMark, 1}, end.runs.back());
  end = std::move(word);
  return to - from;
}

DeletedText DescribeDeletedText(DocumentViewModel& view, Position from, Position to, DeletionKind kind,
                                size_t markCount) {
  LoadedRecords& records = view.Records();
  const TextLocation start = records.Locate(from);
  DeletedText deleted{.last = FindLastWordRun(records, from, to), .markCount = markCount};
  const DeletedText& former = view.GetDeletedText();
  const Position caret = view.GetSelection().caret;
  deleted.beginsWithEnd = start.Character() == kEndMark || (from == caret && former.beginsWithEnd);
  if (!deleted.beginsWithEnd) deleted.first = CopyAttributes(*start.run);
  if (from == caret && former.first) deleted.first = former.first;
  if (from == caret && !deleted.last) deleted.last = former.last;
  if (to == caret && former.last) deleted.last = former.last;
  // If the user has also deleted the blank before a field value, the new value is still in the field.
  if (deleted.first && !(from == caret && former.last)) {
    std::optional<Run> word = FindFirstWordRun(records, from, to);
    if (!word && to == caret && former.last) word = former.first;
    if (word) SetFields(*deleted.first, word->attributes->fields);
  }
  if (to == caret) deleted.markCount += former.markCount;
  if (!deleted.first) return deleted;
  const bool isAtStart = from.offset == records.Locate(from).paragraphStart;
  const Run before = isAtStart ? Run{} : *records.Locate({from.record, from.offset - 1}).run;
  const Run after = *records.Locate(to).run;
  // If records are joined, the joined record isn't necessarily a heading, even if the deleted text was one.
  if (from.record != to.record) deleted.first->isHeading = isAtStart ? after.isHeading : before.isHeading;
  deleted.run = deleted.first;
  if (!deleted.last) return deleted;
  KeepFieldsAndLink(*deleted.run, [&](auto hasSame) { return hasSame(*deleted.last) || hasSame(before); });
  const bool isPartLeft =
      IsSameLink(deleted.run->link, before.link) || IsSameLink(deleted.run->link, after.link);
  if (kind == DeletionKind::kCut && !isPartLeft) RemoveLink(*deleted.run);
  return deleted;
}

void AddFieldsAndLink(Run& run, const Run& source) {
  CharAttributes attributes = *run.attributes;
  for (const tagTAVID& field : source.attributes->fields)
    if (!IsInField(run, field)) attributes.fields.push_back(field);
  if (!run.link && source.link) {
    run.link = source.link;
    attributes.linkStyle = source.attributes->linkStyle;
  }
  run.attributes = InternedValue(attributes);
}

void RemoveLink(Run& run) {
  if (!run.link) return;
  CharAttributes attributes = *run.attributes;
  attributes.linkStyle = {};
  run.attributes = InternedValue(attributes);
  run.link = nullptr;
}

void PutIntoEmptyField(Editor& editor, char first, char last, Run& run) {
  DocumentViewModel& view = editor.GetView();
  const Position caret = view.GetSelection().caret;
  const TextLocation place = view.Records().Locate(caret);
  const uint32_t at = place.offset - place.paragraphStart;
  if (first == kEndMark || (last == kEndMark && !place.cell) || view.GetDeletedText().last ||
      ContinuesWord(*place.paragraph, at, first))
    return;
  // Text that the user has typed before the field continues there.
  if (editor.GetUndoSteps().FindStartOfTypedText(caret) != caret) return;
  const bool isAtStart = place.offset == place.cellStart;
  const Run before = isAtStart ? Run{} : *view.Records().Locate({caret.record, caret.offset - 1}).run;
  CharAttributes value;
  for (const std::vector<tagTAVID>& fields : GetFieldsOfNewValues(
           place.paragraph->GetMarksBetween(at, at + 1), *before.attributes, *place.run->attributes)) {
    // If the first empty field begins with another one, the text belongs to both.
    const bool isInside = std::ranges::equal(value.fields, fields | std::views::take(value.fields.size()));
    if (isInside && !fields.empty()) value.fields = fields;
  }
  if (value.fields.empty()) return;
  if (!view.HasTypingRun()) SetFields(run, {});
  AddFieldsAndLink(run, {.attributes = InternedValue(value)});
}

void SetMarksAtNewText(Editor& editor, Replacement& insertion) {
  const Fragment& text = insertion.fragment;
  const bool isInParagraph = text.size() == 1 && text[0].blocks.size() == 1;
  DocumentViewModel& view = editor.GetView();
  const Position caret = view.GetSelection().caret;
  // Marks after typed text stay there while the user continues to type.
  if (isInParagraph && editor.GetUndoSteps().FindStartOfTypedText(caret) != caret) return;
  const TextLocation place = view.Records().Locate(caret);
  const uint32_t at = place.offset - place.paragraphStart;
  const std::span<const Mark> marks = place.paragraph->GetMarksBetween(at, at + 1);
  const auto isReplaced = [&](const Mark& mark) {
    return IsEmptyField(mark) && IsWholeTextInField(text, mark.id);
  };
  const auto field = std::ranges::find_if(marks, IsEmptyField);
  const auto fieldIndex = static_cast<size_t>(field - marks.begin());
  size_t& count = insertion.movedMarkCount;
  if (field != marks.end() && isReplaced(*field)) {
    count = fieldIndex;
    insertion.removedMarkCount =
        static_cast<size_t>(std::find_if_not(field, marks.end(), isReplaced) - field);
    return;
  }
  count = view.GetDeletedText().markCount;
  for (size_t index = count; index < marks.size() && place.Character() == kEndMark; ++index)
    if (!IsNone(marks[index].id)) count = index + 1;
  // Text that doesn't belong to the empty field comes before it. New paragraphs come after it, because the
  // field belongs to the old paragraph.
  if (isInParagraph || ContinuesWord(*place.paragraph, at, text[0].Locate(0).Character()))
    count = std::min(count, fieldIndex);
}

void AddToSurroundings(Editor& editor, Fragment& pasted, bool isMoved) {
  DocumentViewModel& view = editor.GetView();
  Run around = GetSurroundings(view);
  const Record& end = pasted.back();
  const bool endsInParagraph = pasted.size() == 1 && end.Length() > 1;
  PutIntoEmptyField(editor, pasted[0].Locate(0).Character(),
                    endsInParagraph ? end.Locate(end.Length() - 2).Character() : kEndMark, around);
  if (isMoved) {
    std::vector<tagTAVID> fields = around.attributes->fields;
    std::erase_if(fields, [&](const tagTAVID& field) { return ContainsField(pasted, field); });
    SetFields(around, fields);
  }
  // A link is part of a line. If whole paragraphs are pasted, they don't become links.
  if (pasted.size() > 1 || pasted[0].blocks.size() > 1) around.link = nullptr;
  if (!around.link && around.attributes->fields.empty()) return;
  for (Record& record : pasted) {
    record = TransformRuns(record, {}, [&](const Paragraph&, Run& run) { AddFieldsAndLink(run, around); });
  }
}

}  // namespace document
