// The data of an open popup. Functions that return false have set the current error.
#pragma once

#include "common/link_data.h"
#include "dialogs/links/popup_size.h"
#include "reader/view/link_navigation.h"

namespace reader {

struct tagPOPUP {
  ZWND window = nullptr, document = nullptr;
  ZWND view = nullptr;
  // The window that ignores input while this popup is open: the popup below this one, or the area with all
  // views.
  ZWND covered = nullptr;

  ZWND source = nullptr;  // the document that contains the link
  TextAnchor anchor;      // the text that gets the link when the popup is saved; see Popup_ExecuteLink

  PopupKind kind = kNotePopup;
  LinkCopy link;
  common::LinkData data;
  std::string objectText;          // text of a named popup when it was last read from its object
  std::optional<tagTAVID> style;   // empty for a note
  tagTAVBINDER* binder = nullptr;  // only for an end note

  std::string caption;
  std::optional<std::string> openedText;  // stored form of the text when the popup was opened
  bool isCaptionChanged = false;
  // Reading the text from the window resets the window's own flag for changes, so unsaved changes are
  // remembered here.
  bool isUnsaved = false;
  bool isClosing = false;
  bool isReadOnly = false;  // true if the text can't be changed, even if the view allows editing
  dialogs::PopupSize storedSize;
  // The size in pixels when the popup was opened. Smaller than `storedSize` if the screen was too small.
  ZSIZE openedSize;

  struct Click {
    LinkCopy link;
    ZRECT rect;
    uint32_t kind = DOCUMENT_CLICK_LINK;
  };
  std::optional<Click> pending;
};

// Reads stored text from memory.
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

// Returns the name for this kind of popup in the user's language, such as "Note".
const char* GetPopupKindName(PopupKind kind);

// Returns the document's text in its stored form, or nullopt after an error.
std::optional<std::string> GetDocumentTextForStorage(ZWND document);
// Loads the text into the document, and sets the caption and the stored size.
bool LoadPopupContent(tagPOPUP& popup);
// If the popup was changed, asks the user whether to save it, and saves it if the answer is Yes. Returns
// whether the popup can be closed. If saving fails, the user has already seen the error message.
bool CanClose(tagPOPUP& popup);

}  // namespace reader
