/*
 * Brings pages into UTF-8, and text from them into Windows-1252. For a page, `TakeEncoding`
 * settles on one code page and removes the byte order mark, and then the remaining bytes are
 * decoded. Declared names go through `FindCodePage`, so an unknown name counts as no declaration
 * and the search goes on. Both conversions for the infobase share `Convert`, and pass it what to
 * write for a character without a similar one.
 */
#include "filters/html/syntax/page_encoding.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/tokenizer.h"
#include "platform/code_page.h"
#include "platform/damaged_utf8_reader.h"

namespace html {
namespace {

using namespace platform;

constexpr size_t kHeadSize = 8192;  // A page must declare its encoding within these first bytes.
// The number of the standard's part is added: "iso-8859-2" is 28592.
constexpr uint32_t kIsoPages = 28590;

std::optional<uint32_t> FindCodePage(std::string_view name) {
  // clang-format off
  constexpr std::pair<std::string_view, uint32_t> kNames[] = {
      {"utf-8", kUtf8}, {"utf8", kUtf8}, {"utf-16", kUtf16}, {"utf-16le", kUtf16}, {"utf-16be", kUtf16BigEndian},
      {"iso-8859-1", kWindowsLatin}, {"iso8859-1", kWindowsLatin}, {"iso_8859-1", kWindowsLatin},
      {"latin1", kWindowsLatin}, {"latin-1", kWindowsLatin}, {"us-ascii", kWindowsLatin}, {"ascii", kWindowsLatin},
      {"latin2", kIsoPages + 2}, {"macintosh", kMacintosh}, {"koi8-r", 20866}, {"koi8-u", 21866},
      {"shift_jis", 932}, {"euc-jp", 51932}, {"gb2312", 936}, {"gbk", 936}, {"gb18030", 54936}, {"big5", 950},
      {"euc-kr", 949}};
  constexpr std::pair<std::string_view, uint32_t> kFamilies[] = {
      {"iso-8859-", kIsoPages}, {"iso8859-", kIsoPages}, {"iso_8859-", kIsoPages}, {"windows-", 0}, {"cp", 0}, {"ibm", 0}};
  // clang-format on
  name = Trim(name);
  // Exact names come first because "iso-8859-1" must give Windows-1252, not 28591 from its family.
  for (const auto& [known, page] : kNames)
    if (common::EqualIgnoringAsciiCase(name, known)) return page;
  for (const auto& [start, first] : kFamilies) {
    uint16_t number = 0;
    // The number stays 0 if there are no digits or if it exceeds 16 bits. Anything after the
    // digits is ignored, so "cp1251x" is read as 1251.
    if (StartsWithIgnoringCase(name, start))
      std::from_chars(name.data() + start.size(), name.data() + name.size(), number);
    if (number && IsKnownCodePage(first + number)) return first + number;
  }
  return std::nullopt;
}

// Returns the code page from a declaration such as "text/html; charset=utf-8".
std::optional<uint32_t> FindParameter(std::string_view text, std::string_view parameter) {
  // `parameter` must be in lower case, since it is searched for in lowered text. The position also
  // fits the original text because lowering ASCII letters keeps the length.
  const size_t at = common::ToAsciiLower(text).find(parameter);
  if (at == text.npos) return std::nullopt;
  // From "charset = 'utf-8'; a=b", trimming leaves "utf-8'; a=b", which is then cut at the quote.
  std::string_view value = Trim(text.substr(at + parameter.size()), " \t=\"'");
  return FindCodePage(TakeUntil(value, " ;\"'"));
}

// A meta tag with an unknown encoding doesn't end the search. The XML declaration is asked last,
// as the tokenizer skips it.
std::optional<uint32_t> FindDeclared(std::string_view head) {
  Tokenizer tokens(head);
  while (const Token* tag = tokens.Next()) {
    if (!tag->IsStart() || !common::EqualIgnoringAsciiCase(tag->name, "meta")) continue;
    if (const auto page = FindCodePage(tag->SearchForAttr("charset").value_or(""))) return page;
    if (!tag->HasAttr("http-equiv")) continue;
    if (const auto page = FindParameter(tag->SearchForAttr("content").value_or(""), "charset")) return page;
  }
  return head.starts_with("<?xml") ? FindParameter(TakeUntil(head, ">"), "encoding") : std::nullopt;
}

uint32_t TakeEncoding(std::string& bytes, std::string_view contentType) {
  constexpr std::pair<std::string_view, uint32_t> kMarks[] = {
      {"\xEF\xBB\xBF", kUtf8}, {"\xFF\xFE", kUtf16}, {"\xFE\xFF", kUtf16BigEndian}};
  for (const auto& [mark, page] : kMarks) {
    if (!bytes.starts_with(mark)) continue;
    bytes.erase(0, mark.size());
    return page;
  }
  // The server is believed even if it says UTF-16, unlike the page itself below.
  if (const auto page = FindParameter(contentType, "charset")) return *page;
  // If the declaration can be read one byte per character, the page can't be encoded in UTF-16, even if the
  // declaration says so.
  const auto own = FindDeclared(std::string_view(bytes).substr(0, kHeadSize));
  if (own && own != kUtf16 && own != kUtf16BigEndian) return *own;
  Utf8Detector guess;
  guess.Add(bytes);
  return guess.IsUtf8() ? kUtf8 : kWindowsLatin;
}

// Copies runs of ASCII at once and handles other characters singly. `otherwise` may return a
// character or a string.
template <typename Otherwise>
std::string Convert(std::string_view text, Otherwise otherwise) {
  std::string converted;
  while (true) {
    const size_t plain = std::ranges::find_if_not(text, IsAscii) - text.begin();
    converted += text.substr(0, plain);
    text.remove_prefix(plain);
    if (text.empty()) return converted;
    const std::string_view before = text;
    if (const std::optional<char32_t> code = ReadUtf8Character(text); !code) {
      // No character could be read, so the bytes that the reader passed over are copied as they
      // are.
      converted += before.substr(0, before.size() - text.size());
    } else if (!AppendTransliterated(*code, &converted)) {
      converted += otherwise(*code);
    }
  }
}

}  // namespace

std::string ConvertPageToUtf8(std::string bytes, std::string_view contentType) {
  const uint32_t page = TakeEncoding(bytes, contentType);
  if (page == kUtf8) return bytes;
  if (page == kWindowsLatin) return ToUtf8(bytes);
  std::string text;
  for (const char32_t code : Decode(bytes, page)) AppendUtf8(code, &text);
  return text;
}

std::string ToInfobaseText(std::string_view text) {
  return Convert(text, [](char32_t) { return '?'; });
}

std::string ToInfobaseName(std::string_view text) {
  // With "?" for each missing character, two different names could become the same.
  std::string name = Convert(text, [](uint32_t code) { return '&' + std::to_string(code) + ';'; });
  std::ranges::replace_if(name, IsControl, ' ');
  return name;
}

}  // namespace html
