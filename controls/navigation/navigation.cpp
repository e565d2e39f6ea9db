/*
 * Ties three window class names to the window procedures that ControlProc provides for their C++
 * classes, so StartNavigation has to run before such a window is created.
 */
#include "controls/navigation/navigation.h"

#include "controls/frame/library.h"
#include "controls/navigation/contents_window.h"
#include "controls/navigation/hit_list_window.h"
#include "controls/navigation/reference_window.h"

namespace controls {

void StartNavigation() {
  RegisterControl({ContentsWindow::kClass, ControlProc<ContentsWindow>});
  RegisterControl({HitListWindow::kClass, ControlProc<HitListWindow>});
  RegisterControl({BreadcrumbWindow::kClass, ControlProc<BreadcrumbWindow>});
}

}  // namespace controls
