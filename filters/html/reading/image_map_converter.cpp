/*
 * Turns the MAP and AREA elements of a page into the lines that a hypergraphic needs. The first
 * lookup scans the whole page and stores the areas of each named map in pixels. Links are resolved
 * and coordinates converted only when a map is requested for a certain picture size, and the
 * finished lines are kept for further pictures of that size.
 */
#include "filters/html/reading/image_map_converter.h"

#include "filters/html/syntax/character_classes.h"
#include "filters/html/text/attribute_values.h"

namespace html {
namespace {

enum Shape : uint32_t { kEllipse, kRectangle, kPolygon };

constexpr size_t kMinPoints = 3, kMaxPoints = 255;
// Each size requires another copy of the picture and its areas.
constexpr size_t kMaxSizes = 50;
// The limit keeps the sums of center and radius small: they can't exceed 65534 in either
// direction.
constexpr int32_t kMaxCoordinate = 32767;

std::vector<int32_t> ReadCoordinates(std::string_view text) {
  std::vector<int32_t> numbers;
  while (!text.empty() && numbers.size() < 2 * kMaxPoints) {
    // In "10, 20", the comma and the blank both end a piece. The empty piece between them is
    // skipped and doesn't count as a 0.
    if (const std::string_view number = TakeUntil(text, ", \t\r\n"); !number.empty())
      numbers.push_back(std::clamp(ReadNumber(number), -kMaxCoordinate, kMaxCoordinate));
  }
  return numbers;
}

std::optional<std::string> NameOfMap(const Token& tag) {
  if (!tag.IsStart()) return std::nullopt;
  const auto name = tag.SearchForAttr("name");
  return name ? name : tag.SearchForAttr("id");
}

std::string Escape(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    // A quotation mark would otherwise end the HREF attribute. The question mark after "Jump" or
    // "Web" is added later without a backslash, which distinguishes it from those in the target.
    if (std::string_view(":\"\\#?").find(c) != text.npos) escaped += '\\';
    escaped += c;
  }
  return escaped;
}

// Returns the coordinate in percent of the picture's width or height, with two digits after the point. If
// `length` is 0, returns the number of pixels.
std::string FormatCoordinate(int32_t pixels, int32_t length) {
  if (length == 0) return std::to_string(pixels);
  // `length` is in twips, so the pixels are converted too. For 25 pixels in a picture 200 pixels
  // wide, the result is 1250, which is written as "12.50%".
  const int64_t hundredths = int64_t{std::abs(pixels)} * PixelsToTwips(1) * 10'000 / length;
  // Adding 100 and removing the first digit keeps a leading zero: 5 becomes 105, then "05".
  const std::string digits = std::to_string(hundredths % 100 + 100).substr(1);
  return (pixels < 0 ? "-" : "") + std::to_string(hundredths / 100) + '.' + digits + '%';
}

}  // namespace

std::optional<ImageMapConverter::AREATAG> ImageMapConverter::ReadArea(const Token& tag) {
  const auto reference = tag.SearchForAttr("href");
  const auto shape = ReadKeyword(tag.SearchForAttr("shape").value_or("rect"), {{"circ", kEllipse},
                                                                               {"circle", kEllipse},
                                                                               {"rect", kRectangle},
                                                                               {"rectangle", kRectangle},
                                                                               {"poly", kPolygon},
                                                                               {"polygon", kPolygon}});
  if (!tag.IsStart() || !reference) return std::nullopt;
  std::vector<int32_t> n = ReadCoordinates(tag.SearchForAttr("coords").value_or(""));
  // A circle is given by its center and radius, but an ellipse by its bounding box: 50,40,10
  // becomes 40,30,60,50.
  if (shape == kEllipse && n.size() >= 3)
    return AREATAG{"ELLIPSE", {n[0] - n[2], n[1] - n[2], n[0] + n[2], n[1] + n[2]}, *reference};
  if (shape == kRectangle && n.size() >= 4) return AREATAG{"RECT", {n[0], n[1], n[2], n[3]}, *reference};
  if (shape != kPolygon || n.size() < 2 * kMinPoints) return std::nullopt;
  // Drops an x coordinate without a y coordinate, so 7 numbers become 6.
  n.resize(n.size() / 2 * 2);
  return AREATAG{"POLYGON", std::move(n), *reference};
}

void ImageMapConverter::CollectMaps() {
  maps_.emplace();
  IMAGEMAP* open = nullptr;
  VisibleTokens tokens(page_);
  while (const Token* tag = tokens.Next()) {
    if (tag->element == Element::kMap) {
      // Start and end tags both close the current map, so areas outside a map are ignored.
      open = nullptr;
      if (const auto name = NameOfMap(*tag)) {
        // Only the first map with a name collects areas. For a repeated name, `open` stays null.
        // The pointer remains valid when further maps are added.
        const auto [map, isFirst] = maps_->try_emplace(common::ToAsciiLower(*name));
        if (isFirst) open = &map->second;
      }
    } else if (auto area = open && tag->element == Element::kArea ? ReadArea(*tag) : std::nullopt) {
      open->areas.push_back(std::move(*area));
    }
  }
}

std::optional<std::string> ImageMapConverter::Find(std::string_view mapReference, PictureSize size) {
  if (!maps_) CollectMaps();
  const auto found = maps_->find(common::ToAsciiLower(mapReference.substr(mapReference.starts_with('#'))));
  if (found == maps_->end()) return std::nullopt;
  IMAGEMAP& map = found->second;
  const std::pair key(size.width, size.height);
  // The limit applies to new sizes only. Sizes that were converted before are still answered.
  if (map.lines.size() >= kMaxSizes && !map.lines.contains(key)) return std::nullopt;
  const auto [lines, isNew] = map.lines.try_emplace(key);
  if (isNew)
    for (const AREATAG& area : map.areas) lines->second += FormatArea(area, size);
  return lines->second;
}

std::string ImageMapConverter::FormatArea(const AREATAG& area, PictureSize size) {
  const std::optional<Link> link = anchors_.ResolveLink(area.reference);
  // An area whose link can't be resolved is left out, and the rest of the map is kept.
  if (!link) return "";
  std::string coordinates;
  for (size_t i = 0; i < area.coordinates.size(); ++i)
    coordinates +=
        (i == 0 ? "" : ",") + FormatCoordinate(area.coordinates[i], i % 2 == 0 ? size.width : size.height);
  return "<AREA SHAPE=" + std::string(area.shape) + " COORDS=\"" + coordinates + "\" HREF=\"" +
         (link->code == TF_JUMP_LINK ? "Jump?" : "Web?") + Escape(link->target) + "\">\r\n";
}

}  // namespace html
