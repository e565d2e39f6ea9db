// Starts and stops the library.
#include "controls/controls_library_startup.h"

#include "controls/base/library_startup.h"
#include "controls/document/window/document_window.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/lists/window_class_registration.h"
#include "controls/navigation/window_class_registration.h"
#include "controls/object_pane/embedded_object_viewer.h"
#include "controls/ole_objects/ole_object_handler.h"
#include "controls/query_dialogs/query_tree_diagram_window.h"
#include "controls/ruler/ruler_window.h"

// Exports the library's C entry points as thin wrappers: starting hands a fixed table of part
// starters to the shared startup code, which the other calls then query or shut down.
int32_t ZrCtrl_Initialize(uint32_t locale) {
  // Each part of the library must be in this list, and its component must be in CMakeLists.txt.
  static constexpr controls::StartPart kParts[] = {
      document::StartDocumentWindow, controls::StartNavigation, controls::StartListBox,
      controls::StartComboBox,       controls::StartQueryMap,   controls::StartRuler,
      controls::StartObjectWindow,   controls::StartOleHandler,
  };
  return controls::StartLibrary(locale, kParts);
}

// Takes no part list, so what to stop must come from state kept since the start.
void ZrCtrl_Terminate() {
  controls::StopLibrary();
}

// After a start with locale 0 this gives 0, not the user's actual locale.
uint32_t ZrCtrl_GetLocale() {
  return controls::GetRequestedLocale();
}

const char* ZrCtrl_GetErrorA() {
  // The pointer refers to the string's own buffer, so callers must not free it, and the string
  // must outlive this call.
  return controls::Ctl_ErrorText().c_str();
}
