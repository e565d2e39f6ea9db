#include "template_editor/document/template_query_check.h"

#include <algorithm>
#include <set>

#include "common/message.h"
#include "controls/queries.h"
#include "controls/templates/control_kinds.h"
#include "controls/templates/query_template_expansion.h"
#include "template_editor/resources/texts.enu.h"
#include "uikit/base/locale_resources.h"

namespace template_editor {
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

// Returns the number of elements without words, such as "[Field City:]" or "[Field City: '']". Such an
// element leaves out all records that don't contain the field. Also counts missing values, as in "[Field
// Date: >= '']", because readers would see an error message.
size_t CountEmptyElements(std::string_view query) {
  size_t count = 0;
  const auto countIf = [&](size_t end, std::string_view ignored, std::string_view expected) {
    const size_t last = query.substr(0, end).find_last_not_of(ignored);
    if (last != query.npos && expected.find(query[last]) != expected.npos) ++count;
  };
  for (size_t end = query.find(']'); end != query.npos; end = query.find(']', end + 1))
    countIf(end, " '", ":");
  for (size_t value = query.find("''"); value != query.npos; value = query.find("''", value + 2))
    countIf(value, " ", "<=>");
  return count;
}

std::string FindTranslationError(const std::string& query) {
  for (size_t size = kMaxEncodedText;; size *= 2) {
    std::string translated(size, '\0');
    const int32_t result = Query_TranslateA(query.c_str(), translated.data(), static_cast<uint32_t>(size), 0);
    if (result == QUERY_OK) return {};
    if (result != QUERY_BUFFER_TOO_SMALL) return ZrCtrl_GetErrorA();
  }
}

// Creates the queries that result when readers fill in the form. They select all check boxes, one radio
// button, and the first radio button in each of the other groups.
class FilledForm {
 public:
  explicit FilledForm(const QueryTemplateFile& file) : file_(file), buttons_(FindRadioButtons(file.items)) {}

  const std::vector<RadioButton>& GetRadioButtons() const { return buttons_; }

  // Returns the query if readers type text in all fields.
  std::string GetQuery(const RadioButton& selected) const { return ExpandWithAllFields(selected).query; }
  std::string GetQueryWithout(int field) const {
    return Expand({}, [&](int id) { return id != field; }).query;
  }
  std::string GetQueryWithOnly(int field, int otherField) const {
    return Expand({}, [&](int id) { return id == field || id == otherField; }).query;
  }

  // Returns the IDs of the fields whose text is part of the query.
  std::vector<int> GetFields() const {
    std::vector<int> fields;
    for (const CDlgItem& item : file_.items)
      if (IsField(item.id) && ExpandWithAllFields({}, item.id).editedStart) fields.push_back(item.id);
    return fields;
  }
  // Reports whether the text of a field is part of an element, as in "[Field City:#E2]".
  bool IsInElement(int field) const {
    const QueryTemplateExpansion expansion = ExpandWithAllFields({}, field);
    const std::string_view before =
        std::string_view(expansion.query).substr(0, expansion.editedStart.value_or(0));
    const size_t bracket = before.find_last_of("[]");
    return bracket != before.npos && before[bracket] == '[';
  }

 private:
  QueryTemplateExpansion ExpandWithAllFields(const RadioButton& selected, int editedField = 0) const {
    const auto isFilled = [](int) { return true; };
    return Expand(selected, isFilled, editedField);
  }
  template <typename IsFilled>
  QueryTemplateExpansion Expand(const RadioButton& selected, IsFilled isFilled, int editedField = 0) const {
    const auto getValue = [&](int id) -> ControlValue {
      if (std::ranges::find(file_.items, id, &CDlgItem::id) == file_.items.end()) return {};
      const auto button = std::ranges::find(buttons_, id, &RadioButton::id);
      return {isFilled(id) ? kTypedText : "", button == buttons_.end() || id == selected.id ||
                                                  (button->isFirst && button->group != selected.group)};
    };
    return ExpandTemplate(file_.query, getValue, editedField);
  }

  const QueryTemplateFile& file_;
  const std::vector<RadioButton> buttons_;
};

// Returns an error if the form has a field that the query doesn't use, or if the query uses a field that was
// deleted from the form.
std::string FindFieldMismatch(const QueryTemplateFile& file) {
  std::set<int> used, existing;
  const auto getValue = [&](int id) -> ControlValue {
    if (IsField(id)) used.insert(id);
    return {kTypedText, true};
  };
  ExpandTemplate(file.query, getValue);
  for (const CDlgItem& item : file.items)
    if (IsField(item.id)) existing.insert(item.id);

  const auto describe = [](uint32_t message, int id) {
    return common::FormatPrintf(uikit::FastString(message), {id - kDirectiveOffset});
  };
  for (const int id : existing)
    if (!used.contains(id)) return describe(msg::kFieldIsUnused, id);
  for (const int id : used)
    if (!existing.contains(id)) return describe(msg::kFieldIsMissing, id);
  return {};
}

// Returns the number of a field that readers can't leave empty, although they have filled in another one.
// Returns nullopt if there is none. Only checks fields whose text is part of an element, because a query can
// require other text, such as the words in "#E1"/5.
std::optional<int> FindRequiredField(const FilledForm& form) {
  const std::vector<int> fields = form.GetFields();
  if (fields.size() < 2) return std::nullopt;
  const size_t intended = CountEmptyElements(form.GetQuery({}));
  for (const int field : fields) {
    if (!form.IsInElement(field)) continue;
    const std::string query = form.GetQueryWithout(field);
    if (CountEmptyElements(query) > intended || !FindTranslationError(query).empty())
      return field - kDirectiveOffset;
  }
  // An element that contains several fields, such as the lowest and the highest price, can still be empty.
  for (const int filled : fields) {
    const size_t emptyCount = CountEmptyElements(form.GetQueryWithOnly(filled, filled));
    for (const int field : fields)
      if (CountEmptyElements(form.GetQueryWithOnly(filled, field)) < emptyCount)
        return field - kDirectiveOffset;
  }
  return std::nullopt;
}

}  // namespace

std::string FindQueryError(const QueryTemplateFile& file) {
  if (const std::optional<int> range = FindRangeWithoutEnd(file.query))
    return common::FormatPrintf(uikit::FastString(msg::kRangeWithoutEnd), {*range, *range});

  const FilledForm form(file);
  const auto findError = [&](const RadioButton& selected) {
    const std::string query = form.GetQuery(selected);
    return query.find_first_not_of(' ') != query.npos ? FindTranslationError(query)
                                                      : uikit::FastString(msg::kQueryStaysEmpty);
  };
  std::string error = findError({});
  for (const RadioButton& button : form.GetRadioButtons())
    if (error.empty()) error = findError(button);
  if (!error.empty()) return error;

  error = FindFieldMismatch(file);
  if (!error.empty()) return error;

  const std::optional<int> field = FindRequiredField(form);
  if (!field) return {};
  return common::FormatPrintf(uikit::FastString(msg::kFieldIsRequired),
                              {*field, *field, *field, *field, *field});
}

}  // namespace template_editor
