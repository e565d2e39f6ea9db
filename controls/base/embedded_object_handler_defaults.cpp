// Default functions for object handlers. Each is used if a handler doesn't export a function with this name.
#include "platform/desk/drawing.h"
#include "platform/desk/style.h"
#include "uikit/base/obj.h"

namespace {
// Callers take any code except 0 as a failure, so `kNotOffered` makes `Wrap` discard the object.
constexpr int32_t kDone = 0, kNotOffered = 1;
constexpr int32_t kInch = 1440;
}  // namespace

int32_t Obj_Start(uint32_t) {
  return kDone;
}

void Obj_Stop() {}

const char* Obj_GetErrorA() {
  return "";
}

// Leaves the object pointer as the caller set it, which is why callers start with null.
int32_t Obj_Load(tagCLIENT*, tagTAV*, const tagTAVID*, ZDC, tagOBJECT**) {
  return kNotOffered;
}

int32_t Obj_Save(tagOBJECT*) {
  return kDone;
}

void Obj_Destroy(tagOBJECT*) {}

int32_t Obj_CreateFromClipboard(tagCLIENT*, tagTAV*, tagTAVID*, uint32_t, int32_t, ZDC, tagOBJECT**) {
  return kNotOffered;
}

int32_t Obj_CopyToClipboard(tagOBJECT*) {
  return kDone;
}

// With this answer, the search for a handler that can paste a format passes over this one.
int32_t Obj_IsClipboardFormatSupported(uint32_t, int32_t) {
  return false;
}

int32_t Obj_GetSize(tagOBJECT*, int32_t* width, int32_t* height) {
  *width = *height = kInch;
  return kDone;
}

int32_t Obj_SetSize(tagOBJECT*, int32_t, int32_t) {
  return kNotOffered;
}

// Fills the area with the window color so that no old pixels remain, but still reports that the
// object wasn't painted.
int32_t Obj_Paint(tagOBJECT*, ZDC surface, int32_t, int32_t, const ZRECT* area, ZDC) {
  desk::Draw_Fill(surface, *area, desk::Style_Color(surface, desk::SystemColor::kWindow));
  return kNotOffered;
}

int32_t Obj_GetPalette(tagOBJECT*, void**) {
  return kNotOffered;
}

void Obj_SetPalette(tagOBJECT*, void*) {}

// Returns 0 for each event.
intptr_t Obj_EventHandler(tagOBJECT*, ZWND, int32_t, int32_t, uint32_t, uintptr_t, intptr_t) {
  return false;
}

// Reports success although nothing is executed, unlike `Obj_EnumVerbsA`, which offers no verbs.
int32_t Obj_ExecuteVerb(tagOBJECT*, ZWND, int32_t, int32_t, int32_t) {
  return kDone;
}

int32_t Obj_EnumVerbsA(tagOBJECT*, ObjVerbProc, void*) {
  return kNotOffered;
}

int32_t Obj_AddPages(tagOBJECT*, ObjPageProc, void*) {
  return kNotOffered;
}
