// The dialogs that choose what a link leads to. They change their arguments only when they are accepted, and
// show their failures themselves. A `font`, in which names are shown, may be null.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace dialogs {

struct JumpTarget {
  tagTAVID destination{};
  std::string name;
  tagTAVID infobase{};  // none: the link's own
  std::string locator;
};
bool JumpLinkDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, JumpTarget* target);
// Adds a destination, unless `*destination` is one already.
bool JumpDestDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* destination);

enum NamedPopupChoice : int32_t {
  kNamedPopupFailed = -1,
  kNoNamedPopup,
  kNewNamedPopup,
  kExistingNamedPopup
};
// With `listOnly` no new name can be typed.
NamedPopupChoice NamedPopupDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* popup,
                                  bool listOnly);

bool Data_LinkDialog(ZWND owner, tagTAV* infobase, tagTAVID* object);

bool CommandLinkDialog(ZWND owner, std::string* command);
// `size` counts a zero byte behind the text.
bool ProgramLinkDialog(ZWND owner, std::string* commandLine, size_t maxSize);
bool WebLinkDialog(ZWND owner, std::string* address);

}  // namespace dialogs
