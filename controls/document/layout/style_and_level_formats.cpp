/*
 * Stacks format definitions from an infobase in layers. ReadBaseFormats supplies the base of a
 * paragraph, and GetInheritedFormat lays the definitions that apply to a piece of text over the
 * character part of that base. Neither applies local overrides, which callers add last.
 */
#include "controls/document/layout/style_and_level_formats.h"

#include <ranges>

namespace document {

BaseFormats ReadBaseFormats(tagTAV* infobase, const tagTAVID& level, const tagTAVID& style) {
  const auto read = [infobase](auto function, const tagTAVID& id, BaseFormats& base) {
    BaseFormats stored;
    if (!infobase || function(infobase, &id, &stored.style, &stored.paragraph, &stored.character) != TAV_OK)
      return false;
    base.style = stored.style;
    OverlayFormat(base.paragraph, stored.paragraph);
    OverlayFormat(base.character, stored.character);
    return true;
  };
  BaseFormats base;
  // The level is read only if there is no readable style, so the two are never mixed. A failed
  // read leaves `base` untouched, with its defaults.
  if (IsNone(style) || !read(Tav_ReadParaStyleA, style, base)) read(Tav_ReadLevelA, level, base);
  return base;
}

tagTAVCHARA GetInheritedFormat(tagTAV* infobase, const DisplayOptions& options, const tagTAVCHARA& baseFormat,
                               const CharAttributes& attributes) {
  tagTAVCHARA format = baseFormat;
  const auto layOver = [&](bool isShown, auto function, const tagTAVID& id, auto... further) {
    auto stored = EmptyFormat<tagTAVCHARA>();
    if (infobase && !IsNone(id) && function(infobase, &id, &stored, further...) == TAV_OK)
      OverlayFormat(format, stored, isShown ? kAllMembers : uint32_t{TAVCHAR_HIDDEN});
  };
  layOver(true, Tav_ReadCharStyleA, attributes.style);
  // In reverse, so that the first field in the list is applied last and prevails over the others.
  for (const tagTAVID& field : attributes.fields | std::views::reverse)
    layOver(options.fields, Tav_ReadFieldA, field, nullptr);
  layOver(options.highlighters, Tav_ReadHighlighterA, attributes.highlighter);
  layOver(options.links, Tav_ReadLinkStyleA, attributes.linkStyle);
  return format;
}

}  // namespace document
