// The highlighter pen of the toolbar. A click on its left part marks the selection with the current
// highlighter, and without a selection latches the pen; its right part lets the user choose the highlighter.
// It reports to its parent with WM_COMMAND, and never takes the focus.
#pragma once

#include <cstdint>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace reader {

inline constexpr char kHighlighterClass[] = "Brixa Highlighter";

enum PenNotification : uint32_t {
  kPenClicked = 0,
  kPenHighlighterChanged = 1,
  kPenAboutToMark = 2  // before it marks text, which the parent can prevent with Tav_SetReadOnly
};
// Its one flag.
constexpr uint32_t kPenLatched = 2;

bool Highlighter_Initialize();

// Give it null, or destroy it, before the infobase is closed. Answers the manager's code, and with a failure
// has set the current error.
int32_t Highlighter_SetInfobase(ZWND pen, tagTAV* infobase);
tagTAV* Highlighter_GetInfobase(ZWND pen);
void Highlighter_SetDocument(ZWND pen, ZWND document);
ZWND Highlighter_GetDocument(ZWND pen);
// A zero ID takes highlights away; it also stands in for one that the infobase does not know.
void Highlighter_SetSel(ZWND pen, const tagTAVID& highlighter);
tagTAVID Highlighter_GetSel(ZWND pen);
void Highlighter_SetFlags(ZWND pen, uint32_t flags);
uint32_t Highlighter_GetFlags(ZWND pen);
// While it is pressed, or its list is open.
bool Highlighter_IsTracking(ZWND pen);

// One stroke of the pen: marks the selection and leaves only the caret. A refusal is shown, and the selection
// then stays.
void HighlightSelection(ZWND document, const tagTAVID& highlighter);

}  // namespace reader
