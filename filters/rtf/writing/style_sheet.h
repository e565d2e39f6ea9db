// Levels and paragraph styles become RTF's paragraph styles; character styles, fields, highlighters and the
// styles of links its character styles. All share one run of numbers and one set of names.
#pragma once

#include <deque>
#include <map>
#include <set>

#include "filters/kit/blocks.h"
#include "filters/rtf/writing/formats.h"

namespace rtf {

enum class StyleKind { kLevel, kParagraph, kCharacter, kField, kPen, kLink };

constexpr size_t kBodyText = 9;  // the outline number of what is no heading

struct Style {
  size_t number;
  StyleKind kind;
  std::string name;  // in the style sheet
  flt::CFltChar characters;
  flt::CFltPara paragraph;
  size_t outlineNumber = kBodyText;
};

// Its styles stay where they are.
class StyleSheet {
 public:
  StyleSheet();

  // The first definition holds, but for the normal level, whose name may be empty.
  void DefineStyle(StyleKind kind, std::string_view name, const tagFLTCHARPARADEF& definition);
  // Null when there is none.
  const Style* Find(StyleKind kind, std::string_view name) const;
  const Style& Normal() const { return styles_.front(); }

  void Write(Section& out, FormatWriter& formats) const;

 private:
  Style& Add(StyleKind kind, std::string name);

  std::deque<Style> styles_;
  size_t levelCount_ = 0;  // without the normal one
  std::map<std::pair<StyleKind, std::string>, const Style*> byName_;
  std::set<std::string> usedNames_;
};

}  // namespace rtf
