// How a command on the text finds the window that it acts on.
#pragma once

#include "reader/view/query_typing.h"
#include "reader/view/view.h"

namespace reader {

constexpr uint32_t kNeedsEditing = kNeedsDocumentFocus | kNeedsWriteable;
// A popup's text has no records.
constexpr uint32_t kNeedsEditingRecords = kNeedsEditing | kNeedsNoPopup;

// The text of the active view, or of its newest popup. Null when the view does not meet the needs.
inline ZWND FindActiveDocument(uint32_t needs) {
  const tagTAVVIEW* view = TavView_GetActive(needs);
  return view ? view->activeDocument : nullptr;
}

// The whole of a command that is one function of that window.
template <class Function, class... Arguments>
bool RunOnDocument(uint32_t needs, Function function, Arguments... arguments) {
  const ZWND document = FindActiveDocument(needs);
  return !document || ControlSucceeded(function(document, arguments...));
}

// The same for a command that puts something into the text: letters that are typed next go there too.
template <class Function, class... Arguments>
bool RunEditOnDocument(uint32_t needs, Function function, Arguments... arguments) {
  StopTypingIntoQueryBox(TavView_GetHwnd());
  return RunOnDocument(needs, function, arguments...);
}

// In which dialogs show names; null when the infobase has none.
inline const desk::Font* GetInfobaseFont(const tagTAVVIEW& view) {
  return view.infobaseFont ? &*view.infobaseFont : nullptr;
}

}  // namespace reader
