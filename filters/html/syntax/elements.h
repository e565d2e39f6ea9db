// HTML elements, grouped by how the import processes them.
#pragma once

#include <cstdint>
#include <string_view>

namespace html {

// clang-format off
enum class Element : uint8_t {
  kUnknown,
  kTitle, kBase, kMeta, kBody, kStyle, kFrame, kSuppressed,
  kH1, kH2, kH3, kH4, kH5, kH6,
  kParagraph, kBlock, kDiv, kCenter, kAddress, kPre, kFixedBlock, kSmallFixedBlock, kBreak, kRule, kTab,
  kList, kOrderedList, kItem, kTerm, kDescription,
  kBold, kItalic, kUnderline, kStrikeOut, kFixed, kSub, kSup, kBig, kSmall, kFont, kBaseFont, kSpan, kQuote,
  kAnchor, kImage, kMap, kArea,
  kTable, kCaption, kRow, kCell, kControl,
};
// clang-format on

constexpr bool IsHeading(Element element) {
  return element >= Element::kH1 && element <= Element::kH6;
}

enum class Content : uint8_t {
  kTags,
  kNone,  // an element without content, such as <br>
  kText,  // text with character references, but without tags
  kRules,
  kScript,
};

struct ElementInfo {
  std::string_view name;
  Element element = Element::kUnknown;
  Content content = Content::kTags;
};

// Ignores case.
ElementInfo FindElement(std::string_view name);

}  // namespace html
