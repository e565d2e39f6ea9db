/*
 * Converts text between code pages and UTF-32 with the `iconv` functions of the C library.
 * `Decode` reads UTF-8 by itself, and both directions use the single-byte functions `ToUnicode`
 * and `FromUnicode` for `kWindowsLatin` and for code pages that `iconv` doesn't know. Everything
 * else goes through a `Converter`, which holds one process-wide lock as long as it exists. A
 * thread must therefore never create a second `Converter` while its first one is alive.
 */
#include <iconv.h>

#include <cerrno>
#include <map>
#include <mutex>

#include "platform/code_page.h"

namespace platform {
namespace {

// Because the name includes the byte order, no byte order mark is added, and on a little-endian
// machine the output can be stored directly as `char32_t`.
constexpr char kUtf32[] = "UTF-32LE";
const auto kNoConverter = reinterpret_cast<iconv_t>(-1);

std::string GetEncodingName(uint32_t codePage) {
  constexpr std::pair<uint32_t, const char*> kNames[] = {{kUtf16, "UTF-16LE"},
                                                         {kUtf16BigEndian, "UTF-16BE"},
                                                         {1361, "JOHAB"},
                                                         {kMacintosh, "MACINTOSH"},
                                                         {10007, "MAC-CYRILLIC"},
                                                         {10017, "MAC-UK"},
                                                         {10029, "MAC-CENTRALEUROPE"},
                                                         {10079, "MAC-IS"},
                                                         {20866, "KOI8-R"},
                                                         {21866, "KOI8-U"},
                                                         {51932, "EUC-JP"},
                                                         {54936, "GB18030"}};
  for (const auto& [number, name] : kNames)
    if (number == codePage) return name;
  // For example, 28605 becomes "ISO-8859-15".
  if (codePage > 28590 && codePage <= 28606) return "ISO-8859-" + std::to_string(codePage - 28590);
  return "CP" + std::to_string(codePage);
}

// Converts text between UTF-32 and another encoding. Opening a converter of the C library is slow, and
// filters convert only one character at a time. Each converter is therefore kept open, and only one thread at
// a time can use it.
class Converter {
 public:
  Converter(uint32_t codePage, bool encodes) : lock_(GetOpenConverters().mutex) {
    // A failed attempt is kept too, as `kNoConverter`, so an unknown code page is looked up only
    // once.
    const auto [kept, isNew] = GetOpenConverters().converters.try_emplace({codePage, encodes});
    if (isNew) {
      const std::string name = GetEncodingName(codePage);
      kept->second = encodes ? iconv_open(name.c_str(), kUtf32) : iconv_open(kUtf32, name.c_str());
    }
    converter_ = kept->second;
  }
  bool IsOpen() const { return converter_ != kNoConverter; }

  // Converts up to the end of the input or the first invalid character, and removes the converted part from
  // `in`.
  template <class Text>
  void Convert(std::string_view& in, Text* out) {
    char* from = const_cast<char*>(in.data());
    size_t left = in.size();
    // E2BIG only means that the buffer of this block was full. Any other error ends the loop, with
    // `left` still counting the bytes that were not converted.
    while (ConvertBlock(&from, &left, out) == E2BIG) {
    }
    // Some converters hold back a letter until they know whether an accent follows. This call outputs the
    // letter.
    ConvertBlock(nullptr, nullptr, out);
    in.remove_prefix(in.size() - left);
  }

 private:
  struct OpenConverters {
    std::mutex mutex;
    std::map<std::pair<uint32_t, bool>, iconv_t> converters;
  };
  static OpenConverters& GetOpenConverters() {
    // Never deleted, so destructors of static objects can still convert text while the process
    // exits.
    static OpenConverters& kept = *new OpenConverters;
    return kept;
  }

  template <class Text>
  int ConvertBlock(char** from, size_t* left, Text* out) {
    typename Text::value_type buffer[256];
    char* to = reinterpret_cast<char*>(buffer);
    size_t space = sizeof buffer;
    const int error = iconv(converter_, from, left, &to, &space) == static_cast<size_t>(-1) ? errno : 0;
    // This is also needed after an error, because `iconv` may have converted some characters
    // before it stopped.
    out->append(buffer, (sizeof buffer - space) / sizeof buffer[0]);
    return error;
  }

  std::lock_guard<std::mutex> lock_;
  iconv_t converter_;
};

}  // namespace

bool IsKnownCodePage(uint32_t codePage) {
  // The temporary `Converter` releases the lock at the end of this statement, so callers can then
  // create their own.
  return codePage == kUtf8 || Converter(codePage, false).IsOpen();
}

std::u32string Decode(std::string_view bytes, uint32_t codePage) {
  std::u32string text;
  if (codePage == kUtf8) {
    while (!bytes.empty()) text += ReadUtf8Character(bytes).value_or(kReplacementCharacter);
  } else if (codePage == kWindowsLatin || !IsKnownCodePage(codePage)) {
    for (const char byte : bytes) text += ToUnicode(static_cast<uint8_t>(byte));
  } else {
    // After an invalid character, UTF-16 skips two bytes to stay aligned with its code units. A
    // single byte left at the end is skipped alone. Each round removes at least one byte, so the
    // loop ends.
    const size_t unit = codePage == kUtf16 || codePage == kUtf16BigEndian ? 2 : 1;
    Converter converter(codePage, false);
    while (converter.Convert(bytes, &text), !bytes.empty()) {
      text += kReplacementCharacter;
      bytes.remove_prefix(std::min(unit, bytes.size()));
    }
  }
  return text;
}

std::string Encode(char32_t codePoint, uint32_t codePage) {
  std::string bytes;
  if (codePage == kWindowsLatin || !IsKnownCodePage(codePage)) {
    // A result of 0 means that the character has no byte in this code page, unless the character
    // is itself 0. Without a byte, the returned string stays empty.
    if (const uint8_t byte = FromUnicode(codePoint, 0); byte || codePoint == 0)
      bytes += static_cast<char>(byte);
  } else if (Converter converter(codePage, true); converter.IsOpen()) {
    std::string_view in(reinterpret_cast<const char*>(&codePoint), sizeof codePoint);
    converter.Convert(in, &bytes);
  }
  return bytes;
}

}  // namespace platform
