// The highlighter pen in the toolbar. A click on its left part highlights the selected text. If nothing is
// selected, the click latches the pen: text is then highlighted as soon as the user selects it, until the
// next click. The right part opens a list of highlighters. If the infobase has no highlighters, both parts
// ask the parent for one instead. The pen notifies its parent with WM_COMMAND, and never receives the focus.
#pragma once

#include <cstdint>
#include <optional>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

inline constexpr char kHighlighterClass[] = "Brixa Highlighter";

enum PenNotification : uint32_t {
  kPenClicked = 0,
  kPenHighlighterChanged = 1,
  kPenAboutToMark = 2,      // text is about to be highlighted; Highlighter_SetReadOnly can prevent this
  kPenNeedsHighlighter = 3  // the infobase has no highlighters; after adding one, call Highlighter_Choose
};
// A flag for `Highlighter_SetFlags`: the pen is latched.
constexpr uint32_t kPenLatched = 2;

bool Highlighter_Initialize();

// Sets the infobase whose highlighters the pen uses. Before this infobase is closed, pass null or destroy the
// pen. Returns the manager library's error code. If this function fails, it also sets the current error.
int32_t Highlighter_SetInfobase(ZWND pen, tagTAV* infobase);
tagTAV* Highlighter_GetInfobase(ZWND pen);
void Highlighter_SetDocument(ZWND pen, ZWND document);
ZWND Highlighter_GetDocument(ZWND pen);
// Sets the highlighter that the pen uses. With a zero ID, the pen removes highlighters from text. If there is
// no ID, because the user hasn't chosen a highlighter yet, uses the first one in the infobase instead. Does
// the same if the infobase doesn't contain the highlighter anymore. In this case, the pen is no longer
// latched.
void Highlighter_SetSel(ZWND pen, const std::optional<tagTAVID>& highlighter);
// Returns the highlighter that the pen uses, or nothing if the infobase has none and the user hasn't chosen
// "no highlighter".
std::optional<tagTAVID> Highlighter_GetSel(ZWND pen);
// Does the same as if the user had chosen this highlighter from the list. If text is selected, highlights
// this text. Otherwise, latches the pen.
void Highlighter_Choose(ZWND pen, const tagTAVID& highlighter);
// Specifies whether the infobase is read-only. If it is, the pen is disabled.
void Highlighter_SetReadOnly(ZWND pen, bool isReadOnly);
void Highlighter_SetFlags(ZWND pen, uint32_t flags);
uint32_t Highlighter_GetFlags(ZWND pen);
// Reports whether the user is pressing the pen or has opened its list.
bool Highlighter_IsTracking(ZWND pen);

// Highlights the selected text, and then removes the selection. If this fails, displays an error message and
// keeps the selection.
void HighlightSelection(ZWND document, const tagTAVID& highlighter);

}  // namespace reader
