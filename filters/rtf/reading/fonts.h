// The fonts of a document, and the text that its bytes stand for in each.
#pragma once

#include <map>
#include <string>

#include "filters/rtf/reading/tokenizer.h"
#include "platform/code_page.h"

namespace rtf::reading {

// The only control characters of decoded text.
constexpr char kTabByte = '\t', kLineEndByte = '\v';

// As a character format counts them. Further ones go by their Windows numbers.
enum : uint8_t { kOtherCharacters, kAnsiCharacters, kOemCharacters, kSymbolCharacters };

struct Font {
  std::string face;
  uint8_t family = 0;
  uint8_t characterSet = kAnsiCharacters;
  uint32_t codePage = 0;  // 0: the document's

  // Whether text in this font stays in its code page, whose letters Windows-1252 lacks.
  bool IsForeign() const { return characterSet > kSymbolCharacters; }
};

class Fonts {
 public:
  // Up to the closing brace of the table.
  void ReadTable(Tokenizer& tokens);
  // Takes the words that name the document's code page and default font; false for others.
  bool Apply(const Token& word);

  // The first of the table for a number that it lacks; null when it is empty.
  const Font* Find(int32_t number) const;
  const Font* FindFace(std::string_view face) const;
  // That of text without a font; null when there is none.
  const Font* Default() const { return Find(defaultFont_); }

  // Of a text token, in Windows-1252. A null font is the default one.
  std::string Decode(const Token& text, const Font* font);
  std::string DecodeCharacter(char32_t code);
  // How many characters have become question marks.
  size_t MissingCount() const { return missing_; }

 private:
  // For a font that keeps its code page.
  std::string ToForeign(const Token& text, uint32_t codePage);
  std::string DecodeBytes(std::string_view bytes, uint32_t codePage);
  std::string DecodeUnit(char32_t unit);
  std::string TakeLoneSurrogate();

  std::map<int32_t, Font> fonts_;
  const Font* first_ = nullptr;
  int32_t defaultFont_ = -1;
  uint32_t codePage_ = platform::kWindowsLatin;
  char32_t highSurrogate_ = 0;
  size_t missing_ = 0;
};

// Without control characters and blanks at its ends, and no longer than an infobase takes a name.
std::string ToName(std::string_view text);

}  // namespace rtf::reading
