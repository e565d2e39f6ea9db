#include "platform/mixed_text.h"

#include <algorithm>

#include "platform/code_page.h"
#include "platform/damaged_utf8_reader.h"

namespace platform {
namespace {

bool IsLatinLetter(char32_t code) {
  return (code >= 'A' && code <= 'Z') || (code >= 'a' && code <= 'z') || (code >= 0xC0 && code < 0x250);
}

// Returns whether the text begins with the last letter of a name and the closing German quotation mark, both
// in Windows-1252. These two bytes, such as "\xDF\x93" after "Stra", could also be a UTF-8 character. But
// that character would be a rare letter, usually from another script, which is unlikely at the end of a Latin
// word.
bool EndsQuotedName(std::string_view text, char32_t before) {
  constexpr char32_t kOpeningQuote = 0x201E;
  constexpr char kClosingQuote = '\x93';
  const uint8_t letter = text[0], next = text.size() > 2 ? text[2] : ' ';
  return letter >= 0xC6 && letter <= 0xDF && text.size() > 1 && text[1] == kClosingQuote &&
         (before == kOpeningQuote || IsLatinLetter(before)) && next < 0x80 && !IsLatinLetter(next);
}

}  // namespace

std::string MixedToUtf8(std::string_view text) {
  std::string converted;
  converted.reserve(text.size());
  for (char32_t code = 0; !text.empty(); AppendUtf8(code, &converted)) {
    if (EndsQuotedName(text, code)) {
      code = ToUnicode(static_cast<uint8_t>(text[0]));
      text.remove_prefix(1);
    } else {
      code = ReadDamagedUtf8Character(text);
    }
  }
  return converted;
}

std::string MixedToRecordText(std::string_view text) {
  return FromUtf8(MixedToUtf8(text));
}

std::string JoinFirstLines(const std::vector<std::string>& lines, std::string_view moreFormat) {
  constexpr size_t kMaxLines = 10, kMaxBytes = 1000;
  std::string list;
  size_t count = 0;
  for (; count < std::min(lines.size(), kMaxLines); ++count) {
    if (count > 0 && list.size() + lines[count].size() > kMaxBytes) break;
    list += (count > 0 ? "\n" : "") + lines[count];
  }
  if (count == lines.size()) return list;
  return list + '\n' +
         std::string(moreFormat).replace(moreFormat.find("%d"), 2, std::to_string(lines.size() - count));
}

}  // namespace platform
