// The character format of a page's text. Simple elements switch one attribute of it; FONT, BIG, SMALL, TITLE,
// BODY and styles push a whole format on a stack, and their end tags put back what lies below.
#pragma once

#include <vector>

#include "filters/html/syntax/tokenizer.h"
#include "filters/html/text/style_sheet.h"
#include "filters/html/text/text_flow.h"

namespace html {

class CharacterFormats {
 public:
  CharacterFormats(TextFlow& flow, const std::string& fixedFont) : flow_(flow), fixedFont_(fixedFont) {}

  // Any start or end tag; most say nothing about characters.
  void HandleTag(const Token& tag);
  void AddStyle(std::string_view rule) { styles_.AddStyle(rule); }

  void PushSize(int32_t size);
  void Pop();
  // All that is preformatted has the fixed font.
  void SetPreformatted(bool isPreformatted);

  // Until the format changes or this is called with 0, the font is of that character set.
  void UseCharacterSet(uint8_t characterSet);

  const flt::CFltChar& Get() const { return current_; }
  void Set(const flt::CFltChar& format);

 private:
  struct FONT_INFO {
    flt::CFltChar format;
    std::optional<int32_t> relativeSize;  // what lies above does not inherit it
  };

  flt::CFltChar GetAttributes(Element element) const;
  void BeginFont(const Token& tag);
  void BeginBody(const Token& tag);
  const flt::CFltChar* FindHeadingStyle(const Token& tag) const;
  void HandleSpan(const Token& tag);
  bool ApplyStyle(const flt::CFltChar* style);
  void Push(const FONT_INFO& entry);
  void Add(const flt::CFltChar& attributes);
  flt::CFltChar GetStacked() const;
  int32_t GetStackedSize() const;  // without a relative one

  TextFlow& flow_;
  const std::string& fixedFont_;
  flt::CFltChar current_;
  std::vector<FONT_INFO> fonts_{1};
  StyleSheet styles_;
  std::vector<bool> spans_;  // whether each has pushed a style
  bool hasHeadingStyle_ = false, isInHeading_ = false, isPreformatted_ = false;
};

}  // namespace html
