#include "controls/document/editor/text_insertion_and_deletion.h"

#include "controls/document/changes/table_editing.h"
#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/editor/duplicate_bookmark_removal.h"
#include "controls/document/editor/formatting_and_link_commands.h"
#include "controls/document/editor/notes_of_joined_paragraphs.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/plain_record_text.h"
#include "controls/document/view/caret_movement.h"
#include "controls/document/view/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {

using controls::Fail;

namespace {

// Removes the highlighting from a search hit when the user types in it, because it is then no longer the word
// that was found.
void RemoveHitHighlighting(Editor& editor, uint32_t index, const TextLocation& place) {
  if (!place.run->isHit) return;
  const Extent run{place.runStart, place.RunEnd()};
  LoadedRecord& record = editor.Records().Get(index);
  RecordLayout& layout = record.layout;
  if (!record.isModified) record.stored = layout.Text();
  layout.SetText(TransformRuns(layout.Text(), run, [](const Paragraph&, Run& hit) { hit.isHit = false; }));
}

bool HasMark(const Fragment& fragment, const Mark& mark) {
  return std::ranges::any_of(fragment, [&](const Record& record) {
    return !record.ForEachParagraph(0, record.Length(), [&](const TextLocation& place) {
      return std::ranges::none_of(place.paragraph->marks, [&](const Mark& other) {
        return other.kind == mark.kind && other.id == mark.id;
      });
    });
  });
}

// If the user typed a word directly before the text that is about to be deleted, adds it to the fields and
// the link of this text.
void AddTypedWordToFields(Editor& editor, Position from, Position to) {
  const Position start = editor.GetUndoSteps().FindStartOfTypedText(from);
  if (start == from || start.record != from.record) return;
  DocumentViewModel& view = editor.GetView();
  const DeletedText deleted = DescribeDeletedText(view, from, to, DeletionKind::kDelete, 0);
  if (!deleted.run || (!deleted.run->link && deleted.run->attributes->fields.empty())) return;
  const std::string text = GetCharacters(editor.Records().Text(from.record));
  const auto isBetweenWords = [](char c) { return c == ' ' || IsControl(c); };
  if (std::any_of(text.begin() + start.offset, text.begin() + from.offset, isBetweenWords)) return;
  const Selection selection = view.GetSelection();
  view.Select(start, from);
  editor.RestyleSelection(
      UndoKind::kNone, ChangeScope::kRuns, [&](const Record& record, const Extent& extent) {
        return TransformRuns(record, extent,
                             [&](const Paragraph&, Run& run) { AddFieldsAndLink(run, *deleted.run); });
      });
  view.Select(selection.anchor, selection.caret);
}

// Returns whether the text that is left of `tail` becomes part of the heading above it. This applies to
// ordinary paragraphs and to subheadings. Otherwise, the chapter would disappear from the table of contents.
bool ExtendsHeading(Editor& editor, const Record& heading, Position from, const Record& tail) {
  if (IsNone(heading.level) || from.offset == 0 || tail.blocks.size() != 1 || !tail.blocks.back().paragraph)
    return false;
  if (IsNone(tail.level)) return true;
  uint32_t depth = 0, tailDepth = 0;
  return Tav_GetLevelDepth(editor.Infobase(), &heading.level, &depth) == TAV_OK &&
         Tav_GetLevelDepth(editor.Infobase(), &tail.level, &tailDepth) == TAV_OK && depth < tailDepth;
}

void DeleteRange(Editor& editor, Position from, Position to, bool isInCell, DeletionKind kind,
                 const Fragment& newText = {}) {
  if (from.record != to.record && !editor.GetHost().MayJoinRecords())
    Fail(ZRCTRL_FAILED, msg::kHiddenRecordsBetween);
  if (kind == DeletionKind::kDelete) AddTypedWordToFields(editor, from, to);
  const Record& tail = editor.Records().Text(to.record);
  auto end = std::make_shared<Paragraph>(*EmptyParagraph());
  end->marks = GetRemainingMarks(editor.Records(), from, to, kind);
  std::erase_if(end->marks, [&](const Mark& mark) { return !IsNone(mark.id) && HasMark(newText, mark); });
  for (Mark& mark : end->marks) mark.offset = 0;
  const DeletedText deleted = DescribeDeletedText(editor.GetView(), from, to, kind, end->marks.size());
  // If the deleted text extends across several records, these are joined into one. The joined record keeps
  // the ID, the position and the attributes of the last record. If nothing is left of the last record, the
  // joined record keeps those of the first one instead. Only its position is always that of the last record
  // if the page may hide records between the two. A heading keeps its level if text or a subheading below it
  // is added to it.
  const bool isFirstLeft = from.record != to.record && from.offset > 0 && to.offset + 1 == tail.Length();
  const bool keepsFirstId =
      isFirstLeft && editor.Records().Page() && editor.GetRecordWriter().ShowsAllRecords();
  Record rest{.id = keepsFirstId ? editor.Records().Text(from.record).id : tail.id};
  rest.blocks.Append({std::move(end)});
  Replacement replacement{from, to, isInCell, {std::move(rest)}};
  const Record& head = editor.Records().Text(from.record);
  const bool joinsHeading = from.record != to.record && ExtendsHeading(editor, head, from, tail);
  if (isFirstLeft || joinsHeading) {
    const TextLocation place = head.Locate(from.offset);
    replacement.recordEnd =
        GetRecordEnd(head, place.table ? *head.blocks.back().paragraph : *place.paragraph);
    if (!isFirstLeft) {
      replacement.recordEnd->groups = tail.groups;
      replacement.recordEnd->run.isHeading = head.Locate(from.offset - 1).run->isHeading;
    }
  }
  // If whole records are deleted in a page that hides others, an empty record remains between hidden ones,
  // where the user doesn't see it. So it must not be a heading.
  const bool isEmptied = from.record != to.record && from.offset == 0 && to.offset + 1 == tail.Length();
  if (isEmptied && kind != DeletionKind::kReplace && !editor.GetRecordWriter().ShowsAllRecords())
    replacement.recordEnd = RecordEnd();
  // If two paragraphs are joined, keep the notes of both. A paragraph that was selected as a whole is deleted
  // together with its note.
  const TextLocation first = editor.Records().Locate(from), last = tail.Locate(to.offset);
  const bool keepsFirst = first.offset > first.paragraphStart || editor.GetView().GetSelection().IsEmpty();
  if (keepsFirst && first.paragraph != last.paragraph && first.paragraph->note)
    replacement.note =
        last.paragraph->note ? JoinNotes(first.paragraph->note, last.paragraph->note) : first.paragraph->note;
  editor.Replace(UndoKind::kDelete, replacement);
  editor.GetView().SetDeletedText(deleted);
}

bool IsWholeTable(DocumentViewModel& view) {
  const Selection& selection = view.GetSelection();
  const TextLocation first = view.Records().Locate(selection.start);
  return selection.cells == CellRange{0, 0, first.table->Rows(), first.table->Columns()};
}

void EmptyCells(Editor& editor, DeletionKind kind) {
  const Selection selection = editor.GetView().GetSelection();
  const TextLocation first = editor.Records().Locate(selection.start);
  const uint32_t index = selection.start.record;
  // New text goes into the first cell.
  const bool isEmpty = first.cellStart + 1 == first.CellEnd();
  const DeletedText deleted =
      isEmpty ? DeletedText{}
              : DescribeDeletedText(editor.GetView(), selection.start, {index, first.CellEnd() - 1}, kind, 0);
  const TablePtr cleared = ClearTableCells(*first.table, selection.cells, kind != DeletionKind::kCut);
  editor.Replace(UndoKind::kDelete,
                 {.from = {index, first.blockStart},
                  .to = {index, first.TableEnd()},
                  .fragment = {MakeFragment({{.table = cleared}})}},
                 selection.start);
  editor.GetView().Select(selection.start, selection.start);
  editor.GetView().SetDeletedText(deleted);
}

void DeleteCharacter(Editor& editor, Position at) {
  LoadedRecords& records = editor.Records();
  Position next{at.record, at.offset + 1};
  if (next.offset == records.Text(at.record).Length()) {
    if (at.record + 1 >= records.Count()) Fail(ZRCTRL_NO_DATA, msg::kCannotJoinRecords);
    next = {at.record + 1};
  }
  const TextLocation place = records.Locate(at);
  const bool isInCell = place.cell;
  if (isInCell && next.offset == place.CellEnd()) Fail(ZRCTRL_FAILED, msg::kCannotDeleteCellEnd);
  // Don't move text into the table below it. Users who empty the first cell with Backspace would otherwise go
  // on to delete the text above the table. An empty line above the table can be deleted.
  if (!isInCell && records.Locate(next).table && at.offset > place.paragraphStart)
    Fail(ZRCTRL_NO_DATA, msg::kCannotJoinRecords);
  if (place.run->isHit) {
    editor.GetRecordWriter().Lock(at.record, next.record);
    RemoveHitHighlighting(editor, at.record, place);
  }
  DeleteRange(editor, at, next, isInCell, DeletionKind::kDelete);
}

// Returns a replacement that inserts the fragment at the caret. Usually, the first record of the fragment
// gets the ID of the current record. If all text of the current record ends up in the last record of the
// fragment, that record gets the ID instead. All other records keep the IDs that they already have.
Replacement MakeReplacementAtCaret(Editor& editor, Fragment fragment) {
  const Position caret = editor.GetView().GetSelection().caret;
  const Record& record = editor.Records().Text(caret.record);
  const bool isAtStart = caret.offset == 0, isAtEnd = caret.offset + 1 == record.Length();
  for (Record& piece : fragment) piece.isTagged = false;
  const bool isEmptyBelow = isAtStart && isAtEnd && fragment.back().Length() == 1;
  const bool isBelow = isAtEnd ? isEmptyBelow && !IsNone(fragment.front().id)
                               : fragment.size() > 1 && editor.GetNewlyTypedTextDetector().IsNewTextAbove(
                                                            record, 0, caret.offset);
  // If a record of the fragment is joined with text before or after the caret, it becomes a different record,
  // so it can't keep its own ID.
  if (!isAtStart) fragment.front().id = {};
  if (!isAtEnd) fragment.back().id = {};
  (isBelow ? fragment.back() : fragment.front()).id = record.id;
  const TextLocation place = record.Locate(caret.offset);
  Replacement replacement{caret, caret, place.cell != nullptr};
  if (fragment.size() > 1 && !record.groups.empty()) {
    // Records that contain old text stay in the groups of the divided record. Records that are only added
    // don't join them.
    std::vector<tagTAVID>& groups = fragment.front().groups;
    const auto isNew = [&](const tagTAVID& group) { return std::ranges::count(groups, group) == 0; };
    if (!isAtStart || (isAtEnd && !isBelow))
      std::ranges::copy_if(record.groups, std::back_inserter(groups), isNew);
    if (isAtEnd && !isBelow) {
      replacement.recordEnd = GetRecordEnd(record, *record.blocks.back().paragraph);
      replacement.recordEnd->groups.clear();
    }
  }
  replacement.fragment = std::move(fragment);
  replacement.movedMarkCount = CountMarksBeforeNewText(editor.GetView());
  return replacement;
}

// If several paragraphs are inserted into a paragraph with a note, the note stays with the text before the
// caret. In this case, adds the note to the first paragraph of the fragment and returns true.
bool KeepNoteBefore(Editor& editor, const Record& record, const TextLocation& place, Fragment& fragment) {
  const TextPieceList<Block>& blocks = fragment.front().blocks;
  const bool endsParagraph = fragment.size() > 1 || blocks.size() > 1;
  if (!endsParagraph || !place.paragraph->note || place.offset == place.paragraphStart || blocks[0].table ||
      blocks[0].paragraph->note || editor.GetNewlyTypedTextDetector().IsNewTextAboveNote(record, place))
    return false;
  const auto addNote = [&](const ParagraphPtr& paragraph, uint32_t) {
    auto changed = std::make_shared<Paragraph>(*paragraph);
    changed->note = place.paragraph->note;
    return changed;
  };
  fragment.front() = TransformParagraphs(fragment.front(), {0, 1}, addNote);
  return true;
}

// When several records are inserted, the first and the last one are joined with the text before and after the
// caret. This class prevents that if their levels differ. Otherwise, a heading would become normal text, or
// normal text a heading.
class LevelKeeper {
 public:
  // Adds records to the fragment that end the text before the caret or begin the text after it.
  LevelKeeper(const Record& record, const TextLocation& place, Fragment& fragment) {
    if (fragment.size() == 1 || place.table) return;
    const bool isAtEnd = place.offset + 1 == record.Length();
    const tagTAVID lastLevel = fragment.back().level;
    // If only the text before the caret is marked as the heading of the record, the text after it isn't one.
    const auto isNoHeading = [](const TextLocation& run) { return !run.run->isHeading; };
    const bool isBelowHeading = !record.ForEachRun(0, place.offset, isNoHeading) &&
                                record.ForEachRun(place.offset, record.Length(), isNoHeading);
    const tagTAVID levelAfter = isAtEnd ? lastLevel : isBelowHeading ? tagTAVID{} : record.level;
    addsEnd_ = !isAtEnd && fragment.back().Length() > 1 && lastLevel != levelAfter;
    if (addsEnd_) fragment.push_back(Record::MakeEmpty());
    if (levelAfter != record.level) {
      end_ = GetRecordEnd(record, isAtEnd ? *EmptyParagraph() : *record.blocks.back().paragraph);
      end_->level = levelAfter;
      if (isAtEnd) end_->groups.clear();
    }
    // If the user started the selection at the end of a heading, the first record is empty.
    const bool isFirstEmpty = fragment.front().Length() == 1;
    if (place.offset == 0) {
      if (isFirstEmpty) fragment.front().level = {};
    } else if (fragment.front().level != record.level) {
      if (isFirstEmpty) fragment.erase(fragment.begin());
      EndTextBefore(record, place, fragment);
    }
  }

  void Finish(Replacement& replacement) const {
    if (end_) replacement.recordEnd = end_;
    if (replacesParagraphEnd_) --replacement.from.offset;
  }

  // Call this after the replacement. Makes sure that the user continues to write in the inserted text, and
  // not in the record after it. If the page is sorted or shows only some records, the previous record may be
  // a different one, so the caret stays.
  void PlaceCaret(Editor& editor) const {
    const uint32_t next = editor.GetView().GetSelection().caret.record;
    if (!addsEnd_ || next == 0 || !editor.GetRecordWriter().ShowsAllRecords()) return;
    editor.GetView().MoveCaret({next - 1, editor.Records().Text(next - 1).Length() - 1}, false);
  }

 private:
  void EndTextBefore(const Record& record, const TextLocation& place, Fragment& fragment) {
    auto end = std::make_shared<Paragraph>();
    const auto copyEnd = [&](const Paragraph& paragraph) {
      end->attributes = paragraph.attributes;
      end->Append(paragraph, paragraph.Length() - 1, paragraph.Length());
    };
    // If the user has pressed Enter before pasting, the new records replace the empty paragraph.
    const bool isInEmptyParagraph =
        place.offset == place.paragraphStart && place.offset + 1 == place.ParagraphEnd();
    const TextLocation above = record.Locate(place.offset - 1);
    replacesParagraphEnd_ = isInEmptyParagraph && !above.table && !place.paragraph->note;
    if (replacesParagraphEnd_) {
      copyEnd(*above.paragraph);
      end->note = above.paragraph->note;
    } else {
      copyEnd(*place.paragraph);
      end->marks.clear();
    }
    Record before{.level = record.level};
    before.blocks.Append({std::move(end)});
    fragment.insert(fragment.begin(), std::move(before));
  }

  std::optional<RecordEnd> end_;  // the new attributes for the end of the record with the caret
  bool replacesParagraphEnd_ = false;
  bool addsEnd_ = false;  // the inserted text ends with a record of its own
};

// Returns the undo step of the last edit if this edit has deleted text at the caret. Returns nothing if the
// positions may be outdated, because other users or windows have changed the infobase since.
std::optional<UndoSteps::Step> FindCutAtCaret(Editor& editor) {
  const Selection& selection = editor.GetView().GetSelection();
  const UndoSteps& steps = editor.GetUndoSteps();
  if (!selection.IsEmpty() || steps.IsEmpty() || !steps.IsPageUnchanged() || steps.MayNewestStepHaveMoved())
    return {};
  const UndoSteps::Step& step = steps.GetNewestStep();
  const std::optional<Replacement>& undone = step.replacement;
  const bool isHere = undone && undone->from == selection.caret && undone->to == selection.caret;
  return isHere ? std::optional(step) : std::nullopt;
}

// Builds a fragment from typed text. The new paragraphs and records get the same attributes as the paragraph
// and record in which the text is inserted.
class TypedText {
 public:
  TypedText(const Record& record, const TextLocation& place, const Run& run, bool takesNote)
      : run_(run), open_{.attributes = place.paragraph->attributes}, isAtStart_(place.offset == 0) {
    fragment_.push_back({.level = record.level});
    if (takesNote) open_.note = place.paragraph->note;
  }

  void Add(std::string_view characters) { open_.Append(characters, run_); }

  void EndParagraph() {
    Add({&kEndMark, 1});
    hasTakenNote_ |= open_.note != nullptr;
    fragment_.back().blocks.Append(
        {std::make_shared<const Paragraph>(std::exchange(open_, {.attributes = open_.attributes}))});
  }

  void EndRecord(bool hasPageBreak) {
    EndParagraph();
    Record next{.level = fragment_.back().level};
    Record& ended = fragment_.back();
    ended.hasPageBreak = hasPageBreak;
    // A page break before a heading leaves an empty record above the heading. Make sure that this record
    // isn't a heading itself, because it would otherwise appear in the table of contents.
    if (hasPageBreak && ended.Length() == 1 && (isAtStart_ || fragment_.size() > 1)) {
      ended = WithHeading(std::move(ended), {});
      ended.level = {};
    }
    fragment_.push_back(std::move(next));
  }

  Replacement Finish(Editor& editor) {
    open_.note = nullptr;
    EndParagraph();
    Replacement replacement = MakeReplacementAtCaret(editor, std::move(fragment_));
    if (hasTakenNote_) replacement.note = LinkPtr();
    return replacement;
  }

 private:
  Run run_;
  Paragraph open_;
  Fragment fragment_;
  bool isAtStart_;  // the text is inserted at the start of a record
  bool hasTakenNote_ = false;
};

bool IsInLine(char c) {
  return !IsControl(c) || c == kTab || c == kLineBreak || c == kHardSpace;
}

bool IsBreak(char c) {
  return c == kEndMark || c == kRecordBreak || c == kPageBreak;
}

void CheckRecordBreaksAllowed(Editor& editor, std::string_view text) {
  constexpr char kBreaks[] = {kRecordBreak, kPageBreak, 0};
  if (!editor.Records().Page() || !IsInsertingInCell(editor.GetView())) return;
  if (const size_t at = text.find_first_of(kBreaks); at != text.npos)
    Fail(ZRCTRL_FAILED, text[at] == kPageBreak ? msg::kNoPageBreakInTable : msg::kNoNewRecordInTable);
}

// Returns whether the user has started a new line or record at the start of a text that begins with a table.
// This is the only way to write something above such a table.
bool IsAddingLineAboveTable(Editor& editor, std::string_view text) {
  const Selection& selection = editor.GetView().GetSelection();
  return (text == std::string_view(&kEndMark, 1) || text == std::string_view(&kRecordBreak, 1)) &&
         selection.IsEmpty() && selection.caret == Position{} && selection.isInTable &&
         (!editor.Records().Page() || editor.GetRecordWriter().ShowsAllRecords());
}

// Adds an empty record, or an empty paragraph if the window doesn't show a page, and moves the caret there.
void InsertLineAboveFirstTable(Editor& editor, UndoKind undoKind) {
  const Record& record = editor.Records().Text(0);
  Replacement replacement;
  if (editor.Records().Page())
    replacement.fragment.push_back(Record::MakeEmpty());
  else
    replacement.fragment = {MakeFragment({{EmptyParagraph()}})};
  replacement.fragment.back().id = record.id;
  replacement.fragment.back().isTagged = record.isTagged;
  editor.Replace(undoKind, replacement);
  editor.GetView().MoveCaret({}, false);
}

// Deletes the selection, and returns the attributes for the text that replaces it.
Run PrepareTyping(Editor& editor) {
  DocumentViewModel& view = editor.GetView();
  DeleteSelection(editor, DeletionKind::kReplace);
  const uint32_t record = view.GetSelection().caret.record;
  editor.GetRecordWriter().Lock(record, record, view.HasTypingRun());
  CheckTypingItemsExist(editor);
  RemoveHitHighlighting(editor, record, GetReportedLocation(view.Records(), view.GetSelection()));
  return GetTypingRun(view);
}

}  // namespace

Run GetTypingRun(DocumentViewModel& view) {
  const Run& run = *view.GetReportedLocation().run;
  return {.attributes = run.attributes, .link = run.link, .isHeading = run.isHeading};
}

bool IsInsertingInCell(DocumentViewModel& view) {
  const Selection& selection = view.GetSelection();
  return selection.isInTable && !(selection.kind == Selection::Kind::kCells && IsWholeTable(view));
}

void DeleteSelection(Editor& editor, DeletionKind kind, const Fragment& newText) {
  DocumentViewModel& view = editor.GetView();
  const Selection selection = view.GetSelection();
  if (selection.IsEmpty()) return;
  if (selection.kind == Selection::Kind::kCells && !IsWholeTable(view)) return EmptyCells(editor, kind);
  DeleteRange(editor, selection.start, selection.end, selection.isInCell, kind, newText);
}

void DeleteCharacters(Editor& editor, uint32_t count, bool forward) {
  DocumentViewModel& view = editor.GetView();
  editor.GetUndoSteps().JoinWithPreviousDeletion(view.GetSelection());
  if (!view.GetSelection().IsEmpty() && count > 0) --count;
  DeleteSelection(editor, DeletionKind::kDelete);
  for (; count > 0; --count) {
    const Position caret = view.GetSelection().caret;
    const std::optional<Position> at = forward ? FindVisiblePositionFrom(view.Records(), caret)
                                               : FindVisiblePositionBefore(view.Records(), caret);
    if (!at) Fail(ZRCTRL_NO_DATA, msg::kTextEndsHere);
    DeleteCharacter(editor, *at);
    const Position visible = FindVisiblePositionFrom(view.Records(), view.GetSelection().caret);
    if (visible != view.GetSelection().caret) view.MoveCaret(visible, false);
  }
}

void InsertText(Editor& editor, std::string_view text, UndoKind undoKind) {
  if (IsAddingLineAboveTable(editor, text)) return InsertLineAboveFirstTable(editor, undoKind);
  CheckRecordBreaksAllowed(editor, text);
  if (std::ranges::none_of(text, [](char c) { return IsInLine(c) || IsBreak(c); }))
    return DeleteSelection(editor, DeletionKind::kDelete);
  Run run = PrepareTyping(editor);
  // A link is part of a line. If several lines are pasted, they don't become links.
  const auto endsLine = [](char c) { return c == kLineBreak || IsBreak(c); };
  if (undoKind == UndoKind::kPaste && std::ranges::any_of(text, endsLine)) RemoveLink(run);
  CheckRecordBreaksAllowed(editor, text);  // deleting the selection may have moved the caret into a table
  const Position caret = editor.GetView().GetSelection().caret;
  const Record& record = editor.Records().Text(caret.record);
  const TextLocation place = record.Locate(caret.offset);
  // If a break splits the paragraph, the note stays with the first part. But if the first part was just typed
  // above the text to which the note belongs, the note stays with that text.
  const bool takesNote = place.offset > place.paragraphStart && std::ranges::any_of(text, IsBreak) &&
                         !editor.GetNewlyTypedTextDetector().IsNewTextAboveNote(record, place);
  TypedText typed(record, place, run, takesNote);
  while (!text.empty()) {
    const auto count = static_cast<size_t>(std::ranges::find_if_not(text, IsInLine) - text.begin());
    typed.Add(text.substr(0, count));
    if (const char c = text[0]; IsBreak(c)) {
      if (c != kEndMark && editor.Records().Page())
        typed.EndRecord(c == kPageBreak);
      else
        typed.EndParagraph();
    }
    text.remove_prefix(std::max<size_t>(count, 1));
  }
  editor.Replace(undoKind, typed.Finish(editor));
}

void InsertObject(Editor& editor, const tagTAVID& id, const tagTAVXPICTURE* picture, UndoKind undoKind) {
  Object object{id, picture ? *picture : tagTAVXPICTURE{}};
  object.picture.size = sizeof object.picture;
  Run run = PrepareTyping(editor);
  run.object = std::make_shared<const Object>(object);
  editor.Replace(undoKind, MakeReplacementAtCaret(editor, {MakeFragment({&kObject, 1}, run)}));
}

void InsertGeneratedField(Editor& editor, uint8_t fieldKind) {
  Run run = PrepareTyping(editor);
  run.generated = fieldKind;
  editor.Replace(UndoKind::kInsertGenerated,
                 MakeReplacementAtCaret(editor, {MakeFragment({&kGenerated, 1}, run)}));
}

void InsertFragment(Editor& editor, Fragment fragment, UndoKind undoKind, bool isLastCut) {
  const bool isForCell = IsInsertingInCell(editor.GetView());
  const std::optional<UndoSteps::Step> cut = isLastCut ? FindCutAtCaret(editor) : std::nullopt;
  DeleteSelection(editor, DeletionKind::kReplace, fragment);
  editor.LockSelectedRecords();
  const uint64_t externalChanges = editor.Records().ExternalChangeCount();
  RemoveDuplicateMarks(editor, fragment);
  AddToSurroundings(editor.GetView(), fragment);
  if (editor.Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  const Position caret = editor.GetView().GetSelection().caret;
  const Record& record = editor.Records().Text(caret.record);
  const TextLocation place = record.Locate(caret.offset);
  std::optional<LevelKeeper> levels;
  if (!cut) levels.emplace(record, place, fragment);
  const bool keepsNote = !cut && KeepNoteBefore(editor, record, place, fragment);
  std::vector<tagTAVID> firstGroups = fragment.front().groups;
  Replacement replacement = MakeReplacementAtCaret(editor, std::move(fragment));
  if (levels) levels->Finish(replacement);
  if (keepsNote) replacement.note = LinkPtr();
  if (cut) {
    replacement.note = cut->replacement->note;
    replacement.recordEnd = cut->replacement->recordEnd;
    replacement.fragment.front().groups = std::move(firstGroups);
    if (replacement.fragment.size() > 1) {
      replacement.fragment.front().id = cut->replacement->fragment.front().id;
      replacement.fragment.back().id = cut->replacement->fragment.back().id;
    }
  }
  // If the deletion has left the caret at the start of a table, a fragment that isn't meant for a cell is
  // inserted before the table.
  replacement.isInCell &= isForCell;
  if (!isForCell) {
    if (const TextLocation place = editor.Records().Locate(replacement.from); place.table)
      replacement.from.offset = replacement.to.offset = place.blockStart;
  }
  editor.Replace(undoKind, replacement, caret, cut ? cut->headingsBefore : std::nullopt);
  if (levels) levels->PlaceCaret(editor);
}

}  // namespace document
