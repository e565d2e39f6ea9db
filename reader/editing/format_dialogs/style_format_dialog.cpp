/*
 * Shows the stored formats of a style in the layout dialog and writes the changes of each page
 * back to the infobase. The formats read at the start only fill the pages. Each apply function
 * goes through ChangeStoredStyle, which locks, reads, changes and writes the style anew.
 */
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_dialogs/stored_style.h"
#include "reader/editing/format_dialogs/text_format_dialog.h"
#include "reader/editing/item_kinds/style_and_bookmark_kinds.enu.h"
#include "reader/editing/style_list/style_entries.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using uikit::FormatResourceString;

// The result is always false, so that callers can report an error and return the failure in one
// statement.
bool ShowFailure(ZWND owner, uint32_t message) {
  desk::Dlg_MessageBox(owner, FormatResourceString(message, {Tav_GetErrorA()}),
                       FormatResourceString(msg::kStyles), desk::kIconStop);
  return false;
}

// Reads the stored formats again and applies `change` to them. Thus, changes by another page or another user
// aren't lost.
bool ChangeStoredStyle(const tagSTYLEFORMATAPPLY& style, ZWND page,
                       const std::function<void(StoredStyle&)>& change) {
  StoredStyle stored;
  // The lock comes before the reading, so that the change is based on formats read under the lock.
  // If locking fails, nothing is read or written.
  if (GetItemKind(style.kind).LockForEditing(style.infobase, style.id) != TAV_OK ||
      ReadStyle(style.infobase, style.id, style.kind, &stored) != TAV_OK)
    return ShowFailure(page, msg::kCannotChangeStyleFormat);
  change(stored);
  if (WriteStyle(style.infobase, style.id, style.kind, stored) != TAV_OK)
    return ShowFailure(page, msg::kCannotChangeStyleFormat);
  // The callback is optional and runs only after a successful write.
  if (style.written) style.written();
  return true;
}

}  // namespace

void ModifyStyleFormat(ZWND owner, const tagSTYLEFORMATAPPLY& style) {
  StoredStyle shown;
  if (ReadStyle(style.infobase, style.id, style.kind, &shown) != TAV_OK)
    return void(ShowFailure(owner, msg::kCannotReadStyleFormat));

  const auto applyCharacter = [&](const FormatChange<tagTAVCHARA>& change, ZWND page) {
    return ChangeStoredStyle(style, page, [&](StoredStyle& stored) { change.ApplyTo(&stored.character); });
  };
  // This function serves the paragraph page and the tab page, since both edit a tagTAVPARA. If one
  // page has stored an indent and the other then stores tab stops, the second call reads the new
  // indent and keeps it.
  const auto applyParagraph = [&](const FormatChange<tagTAVPARA>& change, ZWND page) {
    return ChangeStoredStyle(style, page, [&](StoredStyle& stored) { change.ApplyTo(&stored.paragraph); });
  };
  const auto applyBorder = [&](const FormatChange<tagFULLBORDER>& change, ZWND page) {
    return ChangeStoredStyle(style, page,
                             [&](StoredStyle& stored) { SetBorder(change.format, &stored.paragraph); });
  };
  // Styles without a paragraph format get only the character page; the blocks for the other pages
  // then hold just initial values.
  const bool isWhole = HasParagraphFormat(style.kind);
  LayoutDialog(owner, isWhole ? kAllLayoutPages : kCharacterPage, kCharacterPage,
               {.caption = FormatResourceString(msg::kFormatOf, {style.name}),
                .infobaseVersion = Tav_GetInfobaseVersion(style.infobase),
                .character = {shown.character, style.unit, applyCharacter, !isWhole},
                .paragraph = {shown.paragraph, style.unit, applyParagraph},
                .tabs = {shown.paragraph, style.unit, applyParagraph},
                .border = {GetBorder(shown.paragraph), style.unit, applyBorder}});
}

}  // namespace reader
