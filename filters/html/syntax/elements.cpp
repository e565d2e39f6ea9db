/*
 * Maps the name of a tag to the way its element is processed and to what it can contain. Names
 * that are processed alike share one `Element`: "b" and "strong" both give kBold. `FindElement`
 * does a binary search, so the table must stay sorted by lower-case names, which the static_assert
 * checks. An entry without a third value gets the default content, kTags.
 */
#include "filters/html/syntax/elements.h"

#include <algorithm>

#include "common/ascii_case.h"

namespace html {
namespace {

using enum Element;
using enum Content;

// clang-format off
constexpr ElementInfo kElements[] = {
    {"a", kAnchor}, {"address", kAddress}, {"applet", kSuppressed}, {"area", kArea, kNone},
    {"article", kBlock}, {"aside", kBlock}, {"b", kBold}, {"base", kBase, kNone},
    {"basefont", kBaseFont, kNone}, {"big", kBig}, {"blockquote", kList}, {"body", kBody},
    {"br", kBreak, kNone}, {"button", kControl}, {"caption", kCaption}, {"center", kCenter}, {"cite", kItalic}, {"code", kFixed},
    {"col", kUnknown, kNone}, {"datalist", kControl}, {"dd", kDescription}, {"del", kStrikeOut}, {"details", kBlock},
    {"dfn", kItalic}, {"dir", kList}, {"div", kDiv}, {"dl", kList}, {"dt", kTerm}, {"em", kItalic},
    {"embed", kUnknown, kNone}, {"fieldset", kBlock}, {"figcaption", kBlock}, {"figure", kBlock},
    {"font", kFont}, {"footer", kBlock}, {"form", kBlock}, {"frame", kFrame, kNone}, {"h1", kH1}, {"h2", kH2},
    {"h3", kH3}, {"h4", kH4}, {"h5", kH5}, {"h6", kH6}, {"header", kBlock}, {"hr", kRule, kNone},
    {"i", kItalic}, {"iframe", kFrame}, {"img", kImage, kNone}, {"input", kUnknown, kNone},
    {"ins", kUnderline}, {"kbd", kFixed}, {"li", kItem}, {"link", kUnknown, kNone}, {"listing", kFixedBlock},
    {"main", kBlock}, {"map", kMap}, {"menu", kList}, {"meta", kMeta, kNone}, {"nav", kBlock},
    {"noframes", kSuppressed}, {"object", kSuppressed}, {"ol", kOrderedList}, {"p", kParagraph},
    {"param", kUnknown, kNone}, {"plaintext", kSmallFixedBlock}, {"pre", kPre}, {"q", kQuote}, {"s", kStrikeOut},
    {"samp", kFixed}, {"script", kSuppressed, kScript}, {"search", kBlock}, {"section", kBlock}, {"select", kControl}, {"small", kSmall},
    {"source", kUnknown, kNone}, {"span", kSpan}, {"strike", kStrikeOut}, {"strong", kBold},
    {"style", kStyle, kRules}, {"sub", kSub}, {"summary", kBlock}, {"sup", kSup}, {"svg", kSuppressed},
    {"tab", kTab, kNone}, {"table", kTable}, {"td", kCell}, {"template", kSuppressed},
    {"textarea", kUnknown, kText}, {"th", kCell}, {"title", kTitle, kText}, {"tr", kRow},
    {"track", kUnknown, kNone}, {"tt", kFixed}, {"u", kUnderline}, {"ul", kList}, {"var", kItalic},
    {"wbr", kUnknown, kNone}, {"xmp", kFixedBlock},
};
// clang-format on
static_assert(std::ranges::is_sorted(kElements, {}, &ElementInfo::name));

}  // namespace

// The buffer has 11 bytes, for the 10 letters of the longest names in the table and a terminating
// zero. Longer names can't be in the table, and returning early for them also keeps `transform`
// within the buffer; an entry of more than 11 letters would need a larger one. `lower_bound` finds
// the first entry that isn't less than the name, so equality must still be checked: "bo" arrives
// at "body" and gives kUnknown with content kTags.
ElementInfo FindElement(std::string_view name) {
  char buffer[sizeof "blockquote"];
  if (name.size() > sizeof buffer) return {};
  std::ranges::transform(name, buffer, [](char c) { return common::ToAsciiLower(c); });
  const std::string_view lower(buffer, name.size());
  const auto found = std::ranges::lower_bound(kElements, lower, {}, &ElementInfo::name);
  return found != std::end(kElements) && found->name == lower ? *found : ElementInfo{};
}

}  // namespace html
