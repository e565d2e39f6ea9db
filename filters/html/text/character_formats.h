// Keeps track of the character format of a page's text. Simple elements such as B change a single attribute.
// FONT, BIG, SMALL, TITLE, BODY and styles push a complete format onto a stack, and their end tags restore
// the previous format.
#pragma once

#include <vector>

#include "filters/html/syntax/tokenizer.h"
#include "filters/html/text/buffered_text_writer.h"
#include "filters/html/text/css_rules.h"
#include "platform/symbol_fonts.h"

namespace html {

class CharacterFormats {
 public:
  CharacterFormats(BufferedTextWriter& flow, const std::string& fixedFont)
      : flow_(flow), fixedFont_(fixedFont) {}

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
  // If a style selects a symbol font, in which "m" stands for "µ", returns the text with these symbols, in
  // UTF-8. Otherwise, returns an empty string.
  std::string ConvertSymbols(std::string_view text) const;

  const flt::CFltChar& Get() const { return current_; }
  void Set(const flt::CFltChar& format);

 private:
  struct FONT_INFO {
    flt::CFltChar format;
    // Set by a relative font size such as "+1", which nested elements don't inherit.
    std::optional<int32_t> relativeSize;
  };

  // The state at the start tag of a SPAN or DIV element.
  struct Span {
    bool hasStyle = false;                 // whether the element has pushed a style
    std::optional<flt::CFltChar> outside;  // the format to restore; nullopt if the element doesn't change it
    platform::SignToUnicode outerSymbols;
  };

  flt::CFltChar GetAttributes(Element element) const;
  void BeginFont(const Token& tag);
  void BeginBody(const Token& tag);
  const flt::CFltChar* FindHeadingStyle(const Token& tag) const;
  void HandleSpan(const Token& tag);
  void EndSpan();
  void EndParagraphSpans(const Token& tag);
  flt::CFltChar ReadInlineStyle(std::string_view style);
  bool ApplyStyle(const flt::CFltChar* style);
  void Push(const FONT_INFO& entry);
  void Add(const flt::CFltChar& attributes);
  flt::CFltChar GetStackedFormat() const;
  int32_t GetStackedFontSize() const;  // ignores relative sizes

  BufferedTextWriter& flow_;
  const std::string& fixedFont_;
  flt::CFltChar current_;
  std::vector<FONT_INFO> fonts_{1};
  CssRules styles_;
  std::vector<Span> spans_;                    // the open SPAN and DIV elements
  std::optional<size_t> paragraphSpans_;       // size of `spans_` at the start of the open paragraph
  platform::SignToUnicode symbols_ = nullptr;  // set while a style selects a symbol font
  bool hasHeadingStyle_ = false, isInHeading_ = false, isPreformatted_ = false;
};

}  // namespace html
