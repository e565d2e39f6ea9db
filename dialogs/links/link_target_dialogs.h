// Dialogs for choosing what a link leads to. They change their arguments only if the user clicks OK, and
// display error messages themselves. Names are shown in `font`, which may be null.
#pragma once

#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace dialogs {

struct JumpTarget {
  tagTAVID destination{};
  std::string name;
  tagTAVID infobase{};  // empty for the infobase that contains the link
  std::string locator;
};
bool JumpLinkDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, JumpTarget* target);
// Asks for a name, adds a jump destination with this name, and returns its ID in `*destination`. If
// `*destination` is already the ID of an existing destination, informs the user and doesn't add another one.
bool JumpDestDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* destination);

enum NamedPopupChoice : int32_t {
  kNamedPopupFailed = -1,
  kNoNamedPopup,
  kNewNamedPopup,
  kExistingNamedPopup
};
// If `listOnly` is set, the user can only choose an existing popup.
NamedPopupChoice NamedPopupDialog(ZWND owner, tagTAV* infobase, const desk::Font* font, tagTAVID* popup,
                                  bool listOnly);

bool Data_LinkDialog(ZWND owner, tagTAV* infobase, tagTAVID* object);

bool CommandLinkDialog(ZWND owner, std::string* command);
// `maxSize` includes a terminating zero byte.
bool ProgramLinkDialog(ZWND owner, std::string* commandLine, size_t maxSize);
// Adds "https://" to the address of a website if the user has left it out.
bool WebLinkDialog(ZWND owner, tagTAV* infobase, std::string* address);

}  // namespace dialogs
