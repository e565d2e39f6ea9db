// Finds the document window on which a command acts.
#pragma once

#include "reader/view/infobase_view.h"
#include "reader/view/keyboard_input_routing.h"

namespace reader {

constexpr uint32_t kNeedsEditing = kNeedsDocumentFocus | kNeedsWriteable;
// Popups don't contain records. So a command that needs records can't be used in a popup.
constexpr uint32_t kNeedsEditingRecords = kNeedsEditing | kNeedsNoPopup;

// Returns the document window of the active view. If popups are open, returns the document window of the
// topmost popup instead. Returns null if the view doesn't meet these requirements.
inline ZWND FindActiveDocument(uint32_t requirements) {
  const tagTAVVIEW* view = TavView_GetActive(requirements);
  return view ? view->activeDocument : nullptr;
}

// Calls a document window function that changes the text or its format. From then on, letters that the user
// types go into this text, and not into the query box.
template <class Function, class... Arguments>
bool EditDocument(ZWND document, Function function, Arguments... arguments) {
  OnTextEdited(document);
  return ControlSucceeded(function(document, arguments...));
}

// Executes a command that only has to call a single document window function.
template <class Function, class... Arguments>
bool RunOnActiveDocument(uint32_t requirements, Function function, Arguments... arguments) {
  const ZWND document = FindActiveDocument(requirements);
  if (!document) return true;
  return requirements & kNeedsWriteable ? EditDocument(document, function, arguments...)
                                        : ControlSucceeded(function(document, arguments...));
}

// Returns the font in which dialogs display names, or null if the infobase has no font of its own.
inline const desk::Font* GetInfobaseFont(const tagTAVVIEW& view) {
  return view.infobaseFont ? &*view.infobaseFont : nullptr;
}

}  // namespace reader
