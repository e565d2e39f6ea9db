/*
 * Offers the object pane as plain functions that take a window handle. They find the pane behind
 * the window and forward to one of its methods, through CallControl for actions and GetFromControl
 * for values. Exceptions thrown by the pane reach the caller as an error code, with the text
 * available from ZrCtrl_GetErrorA. Pointers for results are written without a test, so they must
 * not be null.
 */
#include <algorithm>

#include "controls/object_pane/embedded_object_viewer.h"

using controls::CallControl;
using controls::CHandlerObject;
using controls::EmbeddedObjectViewer;
using controls::GetFromControl;

void Object_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user) {
  CallControl<EmbeddedObjectViewer>(window, [&](EmbeddedObjectViewer& pane) {
    // The handler must be in place before ReportScrolling, which sends its events to the current
    // one.
    pane.SetEventHandler(proc, user);
    if (proc) pane.ReportScrolling();
  });
}

void Object_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user) {
  CallControl<EmbeddedObjectViewer>(window,
                                    [&](EmbeddedObjectViewer& pane) { pane.GetEventHandler(proc, user); });
}

int32_t Object_Validate(ZWND window) {
  return controls::FindLiveControl(window, kObjectClass) != nullptr;
}

void Object_Dump(ZWND) {}

// A null ID becomes the empty ID, which ShowObject treats as no object. Passing only an infobase
// therefore also forgets an ID set before.
int32_t Object_SetInfobase(ZWND window, tagTAV* infobase, const tagTAVID* object) {
  return CallControl<EmbeddedObjectViewer>(
      window, [&](EmbeddedObjectViewer& pane) { pane.ShowObject(infobase, object ? *object : tagTAVID{}); });
}

tagTAV* Object_GetInfobase(ZWND window) {
  return GetFromControl<EmbeddedObjectViewer>(window,
                                              [](EmbeddedObjectViewer& pane) { return pane.Infobase(); });
}

// Keeps the current infobase. While there is none, the ID is stored but nothing is loaded.
int32_t Object_SetObjectID(ZWND window, const tagTAVID* object) {
  return Object_SetInfobase(window, Object_GetInfobase(window), object);
}

// After a failed load this still gives the ID that was asked for, because the pane stores it
// before loading.
void Object_GetObjectID(ZWND window, tagTAVID* object) {
  *object =
      GetFromControl<EmbeddedObjectViewer>(window, [](EmbeddedObjectViewer& pane) { return pane.Id(); });
}

// Neither the zoom nor fitting to the window affects the result. Without an object, both lengths
// are 0.
void Object_GetObjectSize(ZWND window, int32_t* width, int32_t* height) {
  const ZSIZE size = GetFromControl<EmbeddedObjectViewer>(
      window, [](EmbeddedObjectViewer& pane) { return pane.NaturalSizeInPixels(); });
  *width = size.width;
  *height = size.height;
}

void Object_SetFitWindow(ZWND window, int32_t on) {
  CallControl<EmbeddedObjectViewer>(window, [&](EmbeddedObjectViewer& pane) { pane.SetFitsWindow(on != 0); });
}

int32_t Object_GetFitWindow(ZWND window) {
  return GetFromControl<EmbeddedObjectViewer>(
      window, [](EmbeddedObjectViewer& pane) { return pane.FitsWindow() ? -1 : 0; });
}

// The percentage is stored as it is, since the limits for the + and - keys don't apply here. For 0
// or less, ScaleSize still gives the object a length of 1.
void Object_SetZoom(ZWND window, int32_t percent) {
  CallControl<EmbeddedObjectViewer>(window, [&](EmbeddedObjectViewer& pane) { pane.SetZoom(percent); });
}

int32_t Object_GetZoom(ZWND window) {
  return GetFromControl<EmbeddedObjectViewer>(window, [](EmbeddedObjectViewer& pane) { return pane.Zoom(); });
}

// The position counts only for SB_THUMBPOSITION and SB_THUMBTRACK. The host hears the new position
// only if it has changed.
void Object_HScroll(ZWND window, uint32_t code, int32_t position) {
  CallControl<EmbeddedObjectViewer>(
      window, [&](EmbeddedObjectViewer& pane) { pane.Scroll(desk::Bar::kHorizontal, code, position); });
}

void Object_VScroll(ZWND window, uint32_t code, int32_t position) {
  CallControl<EmbeddedObjectViewer>(
      window, [&](EmbeddedObjectViewer& pane) { pane.Scroll(desk::Bar::kVertical, code, position); });
}

// The pane keeps the pointer and gives it to objects loaded later, so the palette must stay valid
// until another one is set.
void Object_SetPalette(ZWND window, void* palette) {
  CallControl<EmbeddedObjectViewer>(window, [&](EmbeddedObjectViewer& pane) { pane.SetPalette(palette); });
}

int32_t Object_ExecuteVerb(ZWND window, int32_t verb) {
  return CallControl<EmbeddedObjectViewer>(window,
                                           [&](EmbeddedObjectViewer& pane) { pane.ExecuteVerb(verb); });
}

// If the object's handler returns a code other than 0, CallObject throws it together with the
// handler's own error text.
int32_t Object_EnumVerbsA(ZWND window, ObjVerbProc proc, void* user) {
  return CallControl<EmbeddedObjectViewer>(window, [&](EmbeddedObjectViewer& pane) {
    pane.CallObject([&](CHandlerObject& object) { return object.EnumVerbs(proc, user); });
  });
}

int32_t Object_AddPages(ZWND window, ObjPageProc proc, void* user) {
  return CallControl<EmbeddedObjectViewer>(window, [&](EmbeddedObjectViewer& pane) {
    pane.CallObject([&](CHandlerObject& object) { return object.AddPages(proc, user); });
  });
}

// Negative margins count as 0. Nothing is painted again, because only Print reads them.
void Object_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins) {
  CallControl<EmbeddedObjectViewer>(window, [&](EmbeddedObjectViewer& pane) {
    pane.margins = {std::max(margins->left, 0), std::max(margins->top, 0), std::max(margins->right, 0),
                    std::max(margins->bottom, 0)};
  });
}

void Object_GetPageMargins(ZWND window, tagPAGEMARGINS* margins) {
  *margins =
      GetFromControl<EmbeddedObjectViewer>(window, [](EmbeddedObjectViewer& pane) { return pane.margins; });
}

int32_t Object_Print(ZWND window, ZDC printer, uint32_t pageNumber, PRINTPROGRESSPROC progress, void* user) {
  return CallControl<EmbeddedObjectViewer>(
      window, [&](EmbeddedObjectViewer& pane) { pane.Print(printer, pageNumber, progress, user); });
}
