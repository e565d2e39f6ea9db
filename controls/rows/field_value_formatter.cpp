/*
 * Parses a field's text and renders it again as the field's picture demands, with functions looked
 * up by name in the language module. `FormatValue` loads the module on its first call, gets the
 * field's definition from the cache in `GetFieldInfo` and passes both to a `Rendering`, which
 * chooses the functions by type. If a step fails, the caller gets the original text back.
 */
#include "controls/rows/field_value_formatter.h"

#include <algorithm>
#include <limits>

namespace controls {
namespace {

enum FieldType : uint32_t { kInteger = 2, kDecimal = 3, kDate = 4, kTime = 5 };
constexpr size_t kMaxValueLength = 128;

// Parses a text and formats its value, using the functions of the language module. The member functions
// return true if they have written the result to `output`.
struct Rendering {
  const uikit::NLSINS& module;
  const char* text;
  uint32_t length, flags, picture;
  uint32_t start = 0, matched = 0;
  char output[kMaxValueLength + 1] = "";

  // Formats a date or a time. Both consist of three numbers, so the language module has functions with the
  // same parameters for them.
  bool FormatDateOrTime(const char* parseName, const char* renderName, bool isFirstPartRequired) {
    auto* parse = module.Find<NL_ParseDate_Func>(parseName);
    auto* render = module.Find<NL_RenderDate_Func>(renderName);
    if (!parse || !render) return false;
    int32_t parts[3] = {};
    parse(text, length, flags, &parts[0], &parts[1], &parts[2], &start, &matched);
    // A first part of 0 means that there is no valid date, but it is accepted in a time.
    if (matched == 0 || (isFirstPartRequired && parts[0] == 0)) return false;
    render(parts[0], parts[1], parts[2], picture, output, sizeof output);
    return true;
  }

  bool FormatInteger() {
    auto* parse = module.Find<NL_ParseLong_Func>("NL_ParseLong");
    auto* render = module.Find<NL_RenderLong_Func>("NL_RenderLong");
    // Starts as the marker for no number, so a missing function ends at the same test as unparsed
    // text, and `render` isn't called through a null pointer.
    int32_t value = NL_NO_LONG;
    if (parse && render) parse(text, length, flags, &value, &start, &matched);
    if (value == NL_NO_LONG) return false;
    render(value, picture, output, sizeof output);
    return true;
  }

  bool FormatDecimal() {
    // This is the most negative finite double; `min()` would be a tiny positive number.
    constexpr double kNoNumber = std::numeric_limits<double>::lowest();
    auto* parse = module.Find<NL_ParseDouble_Func>("NL_ParseDouble");
    auto* render = module.Find<NL_RenderDouble_Func>("NL_RenderDouble");
    double value = kNoNumber;
    uint32_t decimals = 0;
    if (parse && render) parse(text, length, flags, &value, &start, &matched, &decimals);
    if (value == kNoNumber) return false;
    render(value, picture, output, sizeof output);
    return true;
  }

  bool Render(uint32_t type) {
    switch (type) {
      case kInteger:
        return FormatInteger();
      case kDecimal:
        return FormatDecimal();
      case kDate:
        return FormatDateOrTime("NL_ParseDate", "NL_RenderDate", true);
      case kTime:
        return FormatDateOrTime("NL_ParseTime", "NL_RenderTime", false);
      default:
        return false;
    }
  }
};

}  // namespace

const FieldValueFormatter::Field& FieldValueFormatter::GetFieldInfo(const tagTAVID& id) {
  // The entry is created before the manager is asked, so failed lookups are cached too.
  const auto [entry, isNew] = fields_.try_emplace(id);
  Field& field = entry->second;
  if (!isNew) return field;
  tagTAVCHARA format;
  TAV_INIT(format);
  if (Tav_GetFieldType(infobase_, &id, &field.type) != TAV_OK ||
      Tav_ReadFieldA(infobase_, &id, &format, &field.picture) != TAV_OK ||
      Tav_GetFieldIndexOptions(infobase_, &id, &field.indexOptions) != TAV_OK) {
    // An earlier call may have filled in some members. Type 0 makes `Render` return false, so the
    // text stays unchanged.
    field = {};
  }
  return field;
}

std::string FieldValueFormatter::FormatValue(const tagTAVID& id, const std::string& text) {
  // `emplace` fills the optional even if loading fails, so the module is requested only once.
  if (!language_) uikit::NlsMgr_LoadLanguageModule(infobase_, &language_.emplace());
  if (!*language_) return text;
  const Field& field = GetFieldInfo(id);
  uint32_t flags = NL_COMPLETE | NL_FROM_START;
  if (field.type == kDate && (field.indexOptions & TAVFIELD_YEARS_2000)) flags |= NL_YEARS_FROM_2000;
  Rendering rendering{**language_, text.c_str(),
                      static_cast<uint32_t>(std::min(text.size(), kMaxValueLength)), flags, field.picture};
  // An empty result also falls back to the original text.
  return rendering.Render(field.type) && rendering.output[0] ? rendering.output : text;
}

}  // namespace controls
