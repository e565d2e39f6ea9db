// The rules of a page's STYLE elements, as far as they are about characters.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "filters/kit/formats.h"

namespace html {

// The first of the faces that a FONT or a rule lists; the others tell its kind.
void SetFontFace(std::string_view faces, flt::CFltChar* format);
void SetFixedFontFace(std::string_view face, flt::CFltChar* format);

class StyleSheet {
 public:
  // "selectors { declarations }"
  void AddStyle(std::string_view rule);

  // Each gives the format of the first rule that fits, or null.
  const flt::CFltChar* FindTag(std::string_view tag) const;
  // A rule for the class alone fits too. The tag may be empty.
  const flt::CFltChar* FindClass(std::string_view tag, std::string_view name) const;

 private:
  struct Style {
    size_t order;
    flt::CFltChar format;
  };
  const Style* Find(const std::string& selector) const;

  // Under "tag", ".class" and "tag.class", in lower case.
  std::unordered_map<std::string, Style> styles_;
};

}  // namespace html
