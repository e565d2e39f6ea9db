// Keeps track of the character format of a page's text. Simple elements such as B change a single attribute.
// FONT, BIG, SMALL, TITLE, BODY and styles push a complete format onto a stack, and their end tags restore
// the previous format.
#pragma once

#include <vector>

#include "filters/html/syntax/tokenizer.h"
#include "filters/html/text/style_sheet.h"
#include "filters/html/text/text_flow.h"

namespace html {

class CharacterFormats {
 public:
  CharacterFormats(TextFlow& flow, const std::string& fixedFont) : flow_(flow), fixedFont_(fixedFont) {}

  // Changes the character format as required by a start or end tag. Most tags don't affect it.
  void HandleTag(const Token& tag);
  void AddStyle(std::string_view rule) { styles_.AddStyle(rule); }

  void PushFontSize(int32_t size);
  void Pop();
  // Call this at the start and end of preformatted text, which always uses the fixed-width font.
  void SetPreformatted(bool isPreformatted);

  // Switches to a font with this character set, or to superscripts or subscripts (see
  // `flt::ForeignCharacter`), until the format changes or the function is called with 0.
  void UseCharacterSet(uint8_t characterSet);

  const flt::CFltChar& Get() const { return current_; }
  void Set(const flt::CFltChar& format);

 private:
  struct FONT_INFO {
    flt::CFltChar format;
    // Set by a relative font size such as "+1", which nested elements don't inherit.
    std::optional<int32_t> relativeSize;
  };

  flt::CFltChar GetAttributes(Element element) const;
  void BeginFont(const Token& tag);
  void BeginBody(const Token& tag);
  const flt::CFltChar* FindHeadingStyle(const Token& tag) const;
  void HandleSpan(const Token& tag);
  bool ApplyStyle(const flt::CFltChar* style);
  void Push(const FONT_INFO& entry);
  void Add(const flt::CFltChar& attributes);
  flt::CFltChar GetStackedFormat() const;
  int32_t GetStackedFontSize() const;  // ignores relative sizes

  TextFlow& flow_;
  const std::string& fixedFont_;
  flt::CFltChar current_;
  std::vector<FONT_INFO> fonts_{1};
  StyleSheet styles_;
  std::vector<bool> spans_;  // for each open SPAN or DIV element, whether it has pushed a style
  bool hasHeadingStyle_ = false, isInHeading_ = false, isPreformatted_ = false;
};

}  // namespace html
