/*
 * Derives names from text or bytes, and recognizes style names by their form. Text becomes one
 * line of Windows-1252, and a checksum of the original is added only if letters were lost. No
 * state is kept between calls.
 */
#include "filters/kit/style_and_object_name_generator.h"

#include <algorithm>

#include "common/cryptography.h"
#include "filters/kit/filter.h"
#include "platform/code_page.h"

namespace flt {
namespace {

constexpr size_t kMaxName = 127;

// Returns a checksum of the text without its blanks. The algorithm must never change, because names that end
// with this checksum are stored in infobases.
std::string ComputeNameChecksum(std::u32string_view text) {
  // This is FNV-1a, but over whole code points instead of bytes.
  uint32_t sum = 0x811C9DC5;
  for (const char32_t code : text)
    if (code > ' ') sum = (sum ^ code) * 0x01000193;
  std::string digits;
  // Folds the upper half into the lower one, so that the four digits depend on all 32 bits.
  for (const int shift : {12, 8, 4, 0}) digits += "0123456789abcdef"[(sum ^ sum >> 16) >> shift & 15];
  return digits;
}

std::string CutTo(size_t length, std::string name) {
  name.erase(0, name.find_first_not_of(' '));
  name.resize(std::min(name.size(), length));
  // The cut can leave a blank at the end. If the name is empty, npos + 1 gives 0, which is valid
  // here.
  name.erase(name.find_last_not_of(' ') + 1);
  return name;
}

}  // namespace

std::string MakeValidName(std::u32string_view text) {
  size_t missing = 0;
  const std::string name = ToSingleLine(platform::Transliterate(text, &missing));
  if (!missing) return CutTo(kMaxName, name);
  const std::string checksum = ' ' + ComputeNameChecksum(text);
  // The blank and four digits take 5 of the 127 bytes, so the name itself gets at most 122.
  return CutTo(kMaxName - checksum.size(), name) + checksum;
}

std::string MakeNameFromContent(std::string_view prefix, std::string_view content) {
  common::MD5Digest digest;
  if (!common::ComputeMD5({{reinterpret_cast<const uint8_t*>(content.data()), content.size()}}, &digest))
    Fail(TFERR_GENERAL);
  std::string name(prefix);
  for (size_t i = 0; i < digest.size(); ++i)  // formatted like a GUID: 8-4-4-4-12 digits
    name += (i == 4 || i == 6 || i == 8 || i == 10 ? "-" : "") + common::FormatPrintf("%02x", {digest[i]});
  return name;
}

int32_t GetHeadingLevel(std::string_view styleName) {
  constexpr std::string_view kHeading = "heading ";
  styleName = styleName.substr(0, styleName.find_first_of(",;"));
  // Comparing the length first keeps back() away from an empty string and rejects "heading 10".
  const bool isHeading = styleName.size() == kHeading.size() + 1 && styleName.back() >= '1' &&
                         styleName.back() <= '9' &&
                         platform::EqualNoCase(styleName.substr(0, kHeading.size()), kHeading);
  return isHeading ? styleName.back() - '0' : 0;
}

bool IsListLabelStyle(std::string_view styleName) {
  constexpr std::string_view kListLabel = "ListLabel ";
  // Without the length check, "ListLabel " would pass, because nothing after it could fail the
  // digit test.
  return styleName.size() > kListLabel.size() && styleName.starts_with(kListLabel) &&
         styleName.find_first_not_of("0123456789", kListLabel.size()) == styleName.npos;
}

}  // namespace flt
