#include "filters/word/model/style_sheet.h"

#include <set>

#include "filters/kit/style_and_object_name_generator.h"
#include "platform/code_page.h"

namespace word {
namespace {

constexpr uint16_t kDefaultFontStyle = 65;  // number of the built-in style "Default Paragraph Font"

struct StoredStyle {
  uint16_t base = 0;
  std::string_view paragraph, characters;
  bool isReached = false;
};

void SkipToEven(LittleEndianReader& in, std::string_view whole) {
  in.Skip((whole.size() - in.GetRemainingBytes().size()) % 2);
}

StoredStyle ReadSlot(std::string_view slot, size_t baseSize, uint32_t namePage, Style* style) {
  const bool hasWideName = namePage == platform::kUtf16;
  LittleEndianReader in(slot), base(in.ReadBytes(baseSize));
  const uint16_t builtIn = base.ReadU16() & 0xFFF, kindAndBase = base.ReadU16();
  const uint16_t kind = kindAndBase & 15;
  if (in.HasReadPastEnd() || (kind != Style::kParagraph && kind != Style::kCharacter))
    return {.isReached = true};

  style->kind = static_cast<Style::Kind>(kind);
  style->name = flt::MakeValidName(DecodeText(ReadString(in, hasWideName), namePage));
  in.Skip(hasWideName ? 2 : 1);
  style->isDefault = builtIn == (kind == Style::kParagraph ? 0 : kDefaultFontStyle);
  if (kind == Style::kParagraph)
    style->heading = builtIn <= kMaxHeading ? builtIn : flt::GetHeadingLevel(style->name);

  const auto takeList = [&] {
    SkipToEven(in, slot);
    return in.ReadBytes(in.ReadU16());
  };
  StoredStyle stored{.base = static_cast<uint16_t>(kindAndBase >> 4)};
  if (kind == Style::kParagraph)
    stored.paragraph = SliceAvailable(takeList(), 2);  // skips the number of the style
  stored.characters = takeList();
  return stored;
}

void Resolve(std::vector<Style>& styles, std::vector<StoredStyle>& stored, const Style& root,
             const StyleSheetLayout& layout) {
  std::vector<bool> isResolved(styles.size());
  std::vector<size_t> chain;
  for (size_t first = 0; first < styles.size(); ++first) {
    for (size_t i = first; i < styles.size() && !stored[i].isReached; i = stored[i].base) {
      stored[i].isReached = true;
      chain.push_back(i);
    }
    for (; !chain.empty(); chain.pop_back()) {
      Style& style = styles[chain.back()];
      const StoredStyle& own = stored[chain.back()];
      const bool hasBase = own.base < styles.size() && isResolved[own.base];
      const Style& base = hasBase ? styles[own.base] : root;
      style.pap = base.pap;
      style.chp = base.chp;
      // A character style without a base style must not set the root style's font and size. Otherwise,
      // "Strong" would change the font and size, too.
      if (!hasBase && style.kind == Style::kCharacter) style.chp.mask = 0;
      layout.apply(own.paragraph, own.characters, &style);
      isResolved[chain.back()] = true;
    }
  }
}

// Infobases ignore the case of names. If two names differ only in their case, adds the prefix "2" to the
// second one, as the import of Rich Text does. It is the same in all documents, so that they share the style.
void MakeNamesUnique(std::vector<Style>& styles) {
  std::set<std::pair<Style::Kind, std::string>> names;
  for (Style& style : styles) {
    const std::string given = style.name;
    for (int number = 2; !given.empty() && !names.emplace(style.kind, platform::ToUpper(style.name)).second;
         ++number)
      style.name =
          flt::MakeValidName(platform::Decode(std::to_string(number) + ' ' + given, platform::kWindowsLatin));
  }
}

}  // namespace

Style MakeRootStyle(uint16_t font, uint16_t tabWidth) {
  constexpr uint16_t kUsualTabWidth = 720;
  Style root;
  root.pap.mask = Pap::kLineSpacing;
  if (tabWidth && tabWidth != kUsualTabWidth) root.pap.Set(Pap::kDefaultTabs, &Pap::dxaTab, tabWidth);
  root.chp.mask = Chp::kFont | Chp::kSize;
  root.chp.ftc = font;
  return root;
}

std::vector<Style> ReadStyleSheet(std::string_view sheet, const StyleSheetLayout& layout) {
  LittleEndianReader in(sheet), head(in.ReadBytes(in.ReadU16()));
  const size_t count = head.ReadU16(), baseSize = head.ReadU16();
  const Style root = MakeRootStyle(head.Skip(8).ReadU16(), layout.tabWidth);

  std::vector<Style> styles;
  std::vector<StoredStyle> stored;
  while (styles.size() < count && !in.GetRemainingBytes().empty()) {
    if (layout.hasEvenSlots) SkipToEven(in, sheet);
    const std::string_view slot = in.ReadBytes(in.ReadU16());
    stored.push_back(ReadSlot(slot, baseSize, layout.nameCodePage, &styles.emplace_back()));
  }
  MakeNamesUnique(styles);
  // Paragraph styles that are based on a character style use style 0 instead. Otherwise, the text of a note
  // would be as small and raised as its reference mark.
  for (size_t i = 0; i < styles.size(); ++i)
    if (const uint16_t base = stored[i].base;
        styles[i].kind == Style::kParagraph && base < styles.size() && styles[base].kind == Style::kCharacter)
      stored[i].base = 0;
  Resolve(styles, stored, root, layout);

  // The offset of superscript text depends on the font size. If a character style doesn't set a size, use the
  // size of normal text.
  for (Style& style : styles)
    if (style.kind == Style::kCharacter && !(style.chp.mask & Chp::kSize)) style.chp.hps = styles[0].chp.hps;
  return styles;
}

}  // namespace word
