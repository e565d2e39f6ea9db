// The rules in the STYLE elements of a page. Only character formats are supported.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "filters/kit/character_and_paragraph_formats.h"

namespace html {

// Sets the font to the first one in `faces`, a list from a FONT element or a style rule. The entire list
// determines the font family, such as serif.
void SetFontFace(std::string_view faces, flt::CFltChar* format);
void SetFixedFontFace(std::string_view face, flt::CFltChar* format);

class CssRules {
 public:
  // `rule` has the form "selectors { declarations }".
  void AddStyle(std::string_view rule);

  // These functions return the format of the first matching rule, or null if there is none.
  const flt::CFltChar* FindTagFormat(std::string_view tag) const;
  // Finds rules for this class that specify either this tag or no tag. `tag` can be empty.
  const flt::CFltChar* FindClassFormat(std::string_view tag, std::string_view className) const;

 private:
  struct Style {
    size_t order;
    flt::CFltChar format;
  };
  const Style* Find(const std::string& selector) const;

  // The keys are "tag", ".class" and "tag.class" in lowercase.
  std::unordered_map<std::string, Style> styles_;
};

}  // namespace html
