#include "controls/document/layout/typesetter.h"

#include <algorithm>
#include <cmath>

#include "common/mul_div.h"

namespace document {
namespace {

constexpr size_t kMostLooks = 4096;
constexpr int32_t kLargestFont = 32767;
// Limits in twips. The first one is for the width or height of a picture if it is calculated from the other
// side, and the second one is for all measurements of a picture.
constexpr int64_t kLargestDerivedSide = 31680;
constexpr int64_t kLargestPictureMeasure = 1 << 24;
constexpr uint8_t kSingleUnderline = 1;

desk::Font FontOf(const tagTAVCHARA& format) {
  const bool hasFamily = format.fontFamily <= static_cast<uint8_t>(desk::FontFamily::kDecorative);
  const int32_t twips =
      format.fontSize < 1 ? DefaultCharFormat().fontSize : std::min(format.fontSize, kLargestFont);
  return desk::Font({.face = std::string(FontName(format)),
                     .size = static_cast<double>(twips),
                     .bold = format.bold != 0,
                     .italic = format.italic != 0,
                     .underline = format.underline == kSingleUnderline,
                     .strikeout = format.strikeout != 0,
                     .characterSet = format.charSet,
                     .family = hasFamily ? desk::FontFamily{format.fontFamily} : desk::FontFamily::kAny});
}

int32_t PictureMeasure(int64_t twips) {
  return static_cast<int32_t>(std::clamp<int64_t>(twips, 0, kLargestPictureMeasure));
}

ZSIZE ShownSize(const ObjectPtr& object, ContentProvider& supplier) {
  if (supplier.HasBeenRemoved(object)) return {kPlaceholderSize, kPlaceholderSize};
  const ZSIZE asked{PictureMeasure(object->picture.width), PictureMeasure(object->picture.height)};
  if (asked.width && asked.height) return asked;
  const ZSIZE natural = supplier.GetNaturalSize(object);
  const int32_t width = natural.width < 1 ? kPlaceholderSize : PictureMeasure(natural.width);
  const int32_t height = natural.height < 1 ? kPlaceholderSize : PictureMeasure(natural.height);
  const auto scaled = [](int64_t side, int64_t by, int64_t per) {
    return static_cast<int32_t>(std::min((side * by + per / 2) / per, kLargestDerivedSide));
  };
  if (asked.width) return {asked.width, scaled(height, asked.width, width)};
  if (asked.height) return {scaled(width, asked.height, height), asked.height};
  return {width, height};
}

}  // namespace

void Typesetter::ApplySettings(const LayoutSettings& settings) {
  settings_ = settings;
  ClearCache();
}

void Typesetter::ClearCache() {
  characters_.clear();
  paragraphs_.clear();
  bases_.clear();
}

void Typesetter::TrimCache() {
  if (characters_.size() + paragraphs_.size() > kMostLooks) ClearCache();
}

const ParaLook& Typesetter::GetLook(const tagTAVID& level, const Paragraph& paragraph) {
  const ParaAttributes& attributes = *paragraph.attributes;
  if (const auto known = paragraphs_.find({level, &attributes}); known != paragraphs_.end())
    return known->second;
  auto [base, isNew] = bases_.try_emplace({level, attributes.style});
  if (isNew) base->second = ReadBaseFormats(settings_.infobase, level, attributes.style);
  ParaLook look{base->second.paragraph, &base->second, paragraph.attributes};
  Overlay(look.format, attributes.local);
  return paragraphs_.emplace(std::pair(level, &attributes), look).first->second;
}

const CharLook& Typesetter::GetLook(const ParaLook& paragraph, const Run& run) {
  const bool emphasized = run.isHit && settings_.emphasizesHits;
  const std::tuple key(paragraph.base, &*run.attributes, emphasized);
  if (const auto known = characters_.find(key); known != characters_.end()) return known->second;
  return characters_.emplace(key, MakeLook(*paragraph.base, run.attributes, emphasized)).first->second;
}

CharLook Typesetter::MakeLook(const BaseFormats& base, const Interned<CharAttributes>& attributes,
                              bool emphasized) const {
  tagTAVCHARA format = GetInheritedFormat(settings_.infobase, settings_.display, base.character, *attributes);
  Overlay(format, attributes->local);
  if (emphasized) format.bold = 1, format.underline = kSingleUnderline;
  const desk::Font measure = FontOf(format);
  const desk::Font font = measure.WithSize(ToExactUnits(measure.Size()));
  const int64_t ascent = std::max<int64_t>(std::llround(font.Ascent()), 1);
  return {.format = format,
          .font = font,
          .measure = measure,
          .ascent = ascent,
          .descent = std::max<int64_t>(std::llround(std::ceil(font.Height() + font.Leading())) - ascent, 0),
          .offset = ToUnits(format.offset),
          .isHidden = format.hidden && !settings_.display.hidden,
          .attributes = attributes};
}

ObjectBox Typesetter::GetObjectBox(const ObjectPtr& object, int32_t maxWidth) {
  const auto units = [this](int32_t twips) { return static_cast<int32_t>(ToUnits(PictureMeasure(twips))); };
  const auto side = [&](const tagTAVBORDER& border) { return units(border.space) + units(border.width); };
  const tagTAVXPICTURE& format = object->picture;
  ZSIZE twips = ShownSize(object, supplier_);
  const auto measure = [](const tagTAVBORDER& border) {
    return PictureMeasure(border.space) + PictureMeasure(border.width);
  };
  const int32_t widest = std::min(settings_.maxPictureWidth, maxWidth) - measure(format.leftBorder) -
                         measure(format.rightBorder);
  if (widest > 0 && twips.width > widest)
    twips = {widest, std::max(common::MulDiv(twips.height, widest, twips.width), 1)};
  const ZRECT picture = ZRECT::FromPositionAndSize({side(format.leftBorder), side(format.topBorder)},
                                                   {units(twips.width), units(twips.height)});
  return {
      twips, picture, {picture.right + side(format.rightBorder), picture.bottom + side(format.bottomBorder)}};
}

std::string Typesetter::GetGeneratedText(uint8_t kind) {
  std::string text = supplier_.GetGeneratedText(kind);
  std::ranges::replace_if(text, IsControl, ' ');
  return text;
}

}  // namespace document
