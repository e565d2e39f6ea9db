/*
 * Turns the attributes of paragraphs and runs into looks with fonts and device measures, and also
 * determines the size of objects and the text of generated fields. GetParaLook must come first,
 * because GetCharLook builds on the base formats to which its result points. Both keep their
 * results in caches that depend on the settings and are emptied together, so the references they
 * return are valid only until the next ClearCache.
 */
#include "controls/document/layout/typesetter.h"

#include <algorithm>
#include <cmath>

#include "common/picture_size_calculation.h"
#include "platform/desk/font_character_set.h"

namespace document {
namespace {

using common::ClampPictureMeasure;

constexpr size_t kMaxCachedLooks = 4096;
constexpr int32_t kMaxFontSize = 32767;
constexpr uint8_t kSingleUnderline = 1;

desk::Font MakeFont(const tagTAVCHARA& format) {
  const bool hasFamily = format.fontFamily <= static_cast<uint8_t>(desk::FontFamily::kDecorative);
  // Sizes are in twips. A size of 0 or less becomes the default size, and one of 40000 becomes
  // 32767.
  const int32_t twips =
      format.fontSize < 1 ? DefaultCharFormat().fontSize : std::min(format.fontSize, kMaxFontSize);
  return desk::Font({.face = std::string(FontName(format)),
                     .size = static_cast<double>(twips),
                     .bold = format.bold != 0,
                     .italic = format.italic != 0,
                     .underline = format.underline == kSingleUnderline,
                     .strikeout = format.strikeout != 0,
                     .characterSet = format.charSet,
                     .family = hasFamily ? desk::FontFamily{format.fontFamily} : desk::FontFamily::kAny});
}

// Returns the size of an object before it is reduced to the available space.
common::PictureSize GetFullSize(const ObjectPtr& object, ContentProvider& provider) {
  // A removed object gets a square placeholder, whatever size its format requests, and the
  // provider isn't asked for its natural size.
  if (provider.HasBeenRemoved(object)) return {kPlaceholderSize, kPlaceholderSize};
  const common::PictureSize requested{object->picture.width, object->picture.height};
  // Finding out the natural size takes time, because the object must be loaded.
  const bool needsNaturalSize = requested.width <= 0 || requested.height <= 0;
  const ZSIZE natural = needsNaturalSize ? provider.GetNaturalSize(object) : ZSIZE();
  return common::GetPictureSize(requested, {natural.width, natural.height});
}

}  // namespace

bool HasHardSpace(const CharLook& look) {
  constexpr char32_t kNoBreakSpace = 160;
  // True only if the font's character set maps code 160 to the no-break space itself, and not to
  // some other character.
  return desk::Font_CharacterSet(look.font.GetSpec()).codes[kNoBreakSpace] == kNoBreakSpace;
}

void Typesetter::ApplySettings(const LayoutSettings& settings) {
  settings_ = settings;
  ClearCache();
}

void Typesetter::ClearCache() {
  characters_.clear();
  paragraphs_.clear();
  bases_.clear();
}

// Drops everything rather than the oldest entries, as soon as there are more than 4096 looks. The
// lookup methods don't call this themselves, so callers can choose a moment when they hold no
// references to looks.
void Typesetter::TrimCache() {
  if (characters_.size() + paragraphs_.size() > kMaxCachedLooks) ClearCache();
}

const ParaLook& Typesetter::GetParaLook(const tagTAVID& level, const Paragraph& paragraph) {
  const ParaAttributes& attributes = *paragraph.attributes;
  // The key contains the address of the attributes, not their contents.
  if (const auto cached = paragraphs_.find({level, &attributes}); cached != paragraphs_.end())
    return cached->second;
  auto [base, isNew] = bases_.try_emplace({level, attributes.style});
  // Paragraphs with the same level and style share this entry even if their local formats differ.
  // If nothing can be read, the defaults are stored, and the infobase isn't asked again until the
  // cache is cleared.
  if (isNew) base->second = ReadBaseFormats(settings_.infobase, level, attributes.style);
  ParaLook look{base->second.paragraph, &base->second, paragraph.attributes};
  OverlayFormat(look.format, attributes.local);
  return paragraphs_.emplace(std::pair(level, &attributes), look).first->second;
}

const CharLook& Typesetter::GetCharLook(const ParaLook& paragraph, const Run& run) {
  // While hits aren't emphasized, a hit has the same key as ordinary text and shares its look.
  const bool emphasized = run.isHit && settings_.emphasizesHits;
  const std::tuple key(paragraph.base, &*run.attributes, emphasized);
  if (const auto cached = characters_.find(key); cached != characters_.end()) return cached->second;
  return characters_.emplace(key, MakeCharLook(*paragraph.base, run.attributes, emphasized)).first->second;
}

CharLook Typesetter::MakeCharLook(const BaseFormats& base, const InternedValue<CharAttributes>& attributes,
                                  bool emphasized) const {
  tagTAVCHARA format = GetInheritedFormat(settings_.infobase, settings_.display, base.character, *attributes);
  OverlayFormat(format, attributes->local);
  // Applied after the local format, so that a hit is bold and underlined even if its own format
  // turns this off.
  if (emphasized) format.bold = 1, format.underline = kSingleUnderline;
  const desk::Font measure = MakeFont(format);
  // `measure` keeps the size in twips, while `font` has the same size in device units.
  const desk::Font font = measure.WithSize(ToExactDeviceUnits(measure.Size()));
  // The ascent is rounded, but the whole line height is rounded up, and the descent gets what
  // remains. With an ascent of 12.4 and a height plus leading of 15.7, the ascent is 12 and the
  // descent 4, which add up to 16.
  const int64_t ascent = std::max<int64_t>(std::llround(font.Ascent()), 1);
  return {.format = format,
          .font = font,
          .measure = measure,
          .ascent = ascent,
          .descent = std::max<int64_t>(std::llround(std::ceil(font.Height() + font.Leading())) - ascent, 0),
          .offset = ToDeviceUnits(format.offset),
          .isHidden = format.hidden && !settings_.display.hidden,
          .attributes = attributes};
}

// `maxSize` is in twips, as is the first member of the result. The picture's rectangle and the
// total size with borders are in device units.
ObjectBox Typesetter::GetObjectBox(const ObjectPtr& object, ZSIZE maxSize) {
  const auto units = [this](int32_t twips) {
    return static_cast<int32_t>(ToDeviceUnits(ClampPictureMeasure(twips)));
  };
  const auto side = [&](const tagTAVBORDER& border) { return units(border.space) + units(border.width); };
  const tagTAVXPICTURE& format = object->picture;
  const int32_t maxWidth =
      std::min(settings_.maxPictureWidth, maxSize.width) - common::GetPictureFrame(format).width;
  // Calculated in device units, because the edge of a picture that is only one unit too tall would be cut
  // off.
  const int64_t maxFrameHeight =
      int64_t{std::min(settings_.maxPictureHeight, maxSize.height)} * settings_.resolution / kTwipsPerInch;
  // Back to twips, rounded down. At 96 units per inch, a limit of 1000 twips gives 66 units;
  // borders of 1 unit each leave 64, or 960 twips.
  const auto maxHeight =
      static_cast<int32_t>((maxFrameHeight - side(format.topBorder) - side(format.bottomBorder)) *
                           kTwipsPerInch / settings_.resolution);
  const auto [width, height] = common::FitPicture(GetFullSize(object, provider_), {maxWidth, maxHeight});
  // The picture starts inside its left and top borders, so its right and bottom edges already
  // include these, and only the opposite sides are added below.
  const ZRECT picture = ZRECT::FromPositionAndSize({side(format.leftBorder), side(format.topBorder)},
                                                   {units(width), units(height)});
  return {{width, height},
          picture,
          {picture.right + side(format.rightBorder), picture.bottom + side(format.bottomBorder)}};
}

std::string Typesetter::GetGeneratedText(uint8_t fieldKind) {
  std::string text = provider_.GetGeneratedText(fieldKind);
  // Each control character is replaced by one space, so line breaks or tabs from the provider
  // can't act as such in the layout, and the length stays the same.
  std::ranges::replace_if(text, IsControl, ' ');
  return text;
}

}  // namespace document
