// Reads the formats that an infobase defines for its levels, styles, fields and highlighters.
#pragma once

#include "controls/document/text/paragraph.h"
#include "manager/tav.h"

namespace document {

// Determines whether hidden text is visible, and whether fields, highlighters and links change the format of
// text. Even if a field, highlighter or link doesn't change the format, it can still hide the text.
struct DisplayOptions {
  bool hidden = false;
  bool fields = true;
  bool highlighters = true;
  bool links = true;

  bool operator==(const DisplayOptions&) const = default;
};

// The formats that a level or paragraph style defines. Members that the definition doesn't set have default
// values.
struct BaseFormats {
  tagTAVSTYLE style = EmptyFormat<tagTAVSTYLE>();
  tagTAVPARA paragraph = DefaultParaFormat();
  tagTAVCHARA character = DefaultCharFormat();
};

// Returns the formats of the paragraph style. If there is no style or it can't be read, returns those of the
// level, or else the defaults. `infobase` may be null.
BaseFormats ReadBaseFormats(tagTAV* infobase, const tagTAVID& level, const tagTAVID& style);

// Returns the format of characters without overrides: `baseFormat`, overlaid with the formats of the
// character style, the fields, the highlighter and the link style, in this order. Definitions that can't be
// read are ignored.
tagTAVCHARA GetInheritedFormat(tagTAV* infobase, const DisplayOptions& options, const tagTAVCHARA& baseFormat,
                               const CharAttributes& attributes);

}  // namespace document
