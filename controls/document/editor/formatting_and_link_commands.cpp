/*
 * Applies character, paragraph and record attributes to the selection, or to the run that is typed
 * next if nothing is selected. Character commands pass through ChangeRuns and paragraph commands
 * through ChangeParagraphs, which hand Editor::RestyleSelection a callback that returns the
 * changed record. Runs and paragraphs point to shared values, so the callbacks copy and replace
 * these instead of modifying them in place. IDs are checked for existence inside the callbacks,
 * shortly before they are stored. Local formatting that a newly chosen style, highlighter or field
 * defines is removed first, because it would hide the new item's format.
 */
#include "controls/document/editor/formatting_and_link_commands.h"

#include "controls/document/editor/indexed_word_boundaries.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/editor/text_insertion_and_deletion.h"
#include "controls/document/text/format_override_removal.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/desk/font.h"

namespace document {
namespace {

using Ids = std::vector<tagTAVID>;
using LookChange = std::function<void(const tagTAVID& level, const Paragraph& paragraph, Run& run)>;

// If the selected link continues to the end mark of the record, extends the range to include the end mark.
// Users can't select this mark, so it would otherwise keep the old link.
void IncludeLinkedEndMark(const Record& record, Extent& extent) {
  // The end mark is the last position of the record. With a length of 11 it is at 10, so only an
  // extent that ends at 10 qualifies, and it then ends at 11.
  if (extent.to <= extent.from || extent.to + 1 != record.Length()) return;
  const LinkPtr link = record.Locate(extent.to).run->link;
  if (link && IsSameLink(record.Locate(extent.to - 1).run->link, link)) ++extent.to;
}

// With an empty selection, only the typing run changes: `kind` isn't used and the text stays as it
// is. Otherwise `change` is called for the runs in the extent of each record that RestyleSelection
// passes.
void ChangeRuns(Editor& editor, UndoKind kind, const LookChange& change) {
  DocumentViewModel& view = editor.GetView();
  if (const Selection& selection = view.GetSelection(); selection.IsEmpty()) {
    Run run = GetTypingRun(view);
    change(view.Records().Text(selection.caret.record).level, *view.GetReportedLocation().paragraph, run);
    return view.SetTypingRun(run);
  }
  editor.RestyleSelection(kind, ChangeScope::kRuns, [&](const Record& record, Extent& extent) {
    // Both extensions must happen before TransformRuns, so that the added characters are changed
    // too. Only links reach the end mark, and only highlighters grow to whole words, provided that
    // the host has a language module.
    if (kind == UndoKind::kLink) IncludeLinkedEndMark(record, extent);
    const uikit::NLSINS* const language = editor.GetHost().GetLanguage();
    if (kind == UndoKind::kHighlighter && language) ExtendToWholeWords(*language, record, extent);
    return TransformRuns(record, extent,
                         [&](const Paragraph& paragraph, Run& run) { change(record.level, paragraph, run); });
  });
}

// Returns the format to set for text that currently has this character set. The letters stay the same: a
// Greek word gets the Greek characters of the new font, and other words don't, although the request contains
// the character set of the first word. Symbols keep their font, unless `changesSymbols` is set.
tagTAVCHARA KeepLetters(tagTAVCHARA request, uint8_t characterSet, bool changesSymbols) {
  // A request for a symbol font is passed on unchanged, even for letters.
  if (request.charSet == desk::kSymbolSet) return request;
  if (characterSet != desk::kSymbolSet)
    request.charSet = characterSet;
  else if (!changesSymbols)
    request.mask &= ~uint32_t{TAVCHAR_FONT};
  // If symbols keep their font, only the font bit is cleared from the mask, so the other requested
  // members still apply to them.
  return request;
}

// Changes the attributes of a run, which is a piece of text with uniform attributes. Removes local formatting
// for the members in `defined`, so that the new style determines them. Fonts that are necessary for the
// letters are kept.
void Change(Run& run, uint32_t defined, const std::function<void(CharAttributes&)>& change) {
  // The attributes are interned, so other runs can share them. The copy is modified and then
  // interned again.
  CharAttributes attributes = *run.attributes;
  // Clearing the font bit here keeps the local font, because the next line keeps the members in
  // ~defined. If `defined` is 0, all local members are kept.
  if (HasForeignCharacterSet(attributes.local)) defined &= ~uint32_t{TAVCHAR_FONT};
  attributes.local = MakeCanonical(attributes.local, ~defined);
  // Runs after the removal, so that local members set by `change` aren't removed again.
  change(attributes);
  run.attributes = InternedValue(attributes);
}

// For changes that depend on neither the level nor the paragraph of the run.
void ChangeAttributes(Editor& editor, UndoKind kind, uint32_t defined,
                      const std::function<void(CharAttributes&)>& change) {
  ChangeRuns(editor, kind,
             [&](const tagTAVID&, const Paragraph&, Run& run) { Change(run, defined, change); });
}

// Returns which members of the format a style or a field defines, or 0 if its definition can't be read.
uint32_t GetDefinedMembers(Editor& editor, auto read, const tagTAVID& id, auto... further) {
  auto format = EmptyFormat<tagTAVCHARA>();
  // The conditions are evaluated from left to right, so nothing is read without an infobase or for
  // an empty ID. The result is then 0, and callers remove no local formatting.
  const bool isRead =
      editor.Infobase() && !IsNone(id) && read(editor.Infobase(), &id, &format, further...) == TAV_OK;
  return isRead ? format.mask : 0;
}

uint32_t GetMembersDefinedByAll(Editor& editor, std::span<const tagTAVID> fields) {
  // Intersects the masks: if one field defines 0b011 and another 0b010, the result is 0b010. A
  // single field that can't be read makes the result 0, and so does an empty list.
  uint32_t members = fields.empty() ? 0 : kAllMembers;
  for (const tagTAVID& field : fields) members &= GetDefinedMembers(editor, Tav_ReadFieldA, field, nullptr);
  return members;
}

// Throws if another user has deleted one of the items with these IDs. Call this after locking the record,
// because locking loads other users' changes.
void CheckExist(Editor& editor, int32_t (*getName)(tagTAV*, const tagTAVID*, char*),
                std::span<const tagTAVID> ids, uint32_t deletedMessage) {
  // Without an infobase there is nothing to check. Empty IDs, which stand for "no item", are
  // skipped, and results other than TAV_NOT_FOUND don't cause a failure. The name itself isn't
  // used.
  if (!editor.Infobase()) return;
  char name[TAV_NAME_SIZE];
  for (const tagTAVID& id : ids)
    if (!IsNone(id) && getName(editor.Infobase(), &id, name) == TAV_NOT_FOUND)
      controls::Fail(ZRCTRL_FAILED, deletedMessage);
}

// Keeps the order of `ids`: prepending A, B to the list C gives A, B, C. An ID that is already in
// the list keeps its position, and a duplicate in `ids` is inserted once.
void Prepend(Ids& list, std::span<const tagTAVID> ids) {
  ptrdiff_t added = 0;
  for (const tagTAVID& id : ids)
    if (!IsNone(id) && std::ranges::count(list, id) == 0) list.insert(list.begin() + added++, id);
}

void RemoveAll(Ids& list, std::span<const tagTAVID> ids) {
  for (const tagTAVID& id : ids) std::erase(list, id);
}

// The callback returns the paragraph to use instead of the one passed to it. It can return the
// same pointer to leave the paragraph unchanged.
void ChangeParagraphs(Editor& editor, UndoKind kind,
                      const std::function<ParagraphPtr(const tagTAVID& level, const ParagraphPtr&)>& change) {
  editor.RestyleSelection(kind, ChangeScope::kParagraphs, [&](const Record& record, const Extent& extent) {
    return TransformParagraphs(record, extent, [&](const ParagraphPtr& paragraph, uint32_t) {
      return change(record.level, paragraph);
    });
  });
}

void ChangeGroups(Editor& editor, std::span<const tagTAVID> groups,
                  const std::function<void(Ids& recordGroups)>& change) {
  // Returns before RestyleSelection, so that an empty list doesn't restyle anything.
  if (groups.empty()) return;
  // The record is taken by value, so `change` edits the groups of a copy, which is then returned.
  editor.RestyleSelection(UndoKind::kGroups, ChangeScope::kGroups, [&](Record record, const Extent&) {
    change(record.groups);
    return record;
  });
}

// Only the start of the extent matters, because a mark belongs to a position and not to a range.
void SetMark(Editor& editor, UndoKind undo, Mark::Kind kind, const tagTAVID& id) {
  editor.RestyleSelection(undo, ChangeScope::kMarks, [&](const Record& record, const Extent& extent) {
    return ReplaceMark(record, extent.from, kind, id);
  });
}

}  // namespace

void CheckTypingItemsExist(Editor& editor) {
  DocumentViewModel& view = editor.GetView();
  if (!view.HasTypingRun()) return;
  const Run run = GetTypingRun(view);
  // Resets the choice before the checks, so that it stays reset if one of them throws. The copy in
  // `run` is set again at the end only if all checks have passed.
  view.ResetTypingRun();
  // Only items in which the choice differs from the surrounding text are checked. Items that the
  // text already has don't block typing.
  const CharAttributes &chosen = *run.attributes, &around = *view.GetReportedLocation().run->attributes;
  if (chosen.style != around.style)
    CheckExist(editor, Tav_GetCharStyleNameA, {&chosen.style, 1}, msg::kStyleDeletedByOtherUser);
  if (chosen.highlighter != around.highlighter)
    CheckExist(editor, Tav_GetHighlighterNameA, {&chosen.highlighter, 1},
               msg::kHighlighterDeletedByOtherUser);
  for (const tagTAVID& field : chosen.fields)
    if (std::ranges::count(around.fields, field) == 0)
      CheckExist(editor, Tav_GetFieldNameA, {&field, 1}, msg::kFieldDeletedByOtherUser);
  view.SetTypingRun(run);
}

void SetCharStyle(Editor& editor, const tagTAVID& style) {
  // The members are read once, before any run changes. An empty style defines none and passes the
  // check, so it removes the style and keeps the local formatting.
  ChangeAttributes(editor, UndoKind::kCharStyle, GetDefinedMembers(editor, Tav_ReadCharStyleA, style),
                   [&](CharAttributes& attributes) {
                     CheckExist(editor, Tav_GetCharStyleNameA, {&style, 1}, msg::kStyleDeletedByOtherUser);
                     attributes.style = style;
                   });
}

void SetCharFormat(Editor& editor, const tagTAVCHARA& request) {
  if (request.mask == 0) return;
  DocumentViewModel& view = editor.GetView();
  Typesetter& typesetter = view.GetTypesetter();
  const bool isTyping = view.GetSelection().IsEmpty();
  // If only symbols are selected, the user wants to turn them into letters.
  const CharLook& reported =
      view.Records().GetLayout(view.GetSelection().start.record).GetCharLook(view.GetReportedLocation());
  // If the selection mixes fonts, this is false, and KeepLetters leaves the font of the symbols
  // alone.
  const bool changesSymbols =
      reported.format.charSet == desk::kSymbolSet && !(view.GetMixedAttributes().characters & TAVCHAR_FONT);
  ChangeRuns(editor, UndoKind::kCharFormat, [&](const tagTAVID& level, const Paragraph& paragraph, Run& run) {
    // Computes the look twice, once without the run's local format and once with it. The first is
    // what the run inherits and decides which requested members are needed locally; the second
    // supplies the current character set for KeepLetters.
    CharAttributes withoutLocal = *run.attributes;
    withoutLocal.local = EmptyFormat<tagTAVCHARA>();
    Run plain = run;
    plain.attributes = InternedValue(withoutLocal);
    const ParaLook& look = typesetter.GetParaLook(level, paragraph);
    const tagTAVCHARA &inherited = typesetter.GetCharLook(look, plain).format,
                      &current = typesetter.GetCharLook(look, run).format;
    // There are no letters to preserve in text that isn't typed yet, so the requested character
    // set is used as it is.
    const tagTAVCHARA format = isTyping ? request : KeepLetters(request, current.charSet, changesSymbols);
    // Passes 0 so that no local member is removed in advance. ApplyFormatRequest decides this for
    // each member.
    Change(run, 0, [&](CharAttributes& own) {
      own.local = ApplyFormatRequest(own.local, format, inherited);
      if (HasForeignCharacterSet(format) || HasForeignCharacterSet(inherited))
        OverlayFormat(own.local, format, TAVCHAR_FONT);  // the names of both fonts can be the same
    });
  });
}

void SetHighlighter(Editor& editor, const tagTAVID& highlighter) {
  ChangeAttributes(
      editor, UndoKind::kHighlighter, GetDefinedMembers(editor, Tav_ReadHighlighterA, highlighter),
      [&](CharAttributes& attributes) {
        CheckExist(editor, Tav_GetHighlighterNameA, {&highlighter, 1}, msg::kHighlighterDeletedByOtherUser);
        attributes.highlighter = highlighter;
      });
}

void MarkSelectionAsHeading(Editor& editor) {
  DocumentViewModel& view = editor.GetView();
  const Selection selection = view.GetSelection();
  // The whole selection must be in one record, because the restyling below replaces the heading of
  // that record.
  if (selection.start.record != GetLastSelectedRecord(view.Records(), selection))
    controls::Fail(ZRCTRL_FAILED, msg::kHeadingInOneRecord);
  if (IsNone(view.Records().Text(selection.start.record).level))
    controls::Fail(ZRCTRL_FAILED, msg::kHeadingNeedsLevel);
  // Read before the restyling and set after it, so that the result doesn't depend on what
  // RestyleSelection does to the typing run.
  Run typing = GetTypingRun(view);
  editor.RestyleSelection(UndoKind::kHeading, ChangeScope::kHeading,
                          [](const Record& record, Extent& extent) {
                            // Leaves out the end mark: in a record of length 11, the heading ends
                            // at 10 at the latest.
                            extent.to = std::min(extent.to, record.Length() - 1);
                            // The old heading is cleared first, so that the selection becomes the
                            // only heading. With an empty selection no run is marked here, and the
                            // heading begins with the text typed next.
                            return TransformRuns(WithHeading(record, {}), extent,
                                                 [](const Paragraph&, Run& run) { run.isHeading = true; });
                          });
  typing.isHeading = true;
  if (selection.IsEmpty()) view.SetTypingRun(typing);
}

void AddFieldsToSelection(Editor& editor, std::span<const tagTAVID> fields) {
  // Local formatting is removed only for members that all the added fields define, so a member
  // that just one of them defines keeps its local value.
  ChangeAttributes(editor, UndoKind::kFields, GetMembersDefinedByAll(editor, fields),
                   [&](CharAttributes& attributes) {
                     CheckExist(editor, Tav_GetFieldNameA, fields, msg::kFieldDeletedByOtherUser);
                     Prepend(attributes.fields, fields);
                   });
}

void RemoveFieldsFromSelection(Editor& editor, std::span<const tagTAVID> fields) {
  // Doesn't check whether the fields exist, so that a field deleted by another user can still be
  // removed from the text.
  ChangeAttributes(editor, UndoKind::kFields, GetMembersDefinedByAll(editor, fields),
                   [&](CharAttributes& attributes) { RemoveAll(attributes.fields, fields); });
}

void RemoveAllFieldsFromSelection(Editor& editor) {
  // Passes 0, so local formatting stays when the fields are cleared.
  ChangeAttributes(editor, UndoKind::kFields, 0,
                   [](CharAttributes& attributes) { attributes.fields.clear(); });
}

void SetLink(Editor& editor, const LinkPtr& link, const tagTAVID& style) {
  const uint32_t defined = GetDefinedMembers(editor, Tav_ReadLinkStyleA, style);
  ChangeRuns(editor, UndoKind::kLink, [&](const tagTAVID&, const Paragraph&, Run& run) {
    // Fail only if the link already existed. If the style of a new link was deleted, insert the link without
    // a style, because the user would otherwise have to enter the link again.
    if (IsSameLink(run.link, link) && run.attributes->linkStyle != style)
      CheckExist(editor, Tav_GetLinkStyleNameA, {&style, 1}, msg::kStyleDeletedByOtherUser);
    // Must come after the comparison above, which needs the run's old link.
    run.link = link;
    Change(run, defined, [&](CharAttributes& attributes) { attributes.linkStyle = style; });
  });
}

void SetMark(Editor& editor, Mark::Kind markKind, const tagTAVID& id) {
  SetMark(editor, markKind == Mark::Kind::kBookmark ? UndoKind::kBookmark : UndoKind::kDestination, markKind,
          id);
}

void MoveBookmark(Editor& editor, const tagTAVID& id, const tagTAVID& oldId) {
  // Uses UndoKind::kNone because the steps for this record are removed right afterward. The old
  // bookmark still exists at this point, so its record can be looked up below.
  SetMark(editor, UndoKind::kNone, Mark::Kind::kBookmark, id);
  editor.GetUndoSteps().RemoveStepsForRecord(editor.GetView().GetSelection().start.record);
  uint32_t index = 0;
  int32_t isMissing = 0;
  if (Tav_FindBookmark(editor.Records().Page(), &oldId, &index, &isMissing) == TAV_OK && !isMissing)
    editor.GetUndoSteps().RemoveStepsForRecord(index);
}

void SetPictureFormat(Editor& editor, const tagTAVXPICTURE& picture) {
  // Only an object selection guarantees the object that the callback dereferences.
  if (editor.GetView().GetSelection().kind != Selection::Kind::kObject) return;
  ChangeRuns(editor, UndoKind::kPictureFormat, [&](const tagTAVID&, const Paragraph&, Run& run) {
    // The object is shared and constant, so a new one with the same ID replaces it. The size
    // member is always set here, whatever the caller has passed.
    Object object{run.object->id, picture};
    object.picture.size = sizeof picture;
    run.object = std::make_shared<const Object>(object);
  });
}

void SetParaStyle(Editor& editor, const tagTAVID& style) {
  Typesetter& typesetter = editor.GetView().GetTypesetter();
  ChangeParagraphs(editor, UndoKind::kParaStyle, [&](const tagTAVID& level, const ParagraphPtr& paragraph) {
    CheckExist(editor, Tav_GetParaStyleNameA, {&style, 1}, msg::kStyleDeletedByOtherUser);
    // The style is assigned before the look is computed, so that `inherited` already reflects the
    // new style.
    const ParagraphPtr styled = ChangeParaAttributes(
        RemoveUniformOverrides(paragraph), [&](ParaAttributes& attributes) { attributes.style = style; });
    // Remove the paragraph's own formats that are the same in the style. Otherwise, later changes to the
    // style would have no effect on them.
    const tagTAVPARA& inherited = typesetter.GetParaLook(level, *styled).base->paragraph;
    return ChangeParaAttributes(styled, [&](ParaAttributes& attributes) {
      // The paragraph's own format is both the current state and the request. If it has an indent
      // of 20 and the style has 20 too, the local value is dropped; an indent of 30 would stay.
      attributes.local = ApplyFormatRequest(attributes.local, attributes.local, inherited);
    });
  });
}

void SetParaFormat(Editor& editor, const tagTAVPARA& request) {
  if (request.mask != 0) ChangeParaFormat(editor, [&](tagTAVPARA& format) { format = request; });
}

void ChangeParaFormat(Editor& editor, const std::function<void(tagTAVPARA&)>& change) {
  Typesetter& typesetter = editor.GetView().GetTypesetter();
  ChangeParagraphs(editor, UndoKind::kParaFormat, [&](const tagTAVID& level, const ParagraphPtr& paragraph) {
    const ParaLook& look = typesetter.GetParaLook(level, *paragraph);
    // Starts from the displayed format with all members set, so that `change` can compute relative
    // values, such as the current indent plus 10. A callback that leaves the mask alone requests
    // all members.
    tagTAVPARA request = look.format;
    request.mask = kAllMembers;
    change(request);
    return ChangeParaAttributes(paragraph, [&](ParaAttributes& own) {
      own.local = ApplyFormatRequest(own.local, request, look.base->paragraph);
    });
  });
}

void SetNote(Editor& editor, const LinkPtr& note) {
  ChangeParagraphs(editor, UndoKind::kNote,
                   [&](const tagTAVID&, const ParagraphPtr& paragraph) -> ParagraphPtr {
                     // Returning the same pointer keeps the paragraph shared instead of making an
                     // equal copy.
                     if (IsSameLink(paragraph->note, note)) return paragraph;
                     auto noted = std::make_shared<Paragraph>(*paragraph);
                     noted->note = note;
                     return noted;
                   });
}

void SetLevel(Editor& editor, const tagTAVID& level) {
  editor.RestyleSelection(UndoKind::kLevel, ChangeScope::kLevel, [&](const Record& record, const Extent&) {
    // A heading requires a level, as in MarkSelectionAsHeading, so it is cleared when the level is
    // removed. A change from one level to another keeps it.
    const bool losesLevel = !IsNone(record.level) && IsNone(level);
    Record changed = RemoveUniformOverrides(losesLevel ? WithHeading(record, {}) : record);
    changed.level = level;
    return changed;
  });
}

void AddSelectionToGroups(Editor& editor, std::span<const tagTAVID> groups) {
  ChangeGroups(editor, groups, [&](Ids& recordGroups) {
    CheckExist(editor, Tav_GetGroupNameA, groups, msg::kGroupDeletedByOtherUser);
    Prepend(recordGroups, groups);
  });
}

void RemoveSelectionFromGroups(Editor& editor, std::span<const tagTAVID> groups) {
  // As with fields, removal works without an existence check, and IDs that a record doesn't have
  // are ignored.
  ChangeGroups(editor, groups, [&](Ids& recordGroups) { RemoveAll(recordGroups, groups); });
}

}  // namespace document
