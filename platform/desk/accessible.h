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

// A visible line of a list or tree, or a tab.
struct AccessItem {
  std::string name;
  ZRECT rect;  // in the client area
  std::optional<bool> expanded;
  std::optional<Check> check;
  // Identifies the line, even if its position changes. Lines with the same ID are distinguished by their
  // order.
  uint64_t id = 0;
};

// A part of a text in which all characters have the same font and colors. It starts where the previous part
// ends.
struct AccessRun {
  int32_t end = 0;
  FontSpec font;  // size in points
  ZCOLOR color = kNoColor;
  ZCOLOR backgroundColor = kNoColor;

  bool operator==(const AccessRun&) const = default;
};

struct AccessInfo {
  AccessRole role = AccessRole::kPane;
  std::string name;  // if empty, the text of the window's label in its dialog

  // Only for documents. `text` is the visible part of the document with some text before and after it, and
  // with "\n" between paragraphs. Positions are offsets in this text. As long as the text starts at the same
  // position of the document, each character keeps its offset.
  std::string text;
  // A number that must be different whenever the text starts or ends at another position of the document.
  uint64_t partId = 0;
  // A number that must be different after the user has edited the text. The changes are announced, unless
  // `partId` has changed too.
  uint64_t editCount = 0;
  std::vector<int32_t> lines;   // the start of each line; if empty, each paragraph is a line
  std::vector<AccessRun> runs;  // can end before the end of the text
  int32_t caret = 0;
  int32_t anchor = 0;  // the other end of the selection
  bool readOnly = true;

  // Only for lists, trees and tabs.
  std::vector<AccessItem> items;
  int32_t current = -1;
};

// Functions that screen readers use to control a document. Offsets refer to the text in the last description.
struct AccessActions {
  std::function<void(int32_t offset)> moveCaretTo;
  // Returns the position of a character in the client area. Returns an empty rectangle if the character isn't
  // visible.
  std::function<ZRECT(int32_t offset)> getCharacterRect;
};

// `getInfo` is called whenever a screen reader needs a description. If it returns nothing, the last
// description remains valid.
DESK_EXPORT void Access_SetDescriber(ZWND window, std::function<std::optional<AccessInfo>()> getInfo,
                                     AccessActions actions = {});
// Must be called whenever the description may have changed. Announces all differences. If no screen reader is
// running, this takes no time.
DESK_EXPORT void Access_NotifyInfoChanged(ZWND window);
// Makes screen readers read out a text. This is for information that they can't get from the focus or the
// caret.
DESK_EXPORT void Access_Announce(ZWND window, const std::string& text);

}  // namespace desk
