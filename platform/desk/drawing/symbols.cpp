/*
 * Translates the codes of a symbol font to Unicode with a table of runs, each of which covers
 * consecutive codes from its first one on.
 */
#include "platform/desk/drawing/symbols.h"

#include <string_view>

namespace desk {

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
  // The distance from the start of a run is the index of the character: 0x46 is the second one of
  // the run at 0x45.
  for (const auto& [first, codes] : kRuns)
    if (character >= first && character < first + codes.size()) return codes[character - first];
  return character < 0x20 ? 0 : U'•';
}

}  // namespace desk
