// From a template's text and what is filled in to a query. The control with the number n + 99 is named by
//
//   #En          which stands for its text
//   #Rn ... #Rn  which is left out unless it has a text or is checked
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace templates {

constexpr int kDirectiveOffset = 99;
// A query that has reached this length goes no further, and is of no use.
constexpr size_t kMaxExpansion = 1 << 18;

// Empty and unchecked for a control that is not there.
struct ControlValue {
  std::string text;
  bool isChecked = false;
};

struct Expansion {
  std::string query;
  std::optional<size_t> editedStart;  // where the text of the edited control begins
};

// The regions of the `edited` control stay, as if it had a text; 0 is none.
Expansion ExpandTemplate(std::string_view text, const std::function<ControlValue(int id)>& getValue,
                         int editedId = 0);

}  // namespace templates
