/*
 * Stores the character formats of style rules and looks them up by tag and class. AddStyle reads
 * the declarations of a rule once and stores the same format under each of its selectors. A stored
 * format is never replaced, so the first rule for a selector counts. The functions that set font
 * faces also serve formats that don't come from style rules.
 */
#include "filters/html/text/css_rules.h"

#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/page_encoding.h"
#include "filters/html/text/attribute_values.h"

namespace html {
namespace {

using common::EqualIgnoringAsciiCase;
using common::ToAsciiLower;

constexpr size_t kMaxRule = 253;
constexpr int32_t kScriptOffset = 60;  // twips by which superscripts are raised and subscripts are lowered
enum Family : uint8_t { kUnknownFamily, kRoman, kSwiss, kModern, kScript, kDecorative };

// Returns twips: "12pt" gives 240, the same as "medium". A size of 0 points counts as no size, so
// the rule leaves the size alone.
std::optional<uint32_t> ReadFontSize(const std::string& value) {
  if (ToAsciiLower(value).find("pt") != value.npos) {
    const int32_t size = ClampMeasure(int64_t{ReadNumber(value)} * kTwipsPerPoint);
    return size ? std::optional(size) : std::nullopt;
  }
  return ReadKeyword(value, {{"xx-large", 420},
                             {"x-large", 340},
                             {"large", 280},
                             {"medium", 240},
                             {"small", 200},
                             {"x-small", 180},
                             {"xx-small", 160}});
}

void Declare(std::string_view property, const std::string& value, flt::CFltChar* format) {
  if (property == "font-weight" && EqualIgnoringAsciiCase(value, "bold")) format->setBold(1);
  if (property == "font-style" && EqualIgnoringAsciiCase(value, "italic")) format->setItalic(1);
  if (const auto size = property == "font-size" ? ReadFontSize(value) : std::nullopt)
    format->setPoints(*size);
  if (property == "vertical-align" && EqualIgnoringAsciiCase(value, "super"))
    format->setOffset(-kScriptOffset);
  if (property == "vertical-align" && EqualIgnoringAsciiCase(value, "sub")) format->setOffset(kScriptOffset);
  if (property == "text-decoration" && EqualIgnoringAsciiCase(value, "line-through")) format->setStrikeout(1);
  if (const auto color = ReadColor(value)) {
    if (property == "color") format->setFgColorRaw(*color);
    if (property == "background") format->setBgColorRaw(*color);
  }
}

flt::CFltChar ReadDeclarations(std::string_view text) {
  flt::CFltChar format;
  while (!text.empty()) {
    std::string_view declaration = TakeUntil(text, ";}");
    const std::string property = ToAsciiLower(Trim(TakeUntil(declaration, ":")));
    declaration = Trim(declaration);
    // Font names need the entire list, including spaces and commas. The other properties get only
    // the first word, so a background's color is found if it precedes the rest.
    if (property == "font-family") SetFontFace(declaration, &format);
    Declare(property, std::string(TakeUntil(declaration, ", ")), &format);
  }
  // Without a background in the rule, the text may appear on any color. The mask isn't changed, so
  // a rule without a text color still sets none.
  if (!(format.mask & TAVCHAR_BACKCOLOR)) format.textColor = EnsureContrast(format.textColor);
  return format;
}

// Returns the font family that a list of font names suggests. If the reader's computer lacks the font, it is
// replaced with a font of the same family.
uint8_t FamilyOf(const std::string& faces) {
  // The first match in this table wins, not the first font in the list. "sans" has to precede
  // "serif", because "sans-serif" contains both.
  constexpr std::pair<std::string_view, Family> kWords[] = {
      {"monospace", kModern},  {"courier", kModern}, {"consol", kModern},   {" mono", kModern},
      {"sans", kSwiss},        {"arial", kSwiss},    {"helvetica", kSwiss}, {"verdana", kSwiss},
      {"serif", kRoman},       {"times", kRoman},    {"georgia", kRoman},   {"cursive", kScript},
      {"fantasy", kDecorative}};
  for (const auto& [word, family] : kWords)
    if (faces.find(word) != faces.npos) return family;
  return kUnknownFamily;
}

}  // namespace

void SetFontFace(std::string_view faces, flt::CFltChar* format) {
  // Has to precede TakeUntil, which removes the first name from `faces`.
  const std::string known = ToAsciiLower(faces);
  const std::string face = ToInfobaseName(Trim(TakeUntil(faces, ","), " \t\"'"));
  if (!face.empty() && !EqualIgnoringAsciiCase(face, "inherit")) format->setFont(face, FamilyOf(known), 0);
}

void SetFixedFontFace(std::string_view face, flt::CFltChar* format) {
  if (!face.empty()) format->setFont(face, kModern, 0);
}

void CssRules::AddStyle(std::string_view rule) {
  if (rule.size() > kMaxRule || rule.find('{') == rule.npos) return;
  std::string_view selectors = TakeUntil(rule, "{");
  const flt::CFltChar format = ReadDeclarations(rule);
  while (!selectors.empty()) {
    // Spaces separate selectors just as commas do, so a rule for "div p" applies to DIV and to P.
    const std::string selector = ToAsciiLower(TakeUntil(selectors, " ,"));
    styles_.try_emplace(selector, Style{styles_.size(), format});
    // "h1.title" also becomes the format of "h1", unless that is already known.
    styles_.try_emplace(selector.substr(0, selector.find('.')), Style{styles_.size(), format});
  }
}

const CssRules::Style* CssRules::Find(const std::string& selector) const {
  const auto found = styles_.find(ToAsciiLower(selector));
  return found != styles_.end() ? &found->second : nullptr;
}

const flt::CFltChar* CssRules::FindTagFormat(std::string_view tag) const {
  const Style* style = Find(std::string(tag));
  return style ? &style->format : nullptr;
}

const flt::CFltChar* CssRules::FindClassFormat(std::string_view tag, std::string_view className) const {
  const std::string selector = '.' + std::string(className);
  const Style *any = Find(selector), *own = Find(std::string(tag) + selector);
  // The order of the rules decides, not how specific they are: an earlier ".note" wins over a
  // later "h1.note".
  const Style* first = any && (!own || any->order < own->order) ? any : own;
  return first ? &first->format : nullptr;
}

}  // namespace html
