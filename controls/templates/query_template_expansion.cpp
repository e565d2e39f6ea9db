#include "controls/templates/query_template_expansion.h"

#include <map>
#include <set>
#include <vector>

#include "common/ascii_case.h"
#include "controls/templates/control_kinds.h"

namespace templates {
namespace {

struct Directive {
  char letter;
  int id;  // greater than kNoId if the number in the text is too large for a control
};

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

std::optional<Directive> TakeDirective(std::string_view& text) {
  if (text.size() < 3 || text[0] != '#' || !IsDigit(text[2])) return {};
  const char letter = common::ToAsciiLower(text[1]);
  if (letter != 'e' && letter != 'r') return {};
  int number = 0;
  for (text.remove_prefix(2); !text.empty() && IsDigit(text.front()); text.remove_prefix(1))
    number = std::min<int>(number * 10 + text.front() - '0', kNoId);
  return Directive{letter, number + kDirectiveOffset};
}

// Reports whether the rest of a template, which follows the #Rn of this control, belongs to the control. If
// it contains the control's text, the range could also end before any words that follow the text or its
// brackets, as in "#R2[Field City:#E2] draft".
bool IsRestOfRange(std::string_view text, int id) {
  int depth = 0;  // number of open brackets
  bool hasText = false;
  while (!text.empty()) {
    if (const std::optional<Directive> directive = TakeDirective(text)) {
      if (directive->id != id) return false;
      hasText = true;
      continue;
    }
    const char c = text.front();
    text.remove_prefix(1);
    if (hasText && depth == 0 && c != ' ') return false;
    depth += (c == '[' || c == '(') - (c == ']' || c == ')');
  }
  return true;
}

}  // namespace

QueryTemplateExpansion ExpandTemplate(std::string_view text,
                                      const std::function<ControlValue(int id)>& getValue, int editedId) {
  std::map<int, ControlValue> values;
  const auto value = [&](int id) -> const ControlValue& {
    const auto [known, isNew] = values.try_emplace(id);
    return isNew ? known->second = getValue(id) : known->second;
  };
  const auto hidesRegion = [&](int id) {
    if (id == editedId) return false;
    return IsField(id) ? value(id).text.find_first_not_of(' ') == std::string::npos
                       : (IsCheckBox(id) || IsRadioButton(id)) && !value(id).isChecked;
  };
  QueryTemplateExpansion expansion;
  std::set<int> hidingIds;
  while (!text.empty() && expansion.query.size() < kMaxExpansion) {
    const std::optional<Directive> directive = TakeDirective(text);
    if (!directive) {
      if (hidingIds.empty()) expansion.query += text.front();
      text.remove_prefix(1);
    } else if (directive->letter == 'r') {
      if (!hidingIds.erase(directive->id) && hidesRegion(directive->id)) hidingIds.insert(directive->id);
    } else if (hidingIds.empty() && directive->id < kNoId) {
      if (directive->id == editedId && !expansion.editedStart) expansion.editedStart = expansion.query.size();
      expansion.query += value(directive->id).text;
    }
  }
  return expansion;
}

std::optional<int> FindRangeWithoutEnd(std::string_view text) {
  std::vector<int> open;
  std::string_view rest;  // the text after the last #Rn that began a range; if the range ended, this text
                          // contains its end
  while (!text.empty()) {
    const std::optional<Directive> directive = TakeDirective(text);
    if (!directive) text.remove_prefix(1);
    if (directive && directive->letter == 'r' && std::erase(open, directive->id) == 0) {
      open.push_back(directive->id);
      rest = text;
    }
  }
  if (open.empty() || (open.size() == 1 && IsRestOfRange(rest, open[0]))) return std::nullopt;
  return open.front() - kDirectiveOffset;
}

}  // namespace templates
