// The default styles for links. Each style has the same name as its type of link.
#include <algorithm>

#include "common/link_data.h"
#include "manager/tav.h"
#include "platform/desk/types.h"
#include "reader/view/link_navigation.h"
#include "uikit/base/link_style_lookup.h"

namespace reader {
namespace {

using common::LinkType;
using desk::Rgb;

// Serves both as the color lookup and as the list of styles that TavView_AddLinkStyles creates. A
// type passed to TavView_FindLinkStyle needs a row here, because its color is read straight from
// the row that the search finds.
constexpr std::pair<LinkType, ZCOLOR> kColors[] = {
    {LinkType::kJump, Rgb(0, 128, 0)},         {LinkType::kPopup, Rgb(128, 128, 0)},
    {LinkType::kNamedPopup, Rgb(128, 128, 0)}, {LinkType::kEndNote, Rgb(128, 128, 0)},
    {LinkType::kQuery, Rgb(128, 0, 128)},      {LinkType::kData, Rgb(128, 0, 128)},
    {LinkType::kObject, Rgb(0, 0, 128)},       {LinkType::kProgram, Rgb(128, 0, 0)},
    {LinkType::kCommand, Rgb(0, 0, 255)},      {LinkType::kWeb, Rgb(128, 0, 0)}};

}  // namespace

int32_t TavView_FindLinkStyle(tagTAV* infobase, LinkType type, tagTAVID* style) {
  // The mask names the two attributes that this format sets. For kJump, the result is underlined
  // text in Rgb(0, 128, 0).
  const tagTAVCHARA format{
      .size = sizeof format,
      .mask = TAVCHAR_UNDERLINE | TAVCHAR_TEXTCOLOR,
      .underline = 1,
      .textColor = std::ranges::find(kColors, type, &std::pair<LinkType, ZCOLOR>::first)->second};
  return uikit::FindOrAddLinkStyle(infobase, common::GetLinkTypeName(type), format, style);
}

int32_t TavView_AddLinkStyles(tagTAV* infobase) {
  tagTAVID style;
  for (const auto& [type, color] : kColors) {
    // The first result other than zero ends the loop and goes to the caller. Styles from earlier
    // rows aren't removed then.
    if (const int32_t result = TavView_FindLinkStyle(infobase, type, &style)) return result;
  }
  return TAV_OK;
}

}  // namespace reader
