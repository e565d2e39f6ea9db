// The formats that are in force at a place in a document, and the records that they give.
#pragma once

#include <string>

#include "filters/kit/formats.h"
#include "filters/rtf/reading/fonts.h"

namespace rtf::reading {

constexpr uint32_t kAutomaticText = TAVCOLOR_SPECIAL, kAutomaticBack = TAVCOLOR_SPECIAL | 0xFFFFFF;
constexpr int32_t kBodyText = 9;  // the outline number that is no level
constexpr int32_t kDefaultTabWidth = 720;

struct Style {
  std::string name;
  flt::CFltChar characters;
  flt::CFltPara paragraph;
  int32_t outlineNumber = kBodyText;
  bool isRejected = false;  // the receiver does not know it
};

struct Shading {
  // Solid, in the blend of the two colours; none when that is the paper's.
  tagTAVSHADE Resolve() const;

  int32_t foregroundShare = 0;  // of the foreground, in hundredths of a percent
  uint32_t fore = kAutomaticText, back = kAutomaticBack;
};

struct CharacterState {
  enum class Script : uint8_t { kNone, kSuper, kSub };

  CharacterState() { format.setDefault(); }
  flt::CFltChar Resolve() const;

  flt::CFltChar format;
  Script script = Script::kNone;
  bool isInCapitals = false, isDeleted = false;
  const Font* font = nullptr;
  Style* style = nullptr;
};

struct ParagraphState {
  ParagraphState() { format.setDefault(); }
  // Where the document's default tabs are not the usual ones, they become stops.
  flt::CFltPara Resolve(int32_t tabWidth) const;

  const tagTAVPARA* normal = nullptr;  // of the normal style, under `format` until another style is chosen
  flt::CFltPara format;
  Shading shading;
  bool isBoxed = false;          // the top border goes all round
  tagTAVBORDER borderBetween{};  // the border to a neighbour in the same box
  bool sharesBoxAbove = false, sharesBoxBelow = false;
  bool omitsSpaceWithinStyle = false;  // without space between paragraphs of one style
  bool isDropCap = false;              // the large first letter of the next paragraph
  bool isInTable = false, isInNestedTable = false;
  int32_t outlineNumber = -1;  // negative: the style's
  Style* style = nullptr;
};

// What must be sent so that `base` becomes `wanted`. A member that only the base has gets its default.
flt::CFltChar GetFormatChanges(const flt::CFltChar& base, const flt::CFltChar& target);
flt::CFltPara GetFormatChanges(const flt::CFltPara& base, const flt::CFltPara& target);

}  // namespace rtf::reading
