// Finds the document window on which a command acts.
#pragma once

#include "reader/view/query_typing.h"
#include "reader/view/view.h"

namespace reader {

constexpr uint32_t kNeedsEditing = kNeedsDocumentFocus | kNeedsWriteable;
// Popups don't contain records, so commands that need records can't be used there.
constexpr uint32_t kNeedsEditingRecords = kNeedsEditing | kNeedsNoPopup;

// Returns the document window of the active view or, if popups are open, that of the topmost popup. Returns
// null if the view doesn't meet the requirements in `requirements`.
inline ZWND FindActiveDocument(uint32_t requirements) {
  const tagTAVVIEW* view = TavView_GetActive(requirements);
  return view ? view->activeDocument : nullptr;
}

// Executes a command that only has to call one function of the document window.
template <class Function, class... Arguments>
bool RunOnActiveDocument(uint32_t requirements, Function function, Arguments... arguments) {
  const ZWND document = FindActiveDocument(requirements);
  return !document || ControlSucceeded(function(document, arguments...));
}

// Like `RunOnActiveDocument`, but for a command that inserts something into the text. Afterwards, typed
// characters also go to the text, and not to the query box.
template <class Function, class... Arguments>
bool RunEditOnActiveDocument(uint32_t requirements, Function function, Arguments... arguments) {
  StopTypingIntoQueryBox(TavView_GetHwnd());
  return RunOnActiveDocument(requirements, function, arguments...);
}

// Returns the font in which dialogs display names, or null if the infobase has no font of its own.
inline const desk::Font* GetInfobaseFont(const tagTAVVIEW& view) {
  return view.infobaseFont ? &*view.infobaseFont : nullptr;
}

}  // namespace reader
