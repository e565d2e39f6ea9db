/*
 * Chooses a conversion function by the name of a font and maps its character numbers to Unicode.
 * FindSymbolConverter returns a plain function pointer, so each font needs a function of its own.
 * Symbol has full tables, MT Extra overrides a few of its characters, and Wingdings lists only
 * runs of known ones.
 */
#include "platform/symbol_face.h"

#include "platform/code_page.h"

namespace platform {
namespace {

char32_t WingdingToUnicode(uint8_t character) {
  constexpr struct {
    uint8_t first;
    std::u32string_view codes;
  } kRuns[] = {{0x20, U" ✏✂✁"},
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
  // For 'K', 0x4B, the run at 0x4A gives index 1, the neutral face. Characters between the runs
  // become bullets, and control characters 0.
  for (const auto& [first, codes] : kRuns)
    if (character >= first && character < first + codes.size()) return codes[character - first];
  return character < 0x20 ? 0 : U'•';
}

// The font "MT Extra" contains additional symbols for formulas.
char32_t MathSignToUnicode(uint8_t character) {
  switch (character) {
    case '&':
      return U'˙';
    // The literal follows the order of the range: 'M' has index 2, the vertical dots.
    case 'K' ... 'O':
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
  // Guards the positions: one character lost or added would shift all that follow. 0x7F to 0x9F
  // lie in neither table and give 0.
  static_assert(kFrom20.size() == 0x7F - 0x20 && kFromA0.size() == 0x100 - 0xA0);
  if (character >= 0xA0) return kFromA0[character - 0xA0];
  return character >= 0x20 && character < 0x7F ? kFrom20[character - 0x20] : 0;
}

SignToUnicode FindSymbolConverter(std::string_view face) {
  if (EqualNoCase(face, "Symbol")) return SymbolToUnicode;
  if (EqualNoCase(face, "MT Extra")) return MathSignToUnicode;
  // Any face that starts with this name shares the one table.
  return ToLower(face).starts_with("wingdings") ? WingdingToUnicode : nullptr;
}

}  // namespace platform
