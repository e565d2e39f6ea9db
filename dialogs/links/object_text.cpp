#include "dialogs/links/object_text.h"

#include "dialogs/links/data_object.h"
#include "dialogs/links/link_dialogs.enu.h"
#include "platform/desk/common_dialogs.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using uikit::CheckManagerResult;

bool Write(tagTAVOBJECT* object, const std::string& text) {
  return CheckManagerResult(Tav_WriteObject(object, text.data(), static_cast<uint32_t>(text.size())));
}

// Unless it holds something else than `former`. Gives what it held, or nothing after a failure.
std::optional<std::string> Exchange(tagTAV* infobase, const tagTAVID& id, const std::string& former,
                                    const std::string& text) {
  tagTAVOBJECT* object = nullptr;
  if (!CheckManagerResult(Tav_OpenObject(infobase, &id, TAVOBJECT_WRITE, &object))) return std::nullopt;
  // From the first write on nobody else can change it.
  std::optional<std::string> held = Write(object, text) ? ReadObjectText(infobase, id) : std::nullopt;
  if (held && held != former &&
      !(CheckManagerResult(Tav_SeekObject(object, 0, 0, nullptr)) &&
        CheckManagerResult(Tav_SetObjectSize(object, 0)) && Write(object, *held)))
    held.reset();
  return CheckManagerResult(Tav_CloseObject(object)) ? held : std::nullopt;
}

// Takes in what others have saved, as every attempt to change something does; this one fails, and so locks
// nothing. `Tav_RefreshInfobase` would empty the windows' Undo besides.
void TakeInOthersWork(tagTAV* infobase, const tagTAVID& object) {
  char className[TAV_NAME_SIZE] = "", name[TAV_NAME_SIZE] = "";
  Tav_GetObjectClassA(infobase, &object, className);
  Tav_GetObjectNameA(infobase, &object, name);
  tagTAVOBJECT* made = nullptr;
  if (Tav_CreateObjectA(infobase, className, name, TAVOBJECT_WRITE, nullptr, nullptr, &made) != TAV_OK)
    return;
  Tav_CloseObject(made);  // somebody has removed the one that was there
  Tav_DestroyObjectA(infobase, className, name);
}

}  // namespace

std::optional<std::string> ReadObjectText(tagTAV* infobase, const tagTAVID& id) {
  tagTAVOBJECT* object = nullptr;
  if (!CheckManagerResult(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &object))) return std::nullopt;
  std::string text;
  const bool isWhole = ReadObjectInChunks(object, [&](std::string_view piece, uint32_t) {
    text += piece;
    return true;
  });
  Tav_CloseObject(object);
  return isWhole ? std::optional(std::move(text)) : std::nullopt;
}

bool ReplaceObjectText(ZWND owner, const char* title, tagTAV* infobase, const tagTAVID& object,
                       std::string& oldText, const std::string& newText) {
  for (;;) {
    // Whoever says No has locked nothing.
    TakeInOthersWork(infobase, object);
    std::optional<std::string> held = ReadObjectText(infobase, object);
    if (held == oldText) held = Exchange(infobase, object, oldText, newText);
    if (!held) return false;
    if (held == oldText) return oldText = newText, true;
    const int answer = desk::Dlg_MessageBox(owner, uikit::FormatString(msg::kReplaceNewerText), title,
                                            desk::kBoxYesNo | desk::kIconWarning);
    if (answer != desk::kIdYes) return uikit::Brevio_SetError({}), false;
    oldText = std::move(*held);
  }
}

}  // namespace dialogs
