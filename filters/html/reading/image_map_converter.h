// Converts the image maps of a page to AREA tags for a hypergraphic (a picture with links). In the text form
// of a hypergraphic, each of these tags is on a line of its own:
//
//   <AREA SHAPE=RECT COORDS="0,0,40,20" HREF="Web?http\://example.org/">
#pragma once

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "filters/html/reading/anchors.h"
#include "filters/html/syntax/tokenizer.h"
#include "filters/html/text/buffered_text_writer.h"

namespace html {

class ImageMapConverter {
 public:
  ImageMapConverter(std::string_view page, Anchors& anchors) : page_(page), anchors_(anchors) {}

  // Returns the AREA tags for the first map with this name, one per line. `mapReference` is the value of a
  // USEMAP attribute. The map can be anywhere on the page. Returns nullopt if there is no such map, or if the
  // page has already used it for pictures of too many sizes.
  //
  // If the page specifies a size for the picture, the areas refer to this size. Otherwise, `size` is empty,
  // and the areas refer to the picture's own size.
  std::optional<std::string> Find(std::string_view mapReference, PictureSize size);

 private:
  struct AREATAG {
    std::string_view shape;
    std::vector<int32_t> coordinates;
    std::string reference;
  };
  struct IMAGEMAP {
    std::vector<AREATAG> areas;
    std::map<std::pair<int32_t, int32_t>, std::string> lines;  // for each width and height
  };

  static std::optional<AREATAG> ReadArea(const Token& tag);
  void CollectMaps();
  std::string FormatArea(const AREATAG& area, PictureSize size);

  const std::string_view page_;
  Anchors& anchors_;
  // Filled by the first call to `Find`, because few pages use maps.
  std::optional<std::unordered_map<std::string, IMAGEMAP>> maps_;
};

}  // namespace html
