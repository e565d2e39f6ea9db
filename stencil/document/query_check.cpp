#include "stencil/document/query_check.h"

#include <algorithm>

#include "common/message.h"
#include "controls/queries.h"
#include "controls/templates/control_kinds.h"
#include "controls/templates/expansion.h"
#include "stencil/resources/texts.enu.h"
#include "uikit/base/locale_resources.h"

namespace stencil {
namespace {

using namespace templates;

// Stands for the text that readers type into the edit boxes. It is valid in any edit box, because it can be a
// word, a name, a value or a distance.
constexpr char kTypedText[] = "1";

struct RadioButton {
  int id;
  size_t group;
  bool isFirst;
};

// Returns the radio buttons with their groups. Consecutive radio buttons belong to the same group, in which
// only one of them can be selected.
std::vector<RadioButton> FindRadioButtons(const std::vector<CDlgItem>& items) {
  std::vector<RadioButton> buttons;
  size_t group = 0;
  bool isInGroup = false;
  for (const CDlgItem& item : items) {
    const bool isFirst = !std::exchange(isInGroup, IsRadioButton(item.id));
    if (isInGroup) buttons.push_back({item.id, group += isFirst, isFirst});
  }
  return buttons;
}

std::string FindTranslationError(const std::string& query) {
  for (size_t size = kMaxEncodedText;; size *= 2) {
    std::string translated(size, '\0');
    const int32_t result = Query_TranslateA(query.c_str(), translated.data(), static_cast<uint32_t>(size), 0);
    if (result == QUERY_OK) return {};
    if (result != QUERY_BUFFER_TOO_SMALL) return ZrCtrl_GetErrorA();
  }
}

}  // namespace

std::string FindQueryError(const TemplateFile& file) {
  if (const std::optional<int> range = FindRangeWithoutEnd(file.query))
    return common::FormatPrintf(uikit::FastString(msg::kRangeWithoutEnd), {*range, *range});

  // Returns the error in the query that results if the reader selects this radio button and, in each of the
  // other groups, the first one.
  const std::vector<RadioButton> buttons = FindRadioButtons(file.items);
  const auto findError = [&](const RadioButton& selected) {
    const auto getValue = [&](int id) -> ControlValue {
      if (std::ranges::find(file.items, id, &CDlgItem::id) == file.items.end()) return {};
      const auto button = std::ranges::find(buttons, id, &RadioButton::id);
      return {kTypedText, button == buttons.end() || id == selected.id ||
                              (button->isFirst && button->group != selected.group)};
    };
    const std::string query = ExpandTemplate(file.query, getValue).query;
    return query.find_first_not_of(' ') != query.npos ? FindTranslationError(query)
                                                      : uikit::FastString(msg::kQueryStaysEmpty);
  };
  std::string error = findError({});
  for (const RadioButton& button : buttons)
    if (error.empty()) error = findError(button);
  return error;
}

}  // namespace stencil
