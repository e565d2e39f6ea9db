// What an infobase's levels, styles, fields and highlighters make of text.
#pragma once

#include "controls/document/text/paragraph.h"
#include "manager/tav.h"

namespace document {

// Whether hidden text shows, and whether the formats of fields, highlighters and links take effect. Text that
// one of these hides stays hidden even where its other formats have no effect.
struct DisplayOptions {
  bool hidden = false;
  bool fields = true;
  bool highlighters = true;
  bool links = true;

  bool operator==(const DisplayOptions&) const = default;
};

// Of a level or a paragraph style, with every member.
struct BaseFormats {
  tagTAVSTYLE style = EmptyFormat<tagTAVSTYLE>();
  tagTAVPARA paragraph = DefaultParaFormat();
  tagTAVCHARA character = DefaultCharFormat();
};

// The style's; when that can't be read the level's; else the defaults. The infobase may be null.
BaseFormats ReadBaseFormats(tagTAV* infobase, const tagTAVID& level, const tagTAVID& style);

// What characters show where they have no override: their link style's members, else their highlighter's,
// their fields', their character style's, and last those of `base`. What can't be read gives nothing.
tagTAVCHARA GetInheritedFormat(tagTAV* infobase, const DisplayOptions& options, const tagTAVCHARA& baseFormat,
                               const CharAttributes& attributes);

}  // namespace document
