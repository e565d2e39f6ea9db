/*
 * Finds a name to display for an infobase, falling back from the title property to the locator and
 * then to a localized text. The one-line variant uses the same chain, but reduces a locator to its
 * file name, then replaces control characters and finally limits the length.
 */
#include "uikit/base/infobase_title_and_path.h"

#include <algorithm>

#include "common/infobase_locator.h"
#include "platform/code_page.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/strings.enu.h"

namespace uikit {
namespace {

std::string ReadTitle(tagTAV* infobase) {
  constexpr char kTitleProperty[] = "TTL";
  uint32_t size = 0;
  if (Tav_GetPropertySizeA(infobase, nullptr, 0, kTitleProperty, &size) != TAV_OK) return {};
  std::string title(size, '\0');
  const int32_t code = Tav_ReadPropertyA(infobase, nullptr, 0, kTitleProperty, title.data(), size, nullptr);
  // `c_str()` ends the title at its first null character, so a property that holds only a
  // terminator counts as no title.
  return code == TAV_OK ? title.c_str() : "";
}

// Returns the file name, converted from UTF-8 to the code page that titles use.
std::string NameOfFile(std::string_view locator) {
  const std::string name = platform::GetFileName(common::SplitUIL(locator).path);
  return platform::IsUtf8(name) ? platform::Transliterate(platform::Decode(name, platform::kUtf8)) : name;
}

}  // namespace

std::string Tav_GetTitleA(tagTAV* infobase) {
  if (const std::string title = ReadTitle(infobase); !title.empty()) return title;
  char locator[TAV_PATH_SIZE] = "";
  return Tav_GetUILA(infobase, locator) == TAV_OK ? locator : FastString(msg::kUntitledInfobase);
}

std::string Tav_GetTitleLineA(tagTAV* infobase) {
  constexpr size_t kMaxCharacters = 200;
  std::string line = ReadTitle(infobase);
  if (line.empty()) line = NameOfFile(Tav_GetTitleA(infobase));
  // Without the cast, bytes from 0x80 would be negative where `char` is signed, and accented
  // letters would become spaces.
  std::ranges::replace_if(
      line, [](char character) { return static_cast<uint8_t>(character) < ' '; }, ' ');
  std::string_view rest = line;
  for (size_t count = 0; count < kMaxCharacters && !rest.empty(); ++count) platform::ReadUtf8Character(rest);
  // `rest` is what remains after 200 characters. With 250 ASCII letters it has 50, so the first
  // 200 are kept and "..." is added.
  return rest.empty() ? line : line.substr(0, line.size() - rest.size()) + "...";
}

platform::PathComponents Tav_SplitUIL(std::string_view locator) {
  return platform::FindPathComponents(common::SplitUIL(locator).path);
}

}  // namespace uikit
