// Creates a query from the text of a query template and the contents of its controls. The text refers to the
// control with the ID n + 99 in two ways:
//
//   #En          is replaced with the text of the control
//   #Rn ... #Rn  is left out if the control is empty or not checked
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace templates {

constexpr int kDirectiveOffset = 99;
// Maximum length of a query. A query that reaches it is incomplete and can't be used.
constexpr size_t kMaxExpansion = 1 << 18;

// The contents of a control. If the control doesn't exist, it counts as empty and not checked.
struct ControlValue {
  std::string text;
  bool isChecked = false;
};

struct QueryTemplateExpansion {
  std::string query;
  std::optional<size_t> editedStart;  // position of the edited control's text in `query`
};

// `editedId` is the ID of the field that the user is editing, or 0 for none. The parts of the template that
// are enclosed in this field's #Rn variables are kept, even if the field is empty.
QueryTemplateExpansion ExpandTemplate(std::string_view text,
                                      const std::function<ControlValue(int id)>& getValue, int editedId = 0);

// Returns the n of the first #Rn ... #Rn whose end is missing, or nullopt if there is none. Everything after
// such an #Rn is left out if the control is empty. If it all belongs to the control anyway, the end isn't
// missing.
std::optional<int> FindRangeWithoutEnd(std::string_view text);

}  // namespace templates
