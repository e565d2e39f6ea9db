// Starts and stops the library.
#include "controls/zrctrl.h"

#include "controls/document/window/document_window.h"
#include "controls/embedded/ole_handler.h"
#include "controls/errors/errors.h"
#include "controls/frame/library.h"
#include "controls/lists/start.h"
#include "controls/navigation/navigation.h"
#include "controls/object_pane/object_window.h"
#include "controls/query_dialogs/map_window.h"
#include "controls/ruler/ruler_window.h"

int32_t ZrCtrl_Initialize(uint32_t locale) {
  // Each part of the library must be in this list, and its component must be in CMakeLists.txt.
  static constexpr controls::StartPart kParts[] = {
      document::StartDocumentWindow, controls::StartNavigation, controls::StartListBox,
      controls::StartComboBox,       controls::StartQueryMap,   controls::StartRuler,
      controls::StartObjectWindow,   controls::StartOleHandler,
  };
  return controls::StartLibrary(locale, kParts);
}

void ZrCtrl_Terminate() {
  controls::StopLibrary();
}

uint32_t ZrCtrl_GetLocale() {
  return controls::GetRequestedLocale();
}

const char* ZrCtrl_GetErrorA() {
  return controls::Ctl_ErrorText().c_str();
}
