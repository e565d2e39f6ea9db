// Describes custom windows to screen readers. The functions that describe them are only called while a screen
// reader is running.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/desk/font.h"
#include "platform/desk/style.h"
#include "platform/desk/types.h"

namespace desk {

enum class AccessRole { kPane, kDocument, kList, kTree, kTabs, kPicture, kToolBar };

// A visible line in a list or tree, or a tab.
struct AccessItem {
  std::string name;
  ZRECT rect;  // in the client area
  std::optional<bool> expanded;
  std::optional<Check> check;
  // Identifies the line, even if its position changes. If several lines have the same ID, they are
  // distinguished by their order.
  uint64_t id = 0;
};

// A section of the text in which all characters have the same font and colors. It starts where the previous
// section ends.
struct AccessRun {
  int32_t end = 0;
  FontSpec font;  // size in points
  ZCOLOR color = kNoColor;
  ZCOLOR backgroundColor = kNoColor;

  bool operator==(const AccessRun&) const = default;
};

struct AccessInfo {
  AccessRole role = AccessRole::kPane;
  std::string name;  // if empty, screen readers use the label that belongs to this window in the dialog

  // Only for documents. `text` is the visible part of the document, plus some text before and after it.
  // Paragraphs are separated by line feeds. All positions are offsets in this text, so they change when
  // `text` starts at a different position in the document.
  std::string text;
  // A number that must change whenever `text` becomes a different part of the document, for example after
  // scrolling, but not when the user edits this part.
  uint64_t partId = 0;
  // A number that must change whenever the user edits the text. The changes are then announced, unless
  // `partId` has changed too.
  uint64_t editCount = 0;
  std::vector<int32_t> lines;   // the start of each line; if empty, each paragraph is a line
  std::vector<AccessRun> runs;  // in the order of the text; text after the last one has no attributes
  int32_t caret = 0;
  int32_t anchor = 0;  // where the selection started; its other end is at the caret
  bool readOnly = true;

  // Only for lists, trees and tabs.
  std::vector<AccessItem> items;
  int32_t current = -1;
};

// Functions that screen readers use to control a document. Offsets refer to the text in the last description.
struct AccessActions {
  std::function<void(int32_t offset)> moveCaretTo;
  // Returns the area that a character occupies in the client area, or an empty rectangle if the character
  // isn't visible.
  std::function<ZRECT(int32_t offset)> getCharacterRect;
};

// `getInfo` is called whenever a screen reader needs a description. If it returns nothing, the last
// description remains valid.
DESK_EXPORT void Access_SetDescriber(ZWND window, std::function<std::optional<AccessInfo>()> getInfo,
                                     AccessActions actions = {});
// Must be called whenever the description may have changed. Informs the screen reader about all differences.
// If no screen reader is running, the call takes almost no time.
DESK_EXPORT void Access_NotifyInfoChanged(ZWND window);
// Makes screen readers read out a message. Use this for information that they can't get from the focus or the
// caret.
DESK_EXPORT void Access_Announce(ZWND window, const std::string& text);

}  // namespace desk
