// What an own window tells screen readers. It is asked only while one listens.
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

// A line in view, or a tab.
struct AccessItem {
  std::string name;
  ZRECT rect;  // in the client area
  std::optional<bool> expanded;
  std::optional<Check> check;
  // It keeps this wherever it stands. Those with the same are told apart by their order.
  uint64_t id = 0;
};

// Characters that look alike, from where those before end.
struct AccessRun {
  int32_t end = 0;
  FontSpec font;  // in points
  ZCOLOR color = kNoColor;
  ZCOLOR backgroundColor = kNoColor;

  bool operator==(const AccessRun&) const = default;
};

struct AccessInfo {
  AccessRole role = AccessRole::kPane;
  std::string name;  // when empty, that of its label in a dialog

  // A document: the text around the view with "\n" between paragraphs, and offsets into it. While its
  // beginning stays the same, so does the place of a character.
  std::string text;
  uint64_t partId = 0;  // another number when it begins or ends elsewhere
  // Another number when the user has changed the text. That is announced while the part is the same.
  uint64_t editCount = 0;
  std::vector<int32_t> lines;   // where each begins; when empty, lines are paragraphs
  std::vector<AccessRun> runs;  // may end before the text does
  int32_t caret = 0;
  int32_t anchor = 0;  // the other end of the selection
  bool readOnly = true;

  // A list, a tree or tabs.
  std::vector<AccessItem> items;
  int32_t current = -1;
};

// What screen readers do with a document. Offsets are those of the last description.
struct AccessActions {
  std::function<void(int32_t offset)> moveCaret;
  std::function<ZRECT(int32_t offset)>
      getCharacterRect;  // a character's in the client area; empty when out of view
};

// Without an answer the last one holds.
DESK_EXPORT void Access_SetDescriber(ZWND window, std::function<std::optional<AccessInfo>()> describe,
                                     AccessActions actions = {});
// Call it whenever any of that may have changed: what differs is announced. It costs nothing when nobody
// listens.
DESK_EXPORT void Access_NotifyChanged(ZWND window);
// Has something spoken that neither the focus nor the caret tells.
DESK_EXPORT void Access_Announce(ZWND window, const std::string& text);

}  // namespace desk
