/*
 * Registers the contents, hit list and breadcrumb window classes, pairing each class description
 * with the ControlProc instance for the same window type, so the two must match.
 */
#include "controls/navigation/window_class_registration.h"

#include "controls/base/library_startup.h"
#include "controls/navigation/breadcrumb_window.h"
#include "controls/navigation/contents_window.h"
#include "controls/navigation/hit_list_window.h"

namespace controls {

void StartNavigation() {
  RegisterControl({ContentsWindow::kClass, ControlProc<ContentsWindow>});
  RegisterControl({HitListWindow::kClass, ControlProc<HitListWindow>});
  RegisterControl({BreadcrumbWindow::kClass, ControlProc<BreadcrumbWindow>});
}

}  // namespace controls
