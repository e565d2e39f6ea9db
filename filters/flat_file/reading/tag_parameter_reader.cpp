/*
 * Parses the parameters of a code straight from a buffered character source, without a separate
 * token stage. The methods look ahead with Peek, consume with Skip, and return to a saved offset
 * with Seek when an optional part turns out to be absent. Delimiters, two-letter words, names and
 * digits are the basic pieces, and colors, IDs and lengths are built from them. `source` starts as
 * null, so it must be set before a method is called. `nameEnd_` is the one piece of parsing state
 * kept between calls; it lets Expect choose a better message.
 */
#include "filters/flat_file/reading/tag_parameter_reader.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "common/ascii_case.h"
#include "filters/flat_file/flat.enu.h"

namespace flat {
namespace {

// The largest uint64_t has 20 decimal digits, so 19 decimal digits can't overflow in ReadDigits.
constexpr size_t kMaxDigits = 19;
constexpr double kTwipsInInch = 1440, kTwipsInPoint = 20, kTwipsInCentimeter = 566.929134;

bool IsNumberCharacter(int c) {
  return IsDigit(c) || c == '.' || c == '+' || c == '-';
}
bool IsHexDigit(int c) {
  return IsDigit(c) || (IsLetter(c) && (c | 0x20) <= 'f');
}

bool IsDelimiter(int c) {
  return c == ',' || c == ';' || c == ':' || c == '>';
}

constexpr int kFirstForeign = 0x80;

std::string Convert(int c) {
  const auto code = static_cast<char32_t>(c);
  return platform::Transliterate({&code, 1});
}

// Reports whether this is an accent or an invisible character, such as a byte order mark. They come from web
// pages and joined files. File names can contain them, but they must not separate the parts of a code.
bool IsLeftOut(int c) {
  return c >= kFirstForeign && Convert(c).empty();
}

// Consumes the whole run but keeps only its first `maxSize` characters, so that surplus digits
// aren't taken for the next parameter. `test` should accept only ASCII, because each character is
// stored in one byte.
template <class Test>
std::string ReadWhile(BufferedTextReader& source, Test test, size_t maxSize) {
  std::string text;
  for (int c; test(c = source.Peek()); source.Skip())
    if (text.size() < maxSize) text += static_cast<char>(c);
  return text;
}

uint64_t ReadDigits(const std::string& digits, int base) {
  if (digits.empty()) throw BadCode{msg::kEmptyParameter};
  // from_chars leaves `number` unchanged on overflow. Seventeen hexadecimal digits, such as
  // $11111111111111111, therefore give UINT64_MAX, which the range check in ReadByte rejects.
  uint64_t number = UINT64_MAX;
  std::from_chars(digits.data(), digits.data() + digits.size(), number, base);
  return number;
}

}  // namespace

bool IsInName(int c) {
  if (c < kFirstForeign) return IsNameCharacter(c);
  const std::string converted = Convert(c);
  // One character can be replaced by several, and all of them must be allowed in names.
  return !converted.empty() && std::ranges::all_of(converted, [](char byte) {
    return IsNameCharacter(static_cast<uint8_t>(byte));
  });
}

void TagParameterReader::SkipBlanks() {
  for (int c; (c = source->Peek()) == ' ' || c == '\t' || IsLeftOut(c);) source->Skip();
}

// Moves past blanks even if the answer is no, so a Peek after this call sees the next character
// that isn't blank.
bool TagParameterReader::IsNext(char character) {
  SkipBlanks();
  return source->Peek() == character;
}

bool TagParameterReader::IsDelimiterNext() {
  SkipBlanks();
  return IsDelimiter(source->Peek());
}

bool TagParameterReader::Accept(Delimiter delimiter) {
  // Indexed by Delimiter, so the order must match the enum.
  constexpr std::string_view kCharacters[] = {":", ",", ",;:", ">"};
  SkipBlanks();
  for (const char c : kCharacters[delimiter]) {
    if (source->Peek() != c) continue;
    source->Skip();
    return true;
  }
  return false;
}

TagParameterReader& TagParameterReader::Expect(Delimiter delimiter) {
  // Look at the next character before Accept skips blanks. If a name without quotes ended exactly
  // here, and neither a blank nor a delimiter follows, the name was cut off by a character that it
  // can contain only in quotes.
  const int next = source->Peek();
  const bool isInName = source->GetOffset() == nameEnd_ && next > ' ' && !IsDelimiter(next);
  if (Accept(delimiter)) return *this;
  if (source->Peek() == BufferedTextReader::kEnd) Warn(msg::kUnexpectedEnd);
  // The enum value is added as an offset, so the message IDs from kColonExpected on must be in the
  // order of Delimiter.
  throw BadCode{isInName ? msg::kNameNeedsQuotes : msg::kColonExpected + delimiter};
}

CodeWord TagParameterReader::PeekWord() {
  SkipBlanks();
  const int first = source->Peek(), second = source->Peek(1);
  // The third character decides whether this is a word or the start of a longer name: "CH>" gives
  // CH, but "CHAPTER" gives kNoWord.
  if (!IsCapital(first) || !IsCapital(second) || IsInName(source->Peek(2))) return kNoWord;
  return MakeWord(static_cast<char>(first), static_cast<char>(second));
}

CodeWord TagParameterReader::PeekWord(Delimiter delimiter) {
  // Reads ahead over the delimiter and then goes back, also over any blanks. A missing delimiter
  // and a delimiter without a word both give kNoWord.
  const uint64_t before = source->GetOffset();
  const CodeWord word = Accept(delimiter) ? PeekWord() : kNoWord;
  source->Seek(before);
  return word;
}

CodeWord TagParameterReader::ReadWord(Delimiter delimiter) {
  // Peeks first because Expect and ReadKeyword would throw, while a missing word is no error here.
  return PeekWord(delimiter) ? Expect(delimiter).ReadKeyword() : kNoWord;
}

CodeWord TagParameterReader::ReadKeyword() {
  const CodeWord word = PeekWord();
  if (!word) throw BadCode{msg::kBadParameter};
  source->Skip(2);
  return word;
}

bool TagParameterReader::Accept(Delimiter delimiter, CodeWord word) {
  return PeekWord(delimiter) == word && ReadWord(delimiter);
}

bool TagParameterReader::AcceptBeforeNumber(Delimiter delimiter) {
  const uint64_t before = source->GetOffset();
  if (Accept(delimiter) && IsNumberNext()) return true;
  source->Seek(before);
  return false;
}

bool TagParameterReader::AcceptCommaUnless(std::initializer_list<CodeWord> words) {
  // If no word follows the comma, PeekWord returns kNoWord, which isn't in the list, and the comma
  // is accepted.
  return std::ranges::find(words, PeekWord(kComma)) == words.end() && Accept(kComma);
}

std::u32string TagParameterReader::ReadQuotedText() {
  std::u32string text;
  // The caller has seen the opening quotation mark, and the first Skip drops it. Two marks in a
  // row stand for one: "a""b" is read as a"b. If the source ends before the closing mark, the text
  // so far is returned.
  for (source->Skip();; source->Skip()) {
    const int c = source->Peek();
    if (c == BufferedTextReader::kEnd) return text;
    if (c < ' ') throw BadCode{msg::kBadCharacter};
    if (c == '"') {
      source->Skip();
      if (source->Peek() != '"') return text;
    }
    text += static_cast<char32_t>(c);
  }
}

std::u32string TagParameterReader::ReadOriginalName() {
  if (IsNext('"')) return ReadQuotedText();
  std::u32string name;
  // Characters that are left out stay in the original name, because ReadFileName may need them to
  // open the file.
  for (int c; IsInName(c = source->Peek()) || IsLeftOut(c); source->Skip()) name += static_cast<char32_t>(c);
  if (!name.empty()) nameEnd_ = source->GetOffset();
  return name;
}

std::string TagParameterReader::ReadOptionalName(size_t maxLength) {
  return source->Convert(ReadOriginalName()).substr(0, maxLength);
}

std::string TagParameterReader::ReadName(size_t maxLength) {
  std::string name = ReadOptionalName(maxLength);
  if (name.empty()) throw BadCode{msg::kEmptyParameter};
  return name;
}

FileName TagParameterReader::ReadFileName() {
  const std::u32string original = ReadOriginalName();
  const std::string name = source->Convert(original).substr(0, kMaxFileName);
  if (name.empty()) throw BadCode{msg::kEmptyParameter};
  // FromUnicode gets 0 as its fallback, so 0 marks a character without an equivalent in
  // Windows-1252. One such character is enough to build the system name from the original text.
  const auto isForeign = [](char32_t code) { return platform::FromUnicode(code, 0) == 0; };
  if (std::ranges::none_of(original, isForeign)) return {name, name};
  std::string systemName;
  for (const char32_t code : original) platform::AppendUtf8(code, &systemName);
  return {name, systemName};
}

std::string TagParameterReader::ReadBlock() {
  std::u32string text;
  bool isQuoted = false;
  // `open` counts nested codes. In "a<b>c>" the first ">" lowers it from 1 to 0, and the second
  // ends the block and returns "a<b>c". That last ">" stays unread.
  for (size_t open = 0;; source->Skip()) {
    const int c = source->Peek();
    if (c == BufferedTextReader::kEnd) throw BadCode{msg::kCodeEndExpected};
    if (c == '"') {
      isQuoted = !isQuoted;
    } else if (!isQuoted && c == '<' && source->Peek(1) == '<') {
      // "<<" is a literal "<" and must not count as nesting. Both characters are kept in the text:
      // one is added here, the other at the end of the loop.
      text += '<';
      source->Skip();
    } else if (!isQuoted && c == '<') {
      ++open;
    } else if (!isQuoted && c == '>' && open-- == 0) {
      return source->Convert(text);
    }
    text += static_cast<char32_t>(c);
  }
}

std::optional<uint8_t> TagParameterReader::ReadSign() {
  if (!IsNext('+') && !IsNext('-')) return std::nullopt;
  const bool isOn = source->Peek() == '+';
  source->Skip();
  return isOn;
}

bool TagParameterReader::IsNumberNext() {
  SkipBlanks();
  return IsNumberCharacter(source->Peek());
}

double TagParameterReader::ReadNumber() {
  SkipBlanks();
  const std::string text = ReadWhile(*source, IsNumberCharacter, kMaxDigits);
  if (text.empty()) throw BadCode{msg::kEmptyParameter};
  double number = 0;
  // from_chars doesn't accept a leading plus sign, so it is passed over. If the rest isn't a
  // number, as in "-", the result stays 0.
  std::from_chars(text.data() + text.starts_with('+'), text.data() + text.size(), number);
  return number;
}

uint8_t TagParameterReader::ReadByte() {
  const bool isHex = IsNext('$');
  if (isHex) source->Skip();
  if (!isHex && IsLetter(source->Peek())) throw BadCode{msg::kDigitsExpected};
  const uint64_t number =
      ReadDigits(ReadWhile(*source, isHex ? IsHexDigit : IsDigit, kMaxDigits), isHex ? 16 : 10);
  if (number > UINT8_MAX) throw BadCode{msg::kOutOfRange};
  return static_cast<uint8_t>(number);
}

uint32_t TagParameterReader::Count() {
  SkipBlanks();
  const uint64_t number = ReadDigits(ReadWhile(*source, IsDigit, kMaxDigits), 10);
  if (number > UINT32_MAX) throw BadCode{msg::kOutOfRange};
  return static_cast<uint32_t>(number);
}

uint32_t TagParameterReader::ReadColor(uint32_t automaticColor) {
  if (PeekWord() == "DC"_w && ReadKeyword()) return automaticColor;
  // Red is in the lowest byte: 255,128,0 gives 255 + 128 * 256 = 33023.
  uint32_t color = ReadByte();
  color |= Expect(kComma).ReadByte() << 8;
  color |= Expect(kComma).ReadByte() << 16;
  return Accept(kComma, "DC"_w) ? color | TAVCOLOR_SPECIAL : color;
}

tagTAVID TagParameterReader::ReadId() {
  constexpr size_t kDigitsInWord = 8;
  Accept(kColon);
  SkipBlanks();
  tagTAVID id{};
  for (int words = 1;; ++words, source->Skip()) {
    const std::string digits = ReadWhile(*source, IsHexDigit, kMaxDigits);
    if (digits.size() > kDigitsInWord) throw BadCode{msg::kBadId};
    // The new word takes the first member, and the values read earlier move to the members after
    // it. The last word of the ID thus ends up first, and an ID with fewer than four words leaves
    // zeros.
    id = {static_cast<uint32_t>(ReadDigits(digits, 16)), id.serial, id.second, id.replicaLow};
    if (words == 4 || source->Peek() != '.') return id;
  }
}

std::optional<tagTAVID> TagParameterReader::AcceptId(Delimiter delimiter) {
  if (!Accept(delimiter, "ID"_w)) return std::nullopt;
  return ReadId();
}

uint32_t TagParameterReader::ReadReplaceMode() {
  // "-" gives FLTDEF_KEEP and "++" gives FLTDEF_APPEND. A single "+" or no sign gives
  // FLTDEF_REPLACE, since an empty result isn't equal to 0.
  if (ReadSign() == 0) return FLTDEF_KEEP;
  return IsNext('+') && ReadSign() ? FLTDEF_APPEND : FLTDEF_REPLACE;
}

uint32_t TagParameterReader::AcceptReplaceMode(uint32_t defaultMode) {
  return Accept(kSeparator, "RP"_w) ? ReadReplaceMode() : defaultMode;
}

std::optional<double> TagParameterReader::ReadUnitAndConvert(double number) {
  SkipBlanks();
  const auto acceptUnit = [&](char first, char second) {
    if ((source->Peek() | 0x20) != first) return false;
    // The second letter is optional, so "2c" and "2cm" both give 1134 twips.
    source->Skip((source->Peek(1) | 0x20) == second ? 2 : 1);
    return true;
  };
  if (acceptUnit('t', 'w')) return std::trunc(number);
  if (acceptUnit('p', 't')) return std::round(number * kTwipsInPoint);
  if (acceptUnit('c', 'm')) return std::round(number * kTwipsInCentimeter);
  return std::nullopt;
}

double TagParameterReader::ReadTwips(double number) {
  return ReadUnitAndConvert(number).value_or(std::round(number * kTwipsInInch));
}

int32_t TagParameterReader::LimitTwips(double twips, int32_t min, int32_t max) {
  if (twips < min || twips > max) Warn(msg::kOutOfRange);
  // Clamp before the cast, because converting a double that int32_t can't hold is undefined.
  return static_cast<int32_t>(std::clamp<double>(twips, min, max));
}

int32_t TagParameterReader::ReadPoints() {
  constexpr double kRoundingError = 1e-6;
  const double number = ReadNumber();
  // Without a unit the value is truncated, but with "pt" it is rounded: 10.49 gives 209 and
  // 10.49pt gives 210. The small addition keeps a product just below a whole number, such as
  // 22.9999999999, from losing a twip.
  return LimitTwips(ReadUnitAndConvert(number).value_or(std::trunc(number * kTwipsInPoint + kRoundingError)),
                    0, kMaxMeasure);
}

int32_t TagParameterReader::ReadColumnWidth() {
  const double number = ReadNumber();
  if (!IsNext('%')) return LimitTwips(ReadTwips(number), 0, kMaxMeasure);
  source->Skip();
  // The sign tells percentages from twips: 12.5% is returned as -1250.
  return -LimitTwips(std::trunc(number * 100 + 0.5), 0, kMaxMeasure);
}

int32_t TagParameterReader::ReadTabPosition() {
  if (IsNumberNext()) return ReadMeasure();
  const std::string word = ReadWhile(*source, IsLetter, kMaxName);
  if (common::EqualIgnoringAsciiCase(word, "Center")) return kCenterTab;
  if (common::EqualIgnoringAsciiCase(word, "Right")) return kRightTab;
  throw BadCode{msg::kBadParameter};
}

}  // namespace flat
