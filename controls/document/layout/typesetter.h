// Determines the final formats and fonts of text. They depend on the layout settings, and on the styles and
// other definitions in the infobase. The results are cached.
//
// Horizontal positions in a line are fractions of twips (1/1440 inch), and are calculated from the unscaled
// character widths of the font. Lines therefore break at the same words at every zoom level and on every
// device. Heights, table columns and pictures are measured in whole device units, which are pixels or printer
// dots.
#pragma once

#include <map>
#include <string>
#include <tuple>

#include "common/picture_size_calculation.h"
#include "controls/document/layout/style_and_level_formats.h"
#include "platform/desk/font.h"

namespace document {

constexpr int32_t kTwipsPerInch = 1440;
// Width and height, in device units, of a marker, which is a small symbol for a code such as a paragraph end.
// End marks and line breaks take up this width even if markers aren't shown.
constexpr int32_t kMarkerSize = 12;
using common::kPlaceholderSize;

// Provides content that the text only refers to: objects, and generated text such as the page number.
class ContentProvider {
 public:
  virtual ZSIZE GetNaturalSize(const ObjectPtr& object) = 0;  // twips
  virtual bool HasBeenRemoved(const ObjectPtr& object) = 0;
  virtual std::string GetGeneratedText(uint8_t fieldKind) = 0;

 protected:
  ~ContentProvider() = default;
};

struct LayoutSettings {
  tagTAV* infobase = nullptr;
  DisplayOptions display;
  int32_t resolution = 96;  // device units per inch, including the zoom
  char decimal = '.';
  bool emphasizesHits = false;  // for printing: search hits are bold and underlined
  // In twips, including the frame; larger pictures are reduced; 0 for no limit.
  int32_t maxPictureWidth = 0, maxPictureHeight = 0;
  // When printing: the width between the page margins in twips, regardless of the number of columns. On the
  // screen: 0.
  int32_t paperWidth = 0;

  bool operator==(const LayoutSettings&) const = default;
};

// The final format of a paragraph, which includes the format of its level or style.
struct ParaLook {
  tagTAVPARA format;
  const BaseFormats* base;
  InternedValue<ParaAttributes> attributes;
};

// The final format and the fonts of a run of characters. Heights are in device units.
struct CharLook {
  tagTAVCHARA format;
  desk::Font font;     // for painting, in the size that the device needs
  desk::Font measure;  // for measuring; its character widths are in twips
  int64_t ascent;
  int64_t descent;  // including the leading
  int64_t offset;   // downward shift of the text, for example for subscript
  bool isHidden;    // not visible with the current settings
  InternedValue<CharAttributes> attributes;
};

// Byte 160 is a nonbreaking space in imported text, except in symbol fonts. Typed ones are stored as
// `kHardSpace`.
constexpr char kImportedHardSpace = '\xA0';
// Returns whether byte 160 is a nonbreaking space in the font's character set.
bool HasHardSpace(const CharLook& look);

// The size of an object in device units, except for `twips`.
struct ObjectBox {
  ZSIZE twips;    // size of the picture itself, in twips
  ZRECT picture;  // position in the frame, whose top left corner is (0, 0)
  ZSIZE frame;    // size including the borders and the space inside them
};

class Typesetter {
 public:
  explicit Typesetter(ContentProvider& provider) : provider_(provider) {}

  const LayoutSettings& GetSettings() const { return settings_; }
  // Afterward, existing layouts are invalid and must be created again.
  void ApplySettings(const LayoutSettings& settings);
  // Clears all cached formats, and invalidates the references that were returned by `GetParaLook` and
  // `GetCharLook`.
  void ClearCache();
  // Call this before the infobase is closed. Cached formats can still be used, but nothing more is read from
  // the infobase.
  void Detach() { settings_.infobase = nullptr; }
  // Clears the cache if it has become very large.
  void TrimCache();

  const ParaLook& GetParaLook(const tagTAVID& level, const Paragraph& paragraph);
  const CharLook& GetCharLook(const ParaLook& paragraph, const Run& run);
  // Returns the size of an object with its frame. If the settings limit the size of pictures, `maxSize` is an
  // additional limit, in twips.
  ObjectBox GetObjectBox(const ObjectPtr& object, ZSIZE maxSize = {INT32_MAX, INT32_MAX});
  // Returns generated text, such as the page number. Control characters are replaced with blanks.
  std::string GetGeneratedText(uint8_t fieldKind);

  // Converts twips to device units, rounded up.
  int64_t ToDeviceUnits(int64_t twips) const {
    return (twips * settings_.resolution + kTwipsPerInch - 1) / kTwipsPerInch;
  }
  // Like `ToDeviceUnits`, but returns 0 for negative values.
  int64_t ToNonNegativeDeviceUnits(int64_t twips) const { return twips > 0 ? ToDeviceUnits(twips) : 0; }
  double ToExactDeviceUnits(double twips) const { return twips * settings_.resolution / kTwipsPerInch; }
  double ToTwips(int64_t units) const {
    return static_cast<double>(units) * kTwipsPerInch / settings_.resolution;
  }

 private:
  CharLook MakeCharLook(const BaseFormats& base, const InternedValue<CharAttributes>& attributes,
                        bool emphasized) const;

  ContentProvider& provider_;
  LayoutSettings settings_;
  // The pointers to attributes in the keys remain valid, because each cached value keeps its attributes in
  // memory.
  std::map<std::pair<tagTAVID, tagTAVID>, BaseFormats> bases_;
  std::map<std::pair<tagTAVID, const ParaAttributes*>, ParaLook> paragraphs_;
  std::map<std::tuple<const BaseFormats*, const CharAttributes*, bool>, CharLook> characters_;
};

}  // namespace document
