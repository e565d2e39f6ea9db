#include "controls/document/editor/text_insertion_and_deletion.h"

#include "controls/document/changes/table_editing.h"
#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/editor/duplicate_bookmark_removal.h"
#include "controls/document/editor/formatting_and_link_commands.h"
#include "controls/document/editor/insertion_point.h"
#include "controls/document/editor/notes_of_joined_paragraphs.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/plain_record_text.h"
#include "controls/document/view/caret_movement.h"
#include "controls/document/view/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/desk/font_character_set.h"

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
      UndoKind::kFields, ChangeScope::kRuns, [&](const Record& record, const Extent& extent) {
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
  const TextLocation first = editor.Records().Locate(from), last = tail.Locate(to.offset);
  // Text never moves into a table below it. If a part of the line above the table is left, or if new text
  // replaces the line, it keeps its end.
  const bool keepsLine =
      !isInCell && last.table && (kind == DeletionKind::kReplace || first.offset > first.paragraphStart);
  auto end = std::make_shared<Paragraph>(
      keepsLine ? *MakeEmptyParagraphLike(*first.paragraph, first.paragraph->runs.back())
                : *EmptyParagraph());
  end->marks = GetRemainingMarks(editor.Records(), from, to, kind);
  std::erase_if(end->marks, [&](const Mark& mark) { return !IsNone(mark.id) && HasMark(newText, mark); });
  for (Mark& mark : end->marks) mark.offset = 0;
  // If two paragraphs are joined, keep the notes of both. A paragraph that was selected as a whole is deleted
  // together with its note.
  const bool keepsNote = first.paragraph != last.paragraph && first.paragraph->note &&
                         (first.offset > first.paragraphStart || editor.GetView().GetSelection().IsEmpty());
  if (keepsLine && keepsNote) end->note = first.paragraph->note;
  const DeletedText deleted = DescribeDeletedText(editor.GetView(), from, to, kind, end->marks.size());
  const uint32_t restOfWord =
      kind == DeletionKind::kReplace || keepsLine ? 0 : MoveEmptyFieldsAfterWord(first, last, *end);
  // If the deleted text extends across several records, these are joined into one. The joined record keeps
  // the ID, the position and the attributes of the last record. If nothing is left of the last record, the
  // joined record keeps those of the first one instead. If the page hides records, the first one could
  // otherwise end up in another chapter. A heading keeps its level if text or a subheading below it is added
  // to it.
  const bool isFirstLeft = from.record != to.record && from.offset > 0 && to.offset + 1 == tail.Length();
  const bool keepsFirstId = isFirstLeft && editor.Records().Page();
  Record rest{.id = keepsFirstId ? editor.Records().Text(from.record).id : tail.id};
  rest.blocks.Append({std::move(end)});
  if (keepsLine) rest.blocks.Append({EmptyParagraph()});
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
  if (keepsNote && !keepsLine)
    replacement.note =
        last.paragraph->note ? JoinNotes(first.paragraph->note, last.paragraph->note) : first.paragraph->note;
  replacement.to.offset += restOfWord;
  editor.Replace(UndoKind::kDelete, replacement);
  if (keepsLine || restOfWord > 0) editor.GetView().MoveCaret(from, false);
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
    editor.CheckRecordsToJoin(records.Text(at.record).id, records.Text(next.record).id);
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

// Returns a replacement that inserts the fragment, which must be a piece of one paragraph, at the caret.
Replacement MakeReplacementAtCaret(Editor& editor, Fragment fragment) {
  const Position caret = editor.GetView().GetSelection().caret;
  const Record& record = editor.Records().Text(caret.record);
  fragment[0].id = record.id;
  Replacement insertion{.from = caret,
                        .to = caret,
                        .isInCell = record.Locate(caret.offset).cell != nullptr,
                        .fragment = std::move(fragment)};
  SetMarksAtNewText(editor, insertion);
  return insertion;
}

bool HasParagraphEnd(const Fragment& fragment) {
  return fragment.size() > 1 || fragment[0].blocks.size() > 1;
}

// Builds a fragment from typed text. The new paragraphs and records get the same attributes as the paragraph
// and record in which the text is inserted.
class TypedText {
 public:
  TypedText(const Record& record, const TextLocation& place, const Run& run)
      : run_(run), open_{.attributes = place.paragraph->attributes}, isAtStart_(place.offset == 0) {
    fragment_.push_back({.level = record.level});
  }

  void Add(std::string_view characters) { open_.Append(characters, run_); }

  void EndParagraph() {
    Add({&kEndMark, 1});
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

  Fragment Finish() && {
    EndParagraph();
    return std::move(fragment_);
  }

 private:
  Run run_;
  Paragraph open_;
  Fragment fragment_;
  bool isAtStart_;  // the text is inserted at the start of a record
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

// If the user has chosen a symbol font for typed text, returns the attributes for this text. They must be set
// again after each edit, because letters are typed next to other symbols (see `ReplaceSymbolFont`).
std::optional<Run> GetChosenSymbolRun(DocumentViewModel& view) {
  if (!view.HasTypingRun()) return std::nullopt;
  const RecordLayout& layout = view.Records().GetLayout(view.GetSelection().caret.record);
  const desk::Font& font = layout.GetCharLook(view.GetReportedLocation()).font;
  return desk::Font_CharacterSet(font.GetSpec()).isSymbol ? std::optional(GetTypingRun(view)) : std::nullopt;
}

// Deletes the selection, and returns the attributes for the text that replaces it. `first` and `last` are the
// first and the last character of this text.
Run PrepareTyping(Editor& editor, char first, char last) {
  DocumentViewModel& view = editor.GetView();
  DeleteSelection(editor, DeletionKind::kReplace);
  const uint32_t record = view.GetSelection().caret.record;
  editor.GetRecordWriter().Lock(record, record, view.HasTypingRun());
  CheckTypingItemsExist(editor);
  RemoveHitHighlighting(editor, record, GetReportedLocation(view.Records(), view.GetSelection()));
  Run run = GetTypingRun(view);
  PutIntoEmptyField(editor, first, last, run);
  return run;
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
  const std::optional<Run> symbols = GetChosenSymbolRun(view);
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
  if (symbols) view.SetTypingRun(*symbols);
}

std::optional<tagTAVID> FindLevelOfDeletedRecords(Editor& editor) {
  editor.GetUndoSteps().RemoveOutdatedSteps();
  const std::optional<UndoSteps::Step> step = FindDeletionAtCaret(editor);
  if (!step || step->kind != UndoKind::kDelete || step->replacement->from.offset > 0) return {};
  const Fragment& deleted = step->replacement->fragment;
  const bool hasRecords =
      deleted.size() > 1 && (step->middle || deleted.size() > 2 || deleted.front().Length() > 1);
  return hasRecords ? std::optional(deleted.front().level) : std::nullopt;
}

void InsertText(Editor& editor, std::string_view text, UndoKind undoKind) {
  if (IsAddingLineAboveTable(editor, text)) return InsertLineAboveFirstTable(editor, undoKind);
  CheckRecordBreaksAllowed(editor, text);
  if (std::ranges::none_of(text, [](char c) { return IsInLine(c) || IsBreak(c); }))
    return DeleteSelection(editor, DeletionKind::kDelete);
  const std::optional<Run> symbols = GetChosenSymbolRun(editor.GetView());
  const auto getCharacter = [](char c) { return IsBreak(c) ? kEndMark : c; };
  Run run = PrepareTyping(editor, getCharacter(text.front()), getCharacter(text.back()));
  // A link is part of a line. If several lines are pasted, they don't become links.
  const auto endsLine = [](char c) { return c == kLineBreak || IsBreak(c); };
  if (undoKind == UndoKind::kPaste && std::ranges::any_of(text, endsLine)) RemoveLink(run);
  const Position caret = editor.GetView().GetSelection().caret;
  const Record& record = editor.Records().Text(caret.record);
  const TextLocation place = record.Locate(caret.offset);
  TypedText typed(record, place, run);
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
  Fragment fragment = std::move(typed).Finish();
  if (!HasParagraphEnd(fragment)) {
    editor.Replace(undoKind, MakeReplacementAtCaret(editor, std::move(fragment)));
    if (symbols) editor.GetView().SetTypingRun(*symbols);
    return;
  }
  const bool hasReplaced = editor.GetUndoSteps().NewStepCount() > 0;
  InsertionPoint point(editor, hasReplaced ? FindDeletionAtCaret(editor) : std::nullopt);
  fragment.back().level = point.GetLevelAfter();
  point.Insert(undoKind, std::move(fragment));
}

void InsertObject(Editor& editor, const tagTAVID& id, const tagTAVXPICTURE* picture, UndoKind undoKind) {
  Object object{id, picture ? *picture : tagTAVXPICTURE{}};
  object.picture.size = sizeof object.picture;
  Run run = PrepareTyping(editor, kObject, kObject);
  run.object = std::make_shared<const Object>(object);
  editor.Replace(undoKind, MakeReplacementAtCaret(editor, {MakeFragment({&kObject, 1}, run)}));
}

void InsertGeneratedField(Editor& editor, uint8_t fieldKind) {
  Run run = PrepareTyping(editor, kGenerated, kGenerated);
  run.generated = fieldKind;
  editor.Replace(UndoKind::kInsertGenerated,
                 MakeReplacementAtCaret(editor, {MakeFragment({&kGenerated, 1}, run)}));
}

void InsertFragment(Editor& editor, Fragment fragment, UndoKind undoKind, bool isMoved) {
  DocumentViewModel& view = editor.GetView();
  DeleteSelection(editor, DeletionKind::kReplace, fragment);
  editor.LockSelectedRecords();
  const uint64_t externalChanges = editor.Records().ExternalChangeCount();
  const std::optional<UndoSteps::Step> deletion = FindDeletionAtCaret(editor);
  RemoveDuplicateMarks(editor, fragment);
  AddToSurroundings(editor, fragment, isMoved);
  if (editor.Records().ExternalChangeCount() != externalChanges) throw PageChangedError();
  const Position caret = view.GetSelection().caret;
  if (HasParagraphEnd(fragment)) {
    InsertionPoint point(editor, deletion);
    point.SeparateLevels(fragment);
    return point.Insert(undoKind, std::move(fragment));
  }
  const bool isHeading = GetTypingRun(view).isHeading;
  fragment[0] =
      TransformRuns(fragment[0], {}, [&](const Paragraph&, Run& run) { run.isHeading = isHeading; });
  editor.Replace(undoKind, MakeReplacementAtCaret(editor, std::move(fragment)), caret);
}

}  // namespace document
