// The record of an open popup. What answers false has set the current error.
#pragma once

#include "common/link_data.h"
#include "dialogs/links/popup_size.h"
#include "reader/view/navigation.h"

namespace reader {

struct tagPOPUP {
  ZWND window = nullptr, document = nullptr;
  ZWND view = nullptr;
  ZWND covered = nullptr;  // the older popup, or the area of all views, which takes no input meanwhile

  // The document that has the link, and where. Its caret may be anywhere by the time the popup is saved.
  ZWND source = nullptr;
  tagDOCUMENTVIEWPOS sourcePosition{};

  PopupKind kind = kNotePopup;
  LinkCopy link;
  common::LinkData data;
  std::optional<tagTAVID> style;   // none for a note
  tagTAVBINDER* binder = nullptr;  // of an end note

  std::string caption;
  bool isCaptionChanged = false;
  bool isUnsaved = false;  // the text was taken out of the window, which forgets its changes then
  bool isClosing = false;
  dialogs::PopupSize storedSize;
  ZSIZE openedSize;  // in pixels: the screen may not have had room for the stored one

  struct Click {
    LinkCopy link;
    ZRECT place;
    bool isNote = false;
  };
  std::optional<Click> pending;
};

// "Note" and so on.
const char* GetKindText(PopupKind kind);

// Gives the document its text, and the record its caption and stored size.
bool LoadContent(tagPOPUP& popup);
// Asks about what was changed and writes it back. It shows its failures itself.
bool CanClose(tagPOPUP& popup);

}  // namespace reader
