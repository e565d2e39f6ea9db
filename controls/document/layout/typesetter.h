// All that decides how text is set, and the formats that follow from it, each worked out once.
//
// There is one measure. Along a line everything is twips with fractions, from the faces' design widths, so
// that lines break alike at every zoom and on every device. Heights, columns and pictures are whole units of
// the device.
#pragma once

#include <map>
#include <string>
#include <tuple>

#include "controls/document/layout/definitions.h"
#include "platform/desk/font.h"

namespace document {

constexpr int32_t kTwipsPerInch = 1440;
// The side of a marker, and so the room of an end mark or a line break, in units of the device.
constexpr int32_t kMarkerSize = 12;
// Twips, each way, of an object whose size is not known.
constexpr int32_t kPlaceholderSize = 360;

// What text only names.
class ContentProvider {
 public:
  virtual ZSIZE GetNaturalSize(const ObjectPtr& object) = 0;  // twips
  virtual bool HasBeenRemoved(const ObjectPtr& object) = 0;
  virtual std::string GetGeneratedText(uint8_t kind) = 0;

 protected:
  ~ContentProvider() = default;
};

struct LayoutSettings {
  tagTAV* infobase = nullptr;
  DisplayOptions display;
  int32_t resolution = 96;  // units to the inch, with the zoom
  char decimal = '.';
  bool emphasizesHits = false;  // bold and underlined, for paper
  int32_t maxPictureWidth = 0;  // twips with its frame; wider ones are made smaller. 0: any
  // Twips between the margins of the paper, however many columns they hold. 0 on the screen.
  int32_t paperWidth = 0;

  bool operator==(const LayoutSettings&) const = default;
};

struct ParaLook {
  tagTAVPARA format;
  const BaseFormats* base;
  Interned<ParaAttributes> attributes;
};

struct CharLook {
  tagTAVCHARA format;
  desk::Font font;     // at the device's size
  desk::Font measure;  // whose units are twips
  int64_t ascent;
  int64_t descent;  // with the leading
  int64_t offset;   // from the baseline, downwards
  bool isHidden;    // and not shown
  Interned<CharAttributes> attributes;
};

// Units of the device.
struct ObjectBox {
  ZSIZE twips;    // of the picture
  ZRECT picture;  // within the frame, whose corner is (0, 0)
  ZSIZE frame;    // with borders and their spacing
};

class Typesetter {
 public:
  explicit Typesetter(ContentProvider& supplier) : supplier_(supplier) {}

  const LayoutSettings& GetSettings() const { return settings_; }
  // What was laid out before is out of date.
  void ApplySettings(const LayoutSettings& settings);
  // Looks last until then. They are worked out again when they are needed.
  void ClearCache();
  // The infobase is going away: nothing more is read from it. Looks stay.
  void Detach() { settings_.infobase = nullptr; }
  // Forgets when there have come to be very many.
  void TrimCache();

  const ParaLook& GetLook(const tagTAVID& level, const Paragraph& paragraph);
  const CharLook& GetLook(const ParaLook& paragraph, const Run& run);
  // `room` in twips: where pictures are made to fit, it is as wide as this at most.
  ObjectBox GetObjectBox(const ObjectPtr& object, int32_t maxWidth = INT32_MAX);
  // With blanks for control characters.
  std::string GetGeneratedText(uint8_t kind);

  // Whole units, rounded up.
  int64_t ToUnits(int64_t twips) const {
    return (twips * settings_.resolution + kTwipsPerInch - 1) / kTwipsPerInch;
  }
  // The same for what can't be less than nothing.
  int64_t ToNonNegativeUnits(int64_t twips) const { return twips > 0 ? ToUnits(twips) : 0; }
  double ToExactUnits(double twips) const { return twips * settings_.resolution / kTwipsPerInch; }
  double ToTwips(int64_t units) const {
    return static_cast<double>(units) * kTwipsPerInch / settings_.resolution;
  }

 private:
  CharLook MakeLook(const BaseFormats& base, const Interned<CharAttributes>& attributes,
                    bool emphasized) const;

  ContentProvider& supplier_;
  LayoutSettings settings_;
  // A look holds the attributes whose address is in its key.
  std::map<std::pair<tagTAVID, tagTAVID>, BaseFormats> bases_;
  std::map<std::pair<tagTAVID, const ParaAttributes*>, ParaLook> paragraphs_;
  std::map<std::tuple<const BaseFormats*, const CharAttributes*, bool>, CharLook> characters_;
};

}  // namespace document
