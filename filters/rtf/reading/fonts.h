// The fonts of a document. The font of a text determines which characters its bytes represent.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "filters/rtf/reading/tokenizer.h"
#include "platform/code_page.h"

namespace rtf::reading {

// the only control characters in decoded text
constexpr char kTabByte = '\t', kLineEndByte = '\v';

// These character sets have different numbers in `flt::CFltChar` than in Windows. Foreign character sets,
// such as Greek, have the same number in both.
enum : uint8_t { kOtherCharacters, kAnsiCharacters, kOemCharacters, kSymbolCharacters };

struct Font {
  std::string face;
  uint8_t family = 0;
  uint8_t characterSet = kAnsiCharacters;
  uint32_t codePage = 0;  // 0 for the code page of the document
};

// Consecutive characters in the same character set.
struct CharacterRun {
  uint8_t characterSet = 0;  // 0 if the current font contains these characters
  std::string bytes;
  std::string_view symbolFace = "Symbol";  // font for `kSymbolCharacters`
};

class Fonts {
 public:
  // Reads everything up to the closing brace of the font table.
  void ReadFontTable(Tokenizer& tokens);
  // Applies a control word that sets the document's code page or default font. Returns false for any other
  // word.
  bool Apply(const Token& word);

  // Returns the font with this number. If there is none, returns the first font in the table, or null if the
  // table is empty.
  const Font* Find(int32_t fontNumber) const;
  const Font* FindFace(std::string_view face) const;
  // Returns the font for text that doesn't specify one. If the document has no fonts, this is a standard
  // font.
  const Font& DefaultFont() const;

  // Returns the characters of a text token. If `font` is null, the default font is used.
  std::u32string DecodeText(const Token& text, const Font* font);
  // Converts a text token to the encoding that is used in records. Characters that Windows-1252 lacks are
  // written in a font with another character set, and so are the blanks between words that consist of such
  // characters.
  std::vector<CharacterRun> Store(const Token& text, const Font* font);
  // Forgets the previous word, so that it doesn't affect how the next one is stored.
  void EndWord() { substituteSet_ = 0, lastByte_ = '\0'; }
  // Converts text to Windows-1252.
  std::string ConvertToLatin(std::u32string_view text) {
    return platform::Transliterate(text, &replacedCount_);
  }
  // Returns how many characters have been replaced with question marks.
  size_t GetReplacedCount() const { return replacedCount_; }

 private:
  const Font* GetFontOrDefault(const Font* font) const;
  // Returns the code page for text tokens in this font.
  uint32_t GetCodePage(const Font* font) const;
  // Finds a character set or symbol font that contains the character, and converts the character to it.
  // Prefers `fontSet`, the character set of the font, which is 0 for Windows-1252. `codePageSet` is used only
  // if there is no other way to write the character.
  CharacterRun ConvertCharacter(char32_t character, uint8_t fontSet, uint8_t codePageSet);
  std::u32string DecodeBytes(std::string_view bytes, uint32_t codePage) const;

  std::map<int32_t, Font> fonts_;
  const Font* first_ = nullptr;
  int32_t defaultFont_ = -1;
  uint32_t codePage_ = platform::kWindowsLatin;
  char32_t highSurrogate_ = 0;
  const Font* lastFont_ = nullptr;
  // The character set that is used instead of the one of `lastFont_`, because this font lacks the characters
  // in the preceding text. 0 if the font contains them.
  uint8_t substituteSet_ = 0;
  char lastByte_ = '\0';  // the last byte that `Store` has returned for the current paragraph
  size_t replacedCount_ = 0;
};

// Converts UTF-8 text to a valid name in an infobase.
std::string ToName(std::string_view text);

}  // namespace rtf::reading
