#include <string_view>

#include "platform/code_page.h"

namespace platform {

char32_t SymbolToUnicode(uint8_t character) {
  constexpr std::u32string_view kFrom20 =
      U" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
      U"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
      U"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼";
  constexpr std::u32string_view kFromA0 =
      U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
      U"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
      U"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ ⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭ ";
  static_assert(kFrom20.size() == 0x7F - 0x20 && kFromA0.size() == 0x100 - 0xA0);
  if (character >= 0xA0) return kFromA0[character - 0xA0];
  return character >= 0x20 && character < 0x7F ? kFrom20[character - 0x20] : 0;
}

}  // namespace platform
