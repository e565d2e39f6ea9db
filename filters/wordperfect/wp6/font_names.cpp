/*
 * Shortens a font name from the end, word by word, until it matches a known face. The known faces
 * are a fixed list plus the TrueType families that fontconfig reports. They are gathered on the
 * first call and kept, so fonts installed while the process runs aren't noticed.
 */
#include "filters/wordperfect/wp6/font_names.h"

#include <fontconfig/fontconfig.h>

#include <memory>
#include <set>
#include <string>

namespace wp::v6 {
namespace {

using Faces = std::set<std::string, std::less<>>;

Faces FindFaces() {
  // Accept these well-known names even if the fonts aren't installed, because this system has substitutes for
  // them under other names.
  Faces faces = {"Arial",  "Arial Black",     "Arial Narrow", "Courier New",
                 "Symbol", "Times New Roman", "Verdana",      "Wingdings"};
  const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> pattern(
      FcPatternBuild(nullptr, FC_FONTFORMAT, FcTypeString, "TrueType", nullptr), FcPatternDestroy);
  const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> wanted(
      FcObjectSetBuild(FC_FAMILY, nullptr), FcObjectSetDestroy);
  if (!pattern || !wanted) return faces;
  const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> fonts(
      FcFontList(nullptr, pattern.get(), wanted.get()), FcFontSetDestroy);
  for (int i = 0; fonts && i < fonts->nfont; ++i) {
    FcChar8* family;
    // The string belongs to the pattern, so the set stores a copy that outlives the font set.
    if (FcPatternGetString(fonts->fonts[i], FC_FAMILY, 0, &family) == FcResultMatch)
      faces.emplace(reinterpret_cast<const char*>(family));
  }
  return faces;
}

}  // namespace

std::string_view StripFontStyle(std::string_view name) {
  static const Faces& faces = *new Faces(FindFaces());
  // For "Arial Narrow Bold", the second pass finds "Arial Narrow" before the shorter "Arial" could
  // be tried. The result is a view into `name`, so it is valid only as long as the caller's
  // characters.
  for (std::string_view face = name;; face = face.substr(0, face.rfind(' '))) {
    if (faces.contains(face)) return face;
    if (face.find(' ') == face.npos) return name;
  }
}

}  // namespace wp::v6
