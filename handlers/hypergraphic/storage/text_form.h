// A hypergraphic outside the infobase: a text that names an image file and lists the areas.
//
//   BRIXAHG2
//   <IMG SRC="map.PNG">
//   <AREA SHAPE=RECT COORDS="0.0%,0.0%,50.0%,100.0%" HREF="Jump?Intro">
//   <AREA SHAPE=POLYGON COORDS="10,10,90,10,50,-20" HREF="Object?(FitToWindow=TRUE)Plan">
//   <AREA SHAPE=ELLIPSE COORDS="0t,0t,720t,720t" HREF="Inter Infobase Jump?Guide:4.3.2.1#Intro">
//
// Coordinates are pixels, twips or percent; behind the point stands the number of hundredths, so that "5.3%"
// is 5.03 percent. In the type and the target a backslash takes the next character as it is. The ID of
// another infobase is written, its last word first, and never read.
#pragma once

#include "handlers/hypergraphic/links/link.h"
#include "query/binding/components.h"

namespace handlers::hgx {

constexpr std::string_view kTextSignature = "BRIXAHG2";

struct TextForm {
  std::optional<std::string> imageName;
  Links links;
};

// In any case.
bool IsTextForm(std::string_view file);
// A broken element ends the list; one without type or target is passed over. The queries are those of this
// infobase.
TextForm ReadTextForm(tagTAV* infobase, std::string_view file);
// None when a link's data is damaged.
std::optional<std::string> WriteTextForm(tagTAV* infobase, const std::string& imageName, const Links& links);

// --- What reading and writing share ---

// From HGX_RECTANGLE on.
constexpr std::string_view kShapeWords[] = {"RECT", "ROUNDRECT", "ELLIPSE", "POLYGON"};
constexpr int32_t kRelativePerHundredth = kRelativeSpan / 10000;

// Of a kind that has a flag.
inline std::string_view GetFlagPrefix(const LinkKind& kind) {
  return kind.flag == &common::LinkData::fitsWindow ? "(FitToWindow=" : "(RecordsWithHits=";
}

inline query::Components MakeQueryComponents(tagTAV* infobase) {
  uint32_t locale = 0;
  Tav_GetLocaleA(infobase, nullptr, &locale, nullptr);
  query::Components components(locale);
  components.SetInfobaseVersion(Tav_GetInfobaseVersion(infobase));
  return components;
}

}  // namespace handlers::hgx
