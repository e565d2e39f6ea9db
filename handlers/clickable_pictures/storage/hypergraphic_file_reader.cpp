#include <algorithm>

#include "common/ascii_case.h"
#include "handlers/clickable_pictures/storage/hypergraphic_file.h"
#include "handlers/decoded_image.h"

namespace handlers::hgx {
namespace {

using common::LinkData;

constexpr size_t kMaxImageName = 4095, kMaxPoints = INT16_MAX;
constexpr size_t kRoomForId = 16;  // the data of a link whose target has no ID yet is padded with zeros to
                                   // this size
constexpr int32_t kMaxNumber = 1'000'000;
constexpr std::string_view kBlanks = " \t\n\v\f\r";

// Reads parts of the text. If a required part is missing, `IsBroken` returns true from then on.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : rest_(text) {}

  bool IsBroken() const { return isBroken_; }
  void Need(bool condition) { isBroken_ |= !condition; }

  // Skips blanks. If `word` comes next, ignoring case, skips it as well and returns true.
  bool Accept(std::string_view word) {
    SkipBlanks();
    if (!common::EqualIgnoringAsciiCase(rest_.substr(0, word.size()), word)) return false;
    rest_.remove_prefix(word.size());
    return true;
  }
  void Expect(std::string_view word) { Need(Accept(word)); }

  // Returns the text up to the next of these characters. Skips the text and the character.
  std::string_view Until(std::string_view ends) {
    const std::string_view text = rest_.substr(0, rest_.find_first_of(ends));
    Need(text.size() < rest_.size());
    rest_.remove_prefix(std::min(text.size() + 1, rest_.size()));
    return text;
  }

  // Like `Until`, but a character that follows a backslash doesn't end the text. Removes these backslashes.
  // Also returns the character that ended the text.
  std::pair<std::string, char> UntilUnescaped(std::string_view ends) {
    std::string text;
    while (!rest_.empty() && ends.find(rest_[0]) == ends.npos) {
      if (rest_[0] == '\\' && rest_.size() > 1) Take();
      text += Take();
    }
    Need(!rest_.empty());
    return {std::move(text), rest_.empty() ? '\0' : Take()};
  }

  // Reads a number, and returns it in hundredths. For example, returns 525 for "5.25".
  int32_t Value() {
    const bool isNegative = Accept("-");
    Need(IsAtDigit());
    int32_t whole = 0, hundredths = 0;
    while (IsAtDigit()) whole = std::min(whole * 10 + (Take() - '0'), kMaxNumber);
    if (rest_.starts_with('.')) Take();
    while (IsAtDigit())
      if (const int32_t digit = Take() - '0'; hundredths < 10) hundredths = hundredths * 10 + digit;
    return (whole * 100 + hundredths) * (isNegative ? -1 : 1);
  }

  // Returns the unit after a number. No unit means pixels.
  uint8_t Unit() { return Accept("%") ? HGX_RELATIVE : Accept("t") ? HGX_TWIPS : HGX_PIXELS; }

 private:
  void SkipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(kBlanks), rest_.size())); }
  bool IsAtDigit() const { return !rest_.empty() && rest_[0] >= '0' && rest_[0] <= '9'; }
  char Take() {
    const char c = rest_[0];
    rest_.remove_prefix(1);
    return c;
  }

  std::string_view rest_;
  bool isBroken_ = false;
};

// Returns the name of the image file. If the next element is not an image, returns nullopt without skipping
// anything.
std::optional<std::string> ReadImageElement(Scanner& in) {
  Scanner element = in;
  element.Until("<");
  element.Expect("IMG");
  element.Expect("SRC=\"");
  const std::string_view name = element.Until("\"");
  element.Until(">");
  if (element.IsBroken() || name.size() > kMaxImageName) return std::nullopt;
  in = element;
  return std::string(name);
}

uint8_t ReadShape(Scanner& in) {
  in.Expect("SHAPE=");
  const std::string_view word = in.Until(kBlanks);
  const auto found = std::ranges::find_if(
      kShapeWords, [&](std::string_view known) { return common::EqualIgnoringAsciiCase(word, known); });
  in.Need(found != std::end(kShapeWords));
  return static_cast<uint8_t>(HGX_RECTANGLE + (found - kShapeWords));
}

// Converts the coordinates, which are in hundredths of the file's unit. Pixels and twips are stored as twips,
// or as pixels if they are too large to be stored as twips. Percentages are stored as relative positions.
void ConvertCoordinates(Link* link) {
  const auto scale = [&](int32_t times, int32_t by) {
    for (ZPOINT& point : link->points) point = {point.x / by * times, point.y / by * times};
  };
  if (link->unit == HGX_RELATIVE) return scale(kRelativePerHundredth, 1);
  scale(link->unit == HGX_PIXELS ? kTwipsPerPixel : 1, 100);
  const bool fits = std::ranges::all_of(link->points, [](ZPOINT point) {
    return std::max(std::abs(point.x), std::abs(point.y)) <= kMaxCoordinate;
  });
  link->unit = fits ? HGX_TWIPS : HGX_PIXELS;
  if (!fits) scale(1, kTwipsPerPixel);
}

// Reads the coordinates of an area. The unit of the first value applies to all values.
void ReadCoordinates(Scanner& in, Link* link) {
  in.Expect("COORDS=\"");
  for (bool goesOn = true; goesOn && !in.IsBroken();) {
    const int32_t x = in.Value();
    if (link->points.empty()) link->unit = in.Unit();
    in.Until(",");
    link->points.push_back({x, in.Value()});
    in.Unit();
    if (link->shape == HGX_POLYGON) {
      goesOn = in.Accept(",");
    } else if ((goesOn = link->points.size() == 1)) {
      in.Until(",");
    }
  }
  in.Until("\"");
  in.Need(link->points.size() <= kMaxPoints);
  ConvertCoordinates(link);
}

struct TargetParts {
  std::string infobase, last;
};

TargetParts ReadTargetParts(Scanner& in) {
  TargetParts parts;
  while (!in.IsBroken()) {
    auto [text, end] = in.UntilUnescaped(":#\"");
    if (end == '"') return {std::move(parts.infobase), std::move(text)};
    if (end == ':' || parts.infobase.empty()) parts.infobase = std::move(text);
  }
  return parts;
}

// Sets the link's target. Returns false if the target isn't valid for the link's type. The file contains only
// the names of destinations and objects, so their IDs remain empty for now.
bool GiveTarget(const TargetParts& parts, query::QueryTranslationDispatcher& queries, Link* link) {
  const LinkKind* kind = FindLinkKind(link->Type());
  if (!kind) return true;
  LinkData target{.type = kind->type, .locator = parts.infobase};
  std::string& goal = target.*kind->target = parts.last;
  if (kind->flag) {
    const std::string_view opening = GetFlagPrefix(*kind);
    const size_t closing = goal.find(')');
    if (!common::EqualIgnoringAsciiCase(goal.substr(0, opening.size()), opening) || closing == goal.npos)
      return false;
    target.*kind->flag = common::ToAsciiLower(goal[opening.size()]) == 't';
    goal.erase(0, closing + 1);
  }
  if (kind->target == &LinkData::query) {
    query::ComponentResult stored = queries.Encode(goal);
    if (stored.code != QUERY_OK) return false;
    goal = std::move(stored.text);
  }
  if (!link->SetTarget(target)) return false;
  if (kind->itemClass) link->data.resize(kRoomForId);
  return true;
}

// Reads an area. Returns nullopt if the area has no link type or target, or if its element is invalid. After
// an invalid element, `in.IsBroken` returns true.
std::optional<Link> ReadAreaElement(Scanner& in, query::QueryTranslationDispatcher& queries) {
  in.Until("<");
  in.Expect("AREA");
  Link link{.shape = ReadShape(in)};
  ReadCoordinates(in, &link);
  in.Expect("HREF=\"");
  link.typeName = in.UntilUnescaped("?").first.c_str();
  in.Need(link.typeName.size() <= common::kMaxLinkName);
  const TargetParts parts = ReadTargetParts(in);
  if (in.IsBroken() || link.typeName.empty() || parts.last.empty()) return std::nullopt;
  in.Need(GiveTarget(parts, queries, &link));
  in.Until(">");
  return in.IsBroken() ? std::nullopt : std::optional(std::move(link));
}

}  // namespace

bool IsTextForm(std::string_view file) {
  return common::EqualIgnoringAsciiCase(file.substr(0, kTextSignature.size()), kTextSignature);
}

HypergraphicFile ReadHypergraphicFile(tagTAV* infobase, std::string_view file) {
  query::QueryTranslationDispatcher queries = MakeQueryTranslationDispatcher(infobase);
  Scanner in(file);
  HypergraphicFile form{.imageName = ReadImageElement(in)};
  while (!in.IsBroken())
    if (std::optional<Link> link = ReadAreaElement(in, queries)) form.links.push_back(std::move(*link));
  for (Link& link : form.links) ResolveTarget(infobase, &link);
  return form;
}

}  // namespace handlers::hgx
