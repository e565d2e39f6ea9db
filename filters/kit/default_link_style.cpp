#include "filters/kit/default_link_style.h"

#include <cstring>

#include "common/link_data.h"
#include "platform/code_page.h"

namespace flt {

bool UsesDefaultLinkStyle(const Code& link, std::string_view defaultStyle) {
  const std::string_view style = GetLinkStyleName(link);
  if (style.empty() || platform::EqualNoCase(style, defaultStyle)) return true;
  if (link.code != TFX_TAVLINK) return common::FindLinkType(style) != common::LinkType::kOther;
  const auto& type = link.DataAs<tagTAVLINKA>()->typeName;
  return platform::EqualNoCase(style, {type, strnlen(type, sizeof type - 1)});
}

}  // namespace flt
