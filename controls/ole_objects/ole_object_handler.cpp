/*
 * Implements the handler functions for embedded objects on top of ObjectPicture and the stored
 * object data. Ole_Load and Ole_Create make a COleSite, which the host holds as an opaque
 * tagOBJECT pointer, passes to the other calls and gives back to Ole_Destroy. Work that can fail
 * runs inside RunAndStoreError, which turns failures into a code and keeps the text for
 * Ole_GetError. Opening a package writes its file to a temporary folder, which belongs to the
 * shared state and not to the object, so it outlives the object until its infobase is cleaned up
 * or the handler stops.
 */
#include "controls/ole_objects/ole_object_handler.h"

#include <filesystem>
#include <list>
#include <map>

#include "controls/base/embedded_object_handlers.h"
#include "controls/base/library_startup.h"
#include "controls/embedded_file_opening_api.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/ole_objects/object_picture.h"
#include "controls/ole_objects/strings.enu.h"
#include "platform/ole/data_source.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/temp_folder.h"

namespace controls {
namespace {

constexpr int32_t kOpenVerb = 0;

struct COleSite {
  // The order of the members matters: the size is read from the picture, so the picture must be
  // declared before it. The package is moved out of `stored` only in the body, after the picture
  // has taken its label from it.
  COleSite(tagTAV* infobase, StoredObject stored)
      : infobase(infobase),
        picture(std::make_shared<ObjectPicture>(stored)),
        size(picture->NaturalSize()),
        isStatic(stored.isStatic) {
    if (!isStatic && stored.package && stored.package->file) package = std::move(stored.package);
  }

  tagTAV* infobase;
  std::shared_ptr<const ObjectPicture> picture;
  ZSIZE size;
  bool isStatic;
  std::optional<ole::PackagedFile> package;  // only set if the object contains a file that the user can open
};

// The pointer must come from Ole_Load or Ole_Create and must not have been destroyed. Nothing
// checks this.
COleSite& GetSite(tagOBJECT* object) {
  return *reinterpret_cast<COleSite*>(object);
}

struct Handler {
  std::string error;
  // One folder for each opened file, because files may have the same name, and another program may still be
  // reading an earlier one.
  std::map<tagTAV*, std::list<platform::TempFolder>> folders;
};

// The state is never deleted, so no destructor removes the folders when the program ends. Ole_Stop
// has to do that.
Handler& State() {
  static auto* handler = new Handler;
  return *handler;
}

// Calls `work`. If it fails, stores the error text for Ole_GetError and returns ZRCTRL_FAILED.
template <class Work>
int32_t RunAndStoreError(Work&& work) noexcept {
  if (Guarded(work) == ZRCTRL_OK) return ZRCTRL_OK;
  // Copying the text can fail too, for example without memory. The second guard keeps that
  // exception from leaving a noexcept function, which would end the program.
  Guarded([] { State().error = Ctl_ErrorText(); });
  return ZRCTRL_FAILED;
}

// Like the function above, but stores the message `failure`, with the error text as the reason.
template <class Work>
int32_t RunAndStoreError(uint32_t failure, Work&& work) noexcept {
  return RunAndStoreError([&] {
    // The inner guard catches the failure of `work`, so that its text can become the reason in the
    // new message. The outer function then stores the combined text.
    if (Guarded(work) != ZRCTRL_OK) Fail(ZRCTRL_FAILED, failure, {Ctl_ErrorText()});
  });
}

// Writes the file to a temporary folder and returns its path. The file is read-only, because changes to this
// copy would be lost. Programs therefore have to ask the user where to save their changes.
std::string Unpack(tagTAV* infobase, const ole::PackagedFile& package) {
  const std::string name = MakeSafeFileName(package.name);
  // The folder is entered in the list before it is created. The reference stays valid because a
  // list doesn't move its elements.
  platform::TempFolder& folder = State().folders[infobase].emplace_back();
  const bool hasFolder = folder.Create() == 0;
  const std::string path = folder.GetPath() + '/' + name;
  if (!hasFolder || !ole::WriteFile(path, *package.file)) Fail(ZRCTRL_FAILED, msg::kFileNotWritten, {name});
  // This replaces all permissions, so it must come after the file is written.
  std::filesystem::permissions(path, std::filesystem::perms::owner_read);
  return path;
}

}  // namespace

void StartOleHandler() {
  // A failed start ends the function here, before anything is registered.
  CheckLibraryCode(Ole_Start(kObjInterfaceVersion));
  RunAtLibraryStop(Ole_Stop);
  ObjMgr_RegisterOle({.GetErrorA = Ole_GetError,
                      .Load = Ole_Load,
                      .Save = Ole_Save,
                      .Destroy = Ole_Destroy,
                      .CreateFromClipboard = Ole_CreateFromClipboard,
                      .CopyToClipboard = Ole_CopyToClipboard,
                      .IsClipboardFormatSupported = Ole_IsClipboardFormatSupported,
                      .GetSize = Ole_GetSize,
                      .SetSize = Ole_SetSize,
                      .Paint = Ole_Paint,
                      .EventHandler = Ole_EventHandler,
                      .ExecuteVerb = Ole_ExecuteVerb,
                      .EnumVerbsA = Ole_EnumVerbsA,
                      .AddPages = Ole_AddPages,
                      .Create = Ole_Create,
                      .UpdateLinks = Ole_UpdateLinks});
}

}  // namespace controls

using namespace controls;

// Only the error text is reset, and the interface version isn't examined.
int32_t Ole_Start(uint32_t) {
  return RunAndStoreError([] { State().error.clear(); });
}

void Ole_Stop() {
  // This removes the opened copies of all infobases, not just one.
  State().folders.clear();
}

void Ole_DeleteTemporaryCopies(tagTAV* infobase) {
  // The infobase serves only as a key, and one without opened files is simply not found. The call
  // has to come before closing, because a later infobase could get the same address.
  State().folders.erase(infobase);
}

const char* Ole_GetError() {
  // The pointer is valid only until the text changes. A successful call doesn't clear the text, so
  // it means something only right after a failure.
  return State().error.c_str();
}

int32_t Ole_Create(ZWND, tagCLIENT*, tagTAV* infobase, const tagOLEREQUEST* request, tagTAVID* id,
                   tagOBJECT** object) {
  return RunAndStoreError(msg::kObjectNotInserted, [&] {
    // The file flag must be the only source: 0x4 passes, while 0x4 with 0x8 gives 0xC and fails.
    // OLEREQUEST_AS_ICON is masked out and has no influence.
    const uint32_t source = request->flags & (OLEREQUEST_NEW | OLEREQUEST_LINK | OLEREQUEST_FROM_FILE);
    if (source != OLEREQUEST_FROM_FILE || !request->path) Fail(ZRCTRL_FAILED, msg::kOnlyFilesCanBeInserted);
    ole::PackagedFile package = ReadPackageFromFile(request->path);
    // The site is built before the package is stored, so a failure here leaves the infobase
    // unchanged. If storing fails, the unique_ptr frees the site. It is released to the caller
    // only as the last step.
    auto site = std::make_unique<COleSite>(
        infobase, StoredObject{.className = ole::kPackageClass, .package = std::move(package)});
    *id = StorePackage(infobase, *site->package);
    *object = reinterpret_cast<tagOBJECT*>(site.release());
  });
}

int32_t Ole_CreateFromClipboard(tagCLIENT*, tagTAV*, tagTAVID*, uint32_t, int32_t, ZDC, tagOBJECT**) {
  return RunAndStoreError(msg::kObjectNotInserted, [] { Fail(ZRCTRL_FAILED, msg::kOnlyFilesCanBeInserted); });
}

int32_t Ole_IsClipboardFormatSupported(uint32_t, int32_t) {
  return false;
}

int32_t Ole_UpdateLinks(ZWND, tagTAV*, const tagTAVID*) {
  // The helper is used only to set the error text, and its code is dropped.
  RunAndStoreError([] { Fail(ZRCTRL_FAILED, msg::kObjectCannotBeOpened); });
  return 0;
}

int32_t Ole_Load(tagCLIENT*, tagTAV* infobase, const tagTAVID* id, ZDC, tagOBJECT** object) {
  // If reading fails, `object` isn't assigned, so the caller must not use it after an error.
  return RunAndStoreError(msg::kObjectNotLoaded, [&] {
    *object = reinterpret_cast<tagOBJECT*>(new COleSite(infobase, ReadStoredObject(infobase, *id)));
  });
}

// Embedded objects can't be changed, so the stored data is always up to date.
int32_t Ole_Save(tagOBJECT*) {
  return ZRCTRL_OK;
}

void Ole_Destroy(tagOBJECT* object) {
  // Opened copies of the file stay, because another program may still be using them. The clipboard
  // may also keep the picture alive.
  delete reinterpret_cast<COleSite*>(object);
}

int32_t Ole_CopyToClipboard(tagOBJECT* object) {
  return RunAndStoreError(msg::kObjectNotCopied,
                          [&] { ObjectPicture::CopyToClipboard(GetSite(object).picture); });
}

int32_t Ole_GetSize(tagOBJECT* object, int32_t* width, int32_t* height) {
  *width = GetSite(object).size.width;
  *height = GetSite(object).size.height;
  return ZRCTRL_OK;
}

int32_t Ole_SetSize(tagOBJECT* object, int32_t width, int32_t height) {
  // The size is only remembered for Ole_GetSize. It isn't stored in the infobase, and painting
  // goes by the rectangle that the caller passes.
  GetSite(object).size = {width, height};
  return ZRCTRL_OK;
}

int32_t Ole_Paint(tagOBJECT* object, ZDC surface, int32_t, int32_t, const ZRECT* area, ZDC) {
  return RunAndStoreError([&] { GetSite(object).picture->Paint(surface, *area); });
}

intptr_t Ole_EventHandler(tagOBJECT*, ZWND, int32_t, int32_t, uint32_t, uintptr_t, intptr_t) {
  // False tells the host that the event wasn't handled here.
  return false;
}

int32_t Ole_ExecuteVerb(tagOBJECT* object, ZWND window, int32_t, int32_t, int32_t verb) {
  return RunAndStoreError([&] {
    const COleSite& site = GetSite(object);
    // Static objects never have a package, so without this earlier check they would get the less
    // precise message below.
    if (site.isStatic) Fail(ZRCTRL_FAILED, msg::kObjectIsOnlyPicture);
    if (!site.package || verb != kOpenVerb) Fail(ZRCTRL_FAILED, msg::kObjectCannotBeOpened);
    // Each call writes a new copy, which remains even if the user then cancels. The temporary path
    // string lives until the call returns.
    const int32_t code =
        ZrCtrl_OpenStoredFile(window, site.infobase, Unpack(site.infobase, *site.package).c_str());
    // Cancelling is the user's choice and not an error, so it counts as success.
    if (code != ZRCTRL_CANCELLED) CheckLibraryCode(code);
  });
}

int32_t Ole_EnumVerbsA(tagOBJECT* object, ObjVerbProc proc, void* user) {
  return RunAndStoreError([&] {
    // The callback must copy the text if it needs it later, because the string ends with the call.
    // Objects without a package list no verbs.
    if (GetSite(object).package) proc(user, Ctl_Text(msg::kOpenVerb).c_str());
  });
}

int32_t Ole_AddPages(tagOBJECT*, ObjPageProc, void*) {
  // There are no pages to add, which is still a success.
  return ZRCTRL_OK;
}
