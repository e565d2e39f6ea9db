// Levels and paragraph styles are written as paragraph styles. Character styles, fields, highlighters and
// link styles are written as character styles. All of them are numbered consecutively, and their names are
// unique. LibreOffice ignores the case of these names.
#pragma once

#include <deque>
#include <map>
#include <set>

#include "filters/kit/blocks.h"
#include "filters/rtf/writing/formatting_writer.h"

namespace rtf {

enum class StyleKind { kLevel, kParagraph, kCharacter, kField, kPen, kLink };

constexpr size_t kBodyText = 9;  // the outline number of ordinary text

struct Style {
  size_t number;
  StyleKind kind;
  std::string name;  // unique name in the style sheet
  flt::CFltChar characters;
  flt::CFltPara paragraph;
  size_t outlineNumber = kBodyText;
};

// References to styles remain valid when others are added.
class StyleSheet {
 public:
  StyleSheet();

  // If a style is defined twice, the first definition is used. For the normal level, the last one is used.
  // The name of the normal level can be empty.
  void DefineStyle(StyleKind kind, std::string_view name, const tagFLTCHARPARADEF& definition);
  // Returns null if there is no such style.
  const Style* Find(StyleKind kind, std::string_view name) const;
  const Style& GetNormalStyle() const { return styles_.front(); }

  void Write(RtfTextBuffer& out, FormattingWriter& formats) const;

 private:
  Style& Add(StyleKind kind, std::string name);

  std::deque<Style> styles_;
  size_t levelCount_ = 0;  // not including the normal level
  std::map<std::pair<StyleKind, std::string>, const Style*> byName_;
  std::set<std::string> usedNames_;  // in lowercase
};

}  // namespace rtf
