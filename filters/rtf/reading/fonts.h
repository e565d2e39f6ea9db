// The fonts of a document, and the text that its bytes stand for in each.
#pragma once

#include <map>
#include <string>
#include <vector>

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
};

// Neighbouring letters that one character set has.
struct CharacterRun {
  uint8_t characterSet = 0;  // 0: the font that the text has
  std::string bytes;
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
  // That of text without a font, for which there is always one.
  const Font& DefaultFont() const;

  // The characters of a text token. A null font is the default one.
  std::u32string Decode(const Token& text, const Font* font);
  // As a record has them: what Windows-1252 lacks stands in a font that has it, with the blanks between such
  // words.
  std::vector<CharacterRun> Store(const Token& text, const Font* font);
  // The next letter joins none before it.
  void EndWord() { substituteSet_ = 0; }
  // In Windows-1252.
  std::string ToLatin(std::u32string_view text) { return platform::Transliterate(text, &replacedCount_); }
  // How many characters have become question marks.
  size_t ReplacedCount() const { return replacedCount_; }

 private:
  const Font* OrDefault(const Font* font) const;
  // Of text tokens in that font.
  uint32_t GetCodePage(const Font* font) const;
  // The font's own set is 0 for that of Windows-1252. That of the code page is the last resort.
  CharacterRun ConvertCharacter(char32_t character, uint8_t fontSet, uint8_t codePageSet);
  std::u32string DecodeBytes(std::string_view bytes, uint32_t codePage) const;

  std::map<int32_t, Font> fonts_;
  const Font* first_ = nullptr;
  int32_t defaultFont_ = -1;
  uint32_t codePage_ = platform::kWindowsLatin;
  char32_t highSurrogate_ = 0;
  const Font* lastFont_ = nullptr;
  uint8_t substituteSet_ = 0;  // of the last letters, when that font lacked them
  size_t replacedCount_ = 0;
};

// A name that was given in UTF-8, as an infobase takes it.
std::string ToName(std::string_view text);

}  // namespace rtf::reading
