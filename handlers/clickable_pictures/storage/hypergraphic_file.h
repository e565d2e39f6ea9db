// The format in which hypergraphics are imported and exported: a text file that contains the name of an image
// file and the areas with their links.
//
//   BRIXAHG2
//   <IMG SRC="map.PNG">
//   <AREA SHAPE=RECT COORDS="0.0%,0.0%,50.0%,100.0%" HREF="Jump?Intro">
//   <AREA SHAPE=POLYGON COORDS="10,10,90,10,50,-20" HREF="Object?(FitToWindow=TRUE)Plan">
//   <AREA SHAPE=ELLIPSE COORDS="0t,0t,720t,720t" HREF="Inter Infobase Jump?Guide:4.3.2.1#Intro">
//
// Coordinates are in pixels, twips (t) or percent. The digits after the point are the number of hundredths,
// so "5.3%" means 5.03 percent. In link types and targets, a backslash removes the special meaning of the
// next character. IDs of other infobases are written with the last 32 bits first, and ignored when the file
// is read.
#pragma once

#include "handlers/clickable_pictures/links/link.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace handlers::hgx {

constexpr std::string_view kTextSignature = "BRIXAHG2";

struct HypergraphicFile {
  std::optional<std::string> imageName;
  Links links;
};

// Reports whether the file begins with kTextSignature, ignoring case.
bool IsTextForm(std::string_view file);
// Reads a text file with links. Stops at the first invalid element, and skips areas without a link type or
// target. Queries are interpreted according to the language and version of this infobase.
HypergraphicFile ReadHypergraphicFile(tagTAV* infobase, std::string_view file);
// Returns nullopt if the data of a link is damaged.
std::optional<std::string> WriteTextForm(tagTAV* infobase, const std::string& imageName, const Links& links);

// --- Used for both reading and writing ---

// The names of the shapes, starting with HGX_RECTANGLE.
constexpr std::string_view kShapeWords[] = {"RECT", "ROUNDRECT", "ELLIPSE", "POLYGON"};
constexpr int32_t kRelativePerHundredth = kRelativeSpan / 10000;

// Returns the text before the value of the link's option, such as "(FitToWindow=". `kind` must be a type of
// link that has an option.
inline std::string_view GetFlagPrefix(const LinkKind& kind) {
  return kind.flag == &common::LinkData::fitsWindow ? "(FitToWindow=" : "(RecordsWithHits=";
}

inline query::QueryTranslationDispatcher MakeQueryTranslationDispatcher(tagTAV* infobase) {
  uint32_t locale = 0;
  Tav_GetLocaleA(infobase, nullptr, &locale, nullptr);
  query::QueryTranslationDispatcher components(locale);
  components.SetInfobaseVersion(Tav_GetInfobaseVersion(infobase));
  return components;
}

}  // namespace handlers::hgx
