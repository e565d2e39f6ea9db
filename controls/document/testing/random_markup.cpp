/*
 * Builds random but repeatable markup for tests. The snippet lists are the vocabulary: Maker draws
 * from them with the caller's random generator and appends each choice to one string, block by
 * block, ending with a paragraph. Snippets are picked without regard to what came before, so
 * attributes may stay open, be closed twice or be closed without having been opened. The draws
 * happen in a fixed order, so a change to the lists or to the sequence of calls can give the same
 * seed a different text.
 */
#include <span>

#include "controls/document/testing/markup.h"

namespace document {
namespace {

// In these texts, "#" is replaced with a digit from 1 to 3.
constexpr const char* kText[] = {"a",
                                 "To ",
                                 "AV ",
                                 "some words, and more ",
                                 " ",
                                 "12.5",
                                 "unbreakableunbreakable",
                                 "the quick brown fox ",
                                 "\xE4\xF6\xFC ",
                                 "{t}",
                                 "{n}",
                                 "{_}",
                                 "{picture # 0 0}",
                                 "{picture # #00 0}",
                                 "{generate #}"};
constexpr const char* kAttributes[] = {"{char}",
                                       "{char bold=1}",
                                       "{char italic=1 underline=2}",
                                       "{char hidden=1}",
                                       "{char size=#00 offset=-#0}",
                                       "{char face=Arial charset=204 color=0x#0 back=0xFF#0}",
                                       "{char outline=1 strike=1 underline=1}",
                                       "{field #}",
                                       "{/field #}",
                                       "{style #}",
                                       "{/style}",
                                       "{highlighter #}",
                                       "{/highlighter #}",
                                       "{link Jump tax #}",
                                       "{link Jump taxes}",
                                       "{popup text #}",
                                       "{/link}",
                                       "{heading}",
                                       "{/heading}",
                                       "{hit}",
                                       "{/hit}",
                                       "{dest #}",
                                       "{bookmark #}",
                                       "{comment why #}",
                                       "{script run #}",
                                       "{prox}",
                                       "{sentence}",
                                       "{group #}",
                                       "{pagebreak}"};
// Repeated empty strings act as weights: 3 of the 11 entries add nothing, so about 27% of the
// paragraphs start without settings.
constexpr const char* kParagraphs[] = {"",
                                       "",
                                       "",
                                       "{parastyle #}",
                                       "{note see #}",
                                       "{para align=1}",
                                       "{para align=2 right=#00}",
                                       "{para align=3 left=#00 first=-#00 before=#0 after=#0}",
                                       "{para width=#000 spacing=0x8001 height=#00}",
                                       "{para tab=1000:0x11 tab=2000:0x22 tab=3000:0x43 tab=32767:2}",
                                       "{para box=#0:#0:0xFF shade=0xE0E0E0}"};
constexpr const char* kTables[] = {"{table}", "{table cols=#000,-5000 align=2 grid=15 box=30}",
                                   "{table cols=3000,3000,3000,3000 left=#00 shade=0xF0FFFF padding=#0}"};
// Here 4 of the 10 entries are empty, so 40% of the cells have no settings of their own.
constexpr const char* kCells[] = {"",
                                  "",
                                  "",
                                  "",
                                  "{cell cols=#}",
                                  "{cell rows=#}",
                                  "{cell rows=# cols=2}",
                                  "{cell header=1}",
                                  "{cell header=2}",
                                  "{cell height=#00 align=2 box=20}"};

// Make() appends to `markup_`, which is not cleared, so each text needs a new object.
class Maker {
 public:
  explicit Maker(std::mt19937& random) : random_(random) {}

  std::string Make() {
    // There are 0 to 4 blocks, and each is a table with a chance of 1 in 4. The last paragraph
    // gets no "{p}". If the draws add nothing, the result is an empty string.
    for (uint32_t blocks = Below(5); blocks > 0; --blocks) {
      if (Below(4) == 0) {
        Table();
      } else {
        Paragraph(20);
        markup_ += "{p}";
      }
    }
    Paragraph(10);
    return markup_;
  }

 private:
  // Returns 0 to limit - 1, so `limit` must not be 0. A plain remainder of mt19937 gives the same
  // number with each standard library, which the standard distributions do not promise.
  uint32_t Below(size_t limit) { return static_cast<uint32_t>(random_() % limit); }

  void OneOf(std::span<const char* const> choices) {
    // Each "#" gets its own digit, so "{picture # #00 0}" can become "{picture 2 300 0}".
    for (const char c : std::string_view(choices[Below(choices.size())]))
      markup_ += c == '#' ? static_cast<char>('1' + Below(3)) : c;
  }

  void Paragraph(uint32_t mostPieces) {
    OneOf(kParagraphs);
    // The limit is exclusive: 20 allows 0 to 19 pieces. About two of three pieces are text.
    for (uint32_t pieces = Below(mostPieces); pieces > 0; --pieces) {
      if (Below(3))
        OneOf(kText);
      else
        OneOf(kAttributes);
    }
  }

  void Table() {
    OneOf(kTables);
    for (uint32_t cells = 1 + Below(14); cells > 0; --cells) {
      OneOf(kCells);
      Paragraph(5);
      // The comma keeps both steps under the condition, so one cell in five has a second
      // paragraph.
      if (Below(5) == 0) markup_ += "{p}", Paragraph(5);
      // The counter runs down, so 1 is the last of the 1 to 14 cells and closes the table. Three
      // cells may end with "{c}", "{r}" and "{/table}".
      markup_ += cells == 1 ? "{/table}" : Below(3) ? "{c}" : "{r}";
    }
  }

  // A reference, so the draws advance the caller's generator and its next text continues the
  // sequence.
  std::mt19937& random_;
  std::string markup_;
};

}  // namespace

std::string MakeRandomMarkup(std::mt19937& random) {
  return Maker(random).Make();
}

}  // namespace document
