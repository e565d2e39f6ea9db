/*
 * Converts between the characters of symbol fonts and Unicode, by tables of runs that start at a
 * character number. FindSymbolConverter selects a function for a font, and the Wingdings functions
 * fill gaps with bullets. FindWingding searches the same tables backwards, and
 * FindSimilarCharacter reads them without the bullets, so that its callers can tell an unknown
 * character. Symbol and Zapf Dingbats have conversions of their own.
 */
#include "platform/symbol_fonts.h"

#include <span>
#include <utility>

#include "platform/code_page.h"

namespace platform {
namespace {

// Consecutive characters in a font, and the similar characters in Unicode.
struct Run {
  uint8_t first;
  std::u32string_view codes;
};
constexpr Run kWingdings[] = {{0x20, U" ✏✂✁"},
                              {0x28, U"☎✆✉✉"},
                              {0x36, U"⌛⌨"},
                              {0x3E, U"✇✍"},
                              {0x41, U"✌"},
                              {0x45, U"☜☞☝☟"},
                              {0x4A, U"☺😐☹"},
                              {0x4E, U"☠⚐"},
                              {0x51, U"✈☼"},
                              {0x54, U"❄"},
                              {0x6C, U"●❍■□□❑❒⬧⧫◆❖⬥⌧"},
                              {0x80, U"⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿"},
                              {0x9E, U"·•▪○"},
                              {0xA4, U"◉◎"},
                              {0xA7, U"▪◻"},
                              {0xAA, U"✦★✶✴✹✵"},
                              {0xD8, U"➢"},
                              {0xDF, U"←→↑↓↖↗↙↘←➔↑↓"},
                              {0xEF, U"⇦⇨⇧⇩⬄⇳"},
                              {0xFB, U"✗✓☒☑"}};
constexpr Run kWingdings2[] = {
    {0x20, U" "}, {0x4F, U"✗✓☒☑☒☒"}, {0x69, U"⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿"}, {0x97, U"•●○"}, {0xA1, U"◾■□"}};
constexpr Run kWingdings3[] = {{0x20, U" ←→↑↓↖↗↙↘"}, {0x70, U"▲▼△▽◀▶◁▷◣◢◤◥◂▸▴"}, {0x80, U"▾"}};

struct Font {
  std::string_view face;
  std::span<const Run> runs;
};
// The order counts: the converters use the index in this table, and FindWingding prefers the
// earlier font.
constexpr Font kFonts[] = {
    {"Wingdings", kWingdings}, {"Wingdings 2", kWingdings2}, {"Wingdings 3", kWingdings3}};

// Returns 0 between the runs. In Wingdings 2, 'R' is 0x52, so the run at 0x4F gives index 3, the
// checked box.
char32_t FindCode(std::span<const Run> runs, uint8_t character) {
  for (const auto& [first, codes] : runs)
    if (character >= first && character < first + codes.size()) return codes[character - first];
  return 0;
}

// The font is a template argument because SignToUnicode is a plain function pointer that can't
// carry a table with it.
template <size_t font>
char32_t WingdingToUnicode(uint8_t character) {
  const char32_t code = FindCode(kFonts[font].runs, character);
  return code || character < 0x20 ? code : U'•';
}

// The font "MT Extra" contains additional symbols for formulas.
char32_t MathSignToUnicode(uint8_t character) {
  switch (character) {
    case '&':
      return U'˙';
    case 'K' ... 'O':
      // The literal follows the order of the range, so 'M' gives its third character.
      return U"…⋯⋮⋰⋱"[character - 'K'];
    case 'h':
      return U'ℏ';
    case 'l':
      return U'ℓ';
    case 'm':
      return U'∓';
    case 'r':
      return U'→';
    default:
      return SymbolToUnicode(character);
  }
}

// The characters of the font "Zapf Dingbats", which Word calls "Monotype Sorts", are in the same order in
// Unicode. Some of them already existed elsewhere.
char32_t DingbatToUnicode(uint8_t character) {
  constexpr Run kElsewhere[] = {{0x20, U" "},   {0x25, U"☎"}, {0x2A, U"☛☞"},
                                {0x48, U"★"},   {0x6C, U"●"}, {0x6E, U"■"},
                                {0x73, U"▲▼◆"}, {0x77, U"◗"}, {0xA8, U"♣♦♥♠①②③④⑤⑥⑦⑧⑨⑩"},
                                {0xD5, U"→↔↕"}};
  // These exceptions must come first, because the calculation below would give a result for their
  // positions too.
  if (const char32_t code = FindCode(kElsewhere, character)) return code;
  // '3' is 0x33, which is 0x12 after the first dingbat U+2701 and gives U+2713, the check mark.
  if (character > 0x20 && character < 0x7F) return U'✁' + character - 0x21;
  // The upper half continues at U+2761: 0xD8 is 0x37 further and gives U+2798.
  return character > 0xA0 && character < 0xFF ? U'❡' + character - 0xA1 : 0;
}

}  // namespace

char32_t SymbolToUnicode(uint8_t character) {
  constexpr std::u32string_view kFrom20 =
      U" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
      U"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
      U"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼";
  constexpr std::u32string_view kFromA0 =
      U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
      U"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
      U"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ ⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭ ";
  // A character lost or added in a table would shift all that follow, which this catches while
  // compiling.
  static_assert(kFrom20.size() == 0x7F - 0x20 && kFromA0.size() == 0x100 - 0xA0);
  if (character >= 0xA0) return kFromA0[character - 0xA0];
  return character >= 0x20 && character < 0x7F ? kFrom20[character - 0x20] : 0;
}

SignToUnicode FindSymbolConverter(std::string_view face) {
  if (EqualNoCase(face, "Symbol")) return SymbolToUnicode;
  if (EqualNoCase(face, "MT Extra")) return MathSignToUnicode;
  if (EqualNoCase(face, "Wingdings 2")) return WingdingToUnicode<1>;
  if (EqualNoCase(face, "Wingdings 3")) return WingdingToUnicode<2>;
  // Accepts names with a maker in front, such as "ITC Zapf Dingbats".
  if (EqualNoCase(face, "Monotype Sorts") || ToLower(face).ends_with("dingbats")) return DingbatToUnicode;
  // Must come after the numbered fonts, whose names start the same way. Other variants get the
  // table of the first font.
  return ToLower(face).starts_with("wingdings") ? WingdingToUnicode<0> : nullptr;
}

std::optional<Wingding> FindWingding(char32_t codePoint) {
  // Variants that the fonts contain only in another form: the empty check box in forms, and the bold marks in
  // lists from LibreOffice
  constexpr std::pair<char32_t, char32_t> kVariants[] = {{U'☐', U'□'}, {U'✔', U'✓'}, {U'✘', U'✗'}};
  // Replaces the variant before the search, since the tables contain only the form on the right.
  for (const auto& [variant, form] : kVariants)
    if (codePoint == variant) codePoint = form;
  // Text with this character looks empty to code that doesn't know the font. The font "Wingdings" has the
  // same square at another position.
  constexpr size_t kHardSpace = 0xA0;
  for (const auto& [face, runs] : kFonts)
    for (const auto& [first, codes] : runs)
      if (const size_t index = codes.find(codePoint); index != codes.npos && first + index != kHardSpace)
        return Wingding{face, static_cast<uint8_t>(first + index)};
  return std::nullopt;
}

char32_t FindSimilarCharacter(std::string_view face, uint8_t character) {
  // Compares whole names, unlike FindSymbolConverter, so "Wingdings 4" gives 0 here.
  for (const Font& font : kFonts)
    if (EqualNoCase(face, font.face)) return FindCode(font.runs, character);
  return EqualNoCase(face, "Symbol") ? SymbolToUnicode(character) : 0;
}

}  // namespace platform
