/*
 * Turns a picture's links into the text form of a hypergraphic: a signature, a line that names the
 * image, then one AREA line per link in list order. Each line combines the link's shape, its
 * coordinates and its escaped type and target. Stored queries are decoded to readable text before
 * they are escaped. If the target of one link can't be found or decoded, the whole text is given
 * up and the caller gets no value.
 */
#include <array>
#include <bit>

#include "handlers/clickable_pictures/storage/hypergraphic_file.h"

namespace handlers::hgx {
namespace {

using common::LinkData;

constexpr char kLineEnd[] = "\">\r\n";

// Adds backslashes before special characters. Ignores everything after a zero byte.
std::string Escaped(std::string_view text) {
  std::string escaped;
  for (const char c : text.substr(0, text.find('\0'))) {
    if (std::string_view(":\"\\#?").find(c) != text.npos) escaped += '\\';
    escaped += c;
  }
  return escaped;
}

std::string Coordinate(int32_t value, uint8_t unit) {
  if (unit != HGX_RELATIVE) return std::to_string(value) + (unit == HGX_TWIPS ? "t" : "");
  // The sign is handled apart from the digits, because the division would lose it for values
  // between 0% and -1%. It is left out if nothing but zero remains, which avoids "-0.0%".
  const int32_t hundredths = std::abs(value) / kRelativePerHundredth;
  return (value < 0 && hundredths > 0 ? "-" : "") + std::to_string(hundredths / 100) + "." +
         std::to_string(hundredths % 100) + "%";
}

std::string Coordinates(const Link& link) {
  std::string list;
  for (const ZPOINT point : link.points)
    list += (list.empty() ? "" : ",") + Coordinate(point.x, link.unit) + "," + Coordinate(point.y, link.unit);
  return list;
}

std::string InfobaseReference(const LinkData& target) {
  const auto words = std::bit_cast<std::array<uint32_t, 4>>(target.infobaseId);
  char id[sizeof ":12345678.12345678.12345678.12345678#"];
  // Prints the last word first. The colon and the number sign are added after escaping, so that
  // they remain delimiters.
  snprintf(id, sizeof id, ":%X.%X.%X.%X#", words[3], words[2], words[1], words[0]);
  return Escaped(target.locator) + id;
}

std::optional<std::string> TargetText(const Link& link, query::QueryTranslationDispatcher& queries,
                                      const char* queryOptions) {
  const LinkKind* kind = FindLinkKind(link.Type());
  // An unknown type isn't an error: its area is written with nothing after the question mark.
  if (!kind) return "";
  const std::optional<LinkData> target = link.Target();
  if (!target) return std::nullopt;
  std::string goal = *target.*kind->target;
  if (kind->target == &LinkData::query) {
    query::ComponentResult typed = queries.Decode(goal, queryOptions);
    if (typed.code != QUERY_OK) return std::nullopt;
    goal = std::move(typed.text);
  }
  // The prefixes stay unescaped. A query for "tax" becomes "(RecordsWithHits=FALSE)tax".
  std::string text = common::IsInterInfobaseLink(kind->type) ? InfobaseReference(*target) : "";
  if (kind->flag) text.append(GetFlagPrefix(*kind)).append(*target.*kind->flag ? "TRUE)" : "FALSE)");
  return text + Escaped(goal);
}

}  // namespace

std::optional<std::string> WriteTextForm(tagTAV* infobase, const std::string& imageName, const Links& links) {
  query::QueryTranslationDispatcher queries = MakeQueryTranslationDispatcher(infobase);
  const bool isOlder = Tav_GetInfobaseVersion(infobase) < query::kCurrentInfobaseVersion;
  std::string file = std::string(kTextSignature) + "\r\n<IMG SRC=\"" + imageName + kLineEnd;
  for (const Link& link : links) {
    const auto target = TargetText(link, queries, isOlder ? query::kOlderStoredOption : "");
    if (!target) return std::nullopt;
    file += "<AREA SHAPE=" + std::string(kShapeWords[link.shape - HGX_RECTANGLE]) + " COORDS=\"" +
            Coordinates(link) + "\" HREF=\"" + Escaped(link.typeName) + "?" + *target + kLineEnd;
  }
  return file;
}

}  // namespace handlers::hgx
