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

  ZWND source = nullptr;  // the document that has the link
  TextAnchor anchor;      // see Popup_ExecuteLink

  PopupKind kind = kNotePopup;
  LinkCopy link;
  common::LinkData data;
  std::string objectText;          // what the object of a named popup held when it was read
  std::optional<tagTAVID> style;   // none for a note
  tagTAVBINDER* binder = nullptr;  // of an end note

  std::string caption;
  std::optional<std::string> openedText;  // as the document writes it
  bool isCaptionChanged = false;
  bool isUnsaved = false;  // the text was taken out of the window, which forgets its changes then
  bool isClosing = false;
  bool isReadOnly = false;  // whatever its view allows
  dialogs::PopupSize storedSize;
  ZSIZE openedSize;  // in pixels: the screen may not have had room for the stored one

  struct Click {
    LinkCopy link;
    ZRECT rect;
    uint32_t kind = DOCUMENT_CLICK_LINK;
  };
  std::optional<Click> pending;
};

// Stored text in memory.
struct TextReader : tagTAVREAD {
  explicit TextReader(std::string_view text) : tagTAVREAD{Popup_Read}, rest(text) {}
  static uint32_t Popup_Read(tagTAVREAD* self, void* buffer, uint32_t size) {
    std::string_view& rest = static_cast<TextReader*>(self)->rest;
    const size_t count = rest.copy(static_cast<char*>(buffer), size);
    rest.remove_prefix(count);
    return static_cast<uint32_t>(count);
  }

  std::string_view rest;
};

// "Note" and so on.
const char* GetKindText(PopupKind kind);

// The document's text as it is stored. None when it can't be written.
std::optional<std::string> GetStoredText(ZWND document);
// Gives the document its text, and the record its caption and stored size.
bool LoadContent(tagPOPUP& popup);
// Asks about what was changed and writes it back. It shows its failures itself.
bool CanClose(tagPOPUP& popup);

}  // namespace reader
