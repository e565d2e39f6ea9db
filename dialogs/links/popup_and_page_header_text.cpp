#include "dialogs/links/popup_and_page_header_text.h"

#include "dialogs/links/embedded_file_links.h"
#include "dialogs/links/link_target_dialogs.enu.h"
#include "platform/desk/common_dialogs.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using uikit::CheckManagerResult;

bool Write(tagTAVOBJECT* object, const std::string& text) {
  return CheckManagerResult(Tav_WriteObject(object, text.data(), static_cast<uint32_t>(text.size())));
}

// Replaces an object's text, but only if the text is still `expectedText`. Returns the text that the object
// contained before, or nullopt if an error occurs.
std::optional<std::string> ReplaceIfUnchanged(tagTAV* infobase, const tagTAVID& id,
                                              const std::string& expectedText, const std::string& text) {
  tagTAVOBJECT* object = nullptr;
  if (!CheckManagerResult(Tav_OpenObject(infobase, &id, TAVOBJECT_WRITE, &object))) return std::nullopt;
  // The first write locks the object, so nobody else can change it from now on. Only then is it safe to
  // compare the stored text with `expectedText`. If they differ, the stored text is written back.
  std::optional<std::string> currentText = Write(object, text) ? ReadObjectText(infobase, id) : std::nullopt;
  if (currentText && currentText != expectedText &&
      !(CheckManagerResult(Tav_SeekObject(object, 0, 0, nullptr)) &&
        CheckManagerResult(Tav_SetObjectSize(object, 0)) && Write(object, *currentText)))
    currentText.reset();
  return CheckManagerResult(Tav_CloseObject(object)) ? currentText : std::nullopt;
}

// Loads the changes that other users have saved. Any attempt to change the infobase does this, so this
// function tries to create an object whose name already exists. This normally fails, and therefore doesn't
// lock anything. Tav_RefreshInfobase isn't used because it would also clear the undo steps in all windows.
void LoadChangesByOthers(tagTAV* infobase, const tagTAVID& object) {
  char className[TAV_NAME_SIZE] = "", name[TAV_NAME_SIZE] = "";
  Tav_GetObjectClassA(infobase, &object, className);
  Tav_GetObjectNameA(infobase, &object, name);
  tagTAVOBJECT* made = nullptr;
  if (Tav_CreateObjectA(infobase, className, name, TAVOBJECT_WRITE, nullptr, nullptr, &made) != TAV_OK)
    return;
  Tav_CloseObject(made);  // only created if another user has deleted the object
  Tav_DestroyObjectA(infobase, className, name);
}

}  // namespace

std::optional<std::string> ReadObjectText(tagTAV* infobase, const tagTAVID& id) {
  tagTAVOBJECT* object = nullptr;
  if (!CheckManagerResult(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &object))) return std::nullopt;
  std::string text;
  const bool isWhole = ReadObjectInChunks(object, [&](std::string_view chunk, uint32_t) {
    text += chunk;
    return true;
  });
  Tav_CloseObject(object);
  return isWhole ? std::optional(std::move(text)) : std::nullopt;
}

bool ReplaceObjectText(ZWND owner, const char* title, tagTAV* infobase, const tagTAVID& object,
                       std::string& oldText, const std::string& newText) {
  for (;;) {
    // The text is read without locking it, so that nothing remains locked if the user answers No.
    LoadChangesByOthers(infobase, object);
    std::optional<std::string> currentText = ReadObjectText(infobase, object);
    if (currentText == oldText) currentText = ReplaceIfUnchanged(infobase, object, oldText, newText);
    if (!currentText) return false;
    if (currentText == oldText) return oldText = newText, true;
    const int answer = desk::Dlg_MessageBox(owner, uikit::FormatResourceString(msg::kReplaceNewerText), title,
                                            desk::kBoxYesNo | desk::kIconWarning);
    if (answer != desk::kIdYes) return uikit::Brevio_SetError({}), false;
    oldText = std::move(*currentText);
  }
}

}  // namespace dialogs
