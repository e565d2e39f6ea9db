// The formats at the current position in a document, and their conversion to the formats of an infobase.
#pragma once

#include <string>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/rtf/reading/fonts.h"

namespace rtf::reading {

constexpr uint32_t kAutomaticText = TAVCOLOR_SPECIAL, kAutomaticBack = TAVCOLOR_SPECIAL | 0xFFFFFF;
constexpr int32_t kBodyText = 9;  // the outline number of ordinary text, which has no level
constexpr int32_t kDefaultTabWidth = 720;

struct Style {
  std::string name;
  flt::CFltChar characters;
  flt::CFltPara paragraph;
  int32_t outlineNumber = kBodyText;
  // This heading style is defined as a level and not as a paragraph style, so that users have to change only
  // the level to change the look of the headings.
  bool isLevel = false;
  // The style isn't defined, or the receiver (the next filter) has rejected it. Text gets its formats
  // directly.
  bool isRejected = false;
};

struct Shading {
  // Returns solid shading in the color that results from mixing the two colors. If this is the default
  // background color, returns no shading.
  tagTAVSHADE GetMixedShade() const;

  int32_t foregroundShare = 0;  // share of the foreground color, in hundredths of a percent
  uint32_t fore = kAutomaticText, back = kAutomaticBack;
};

struct CharacterState {
  enum class Script : uint8_t { kNone, kSuper, kSub };

  CharacterState() { format.setDefault(); }
  flt::CFltChar GetFormat() const;

  flt::CFltChar format;
  Script script = Script::kNone;
  bool isInCapitals = false, isDeleted = false;
  const Font* font = nullptr;
  Style* style = nullptr;
};

struct ParagraphState {
  ParagraphState() { format.setDefault(); }
  // Returns the complete format of the paragraph. If the document's default tabs don't have the standard
  // width, they are added as tab stops.
  flt::CFltPara GetFormat(int32_t defaultTabWidth) const;

  // The format of the normal style, on which `format` is based until another style is selected.
  const tagTAVPARA* normal = nullptr;
  flt::CFltPara format;
  Shading shading;
  bool isBoxed = false;          // The top border applies to all four sides.
  tagTAVBORDER borderBetween{};  // the border between this paragraph and the next one in the same box
  bool sharesBoxAbove = false, sharesBoxBelow = false;
  bool omitsSpaceWithinStyle = false;  // no space between paragraphs of the same style
  bool isDropCap = false;              // The paragraph contains only the large first letter of the next one.
  bool isInTable = false, isInNestedTable = false;
  // Identifies the page break before the paragraph; 0 if there is none. The text boxes that are anchored in
  // the paragraph have the same value.
  uint64_t pageBreak = 0;
  int32_t outlineNumber = -1;  // If negative, the outline number of the style applies.
  Style* style = nullptr;
};

// Returns the attributes that must be sent to change `base` into `target`. Attributes that are set only in
// `base` get their default values.
flt::CFltChar GetFormatChanges(const flt::CFltChar& base, const flt::CFltChar& target);
flt::CFltPara GetFormatChanges(const flt::CFltPara& base, const flt::CFltPara& target);

}  // namespace rtf::reading
