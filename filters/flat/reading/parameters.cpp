/*
 * Turns the characters behind a code's word into names, numbers, colours, ids and lengths. All
 * methods move the same source forward, and those that look ahead remember the position and seek
 * back to it. Larger parameters are built from smaller ones, so a colour is three bytes and a
 * measure is a number with its unit. Mistakes that leave no usable value end the code with
 * BadCode, while lengths out of range are reported and limited.
 */
#include "filters/flat/reading/parameters.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "common/ascii.h"
#include "filters/flat/flat.enu.h"

namespace flat {
namespace {

// Any 19 decimal digits fit into 64 bits.
constexpr size_t kMostDigits = 19;
constexpr double kTwipsInInch = 1440, kTwipsInPoint = 20, kTwipsInCentimetre = 566.929134;

// Signs and points count anywhere, so "1-2" is taken as a whole, and Number makes 1 of it.
bool IsOfNumber(int c) {
  return IsDigit(c) || c == '.' || c == '+' || c == '-';
}
bool IsHexDigit(int c) {
  return IsDigit(c) || (IsLetter(c) && (c | 0x20) <= 'f');
}

// Skips everything that passes the test but keeps no more than `most` characters, so the source
// ends up behind an overlong name too. The test must fail at the end of the source, or the loop
// would go on.
template <class Test>
std::string TakeWhile(Source& source, Test test, size_t most) {
  std::string text;
  for (int c; test(c = source.Peek()); source.Skip())
    if (text.size() < most) text += static_cast<char>(c);
  return text;
}

// When the digits overflow, from_chars leaves the number alone, so UINT64_MAX comes back and the
// callers' range checks reject it.
uint64_t ReadDigits(const std::string& digits, int base) {
  if (digits.empty()) throw BadCode{msg::kEmptyParameter};
  uint64_t number = UINT64_MAX;
  std::from_chars(digits.data(), digits.data() + digits.size(), number, base);
  return number;
}

}  // namespace

void Parameters::SkipBlanks() {
  while (source->Peek() == ' ' || source->Peek() == '\t') source->Skip();
}

bool Parameters::IsNext(char character) {
  SkipBlanks();
  return source->Peek() == character;
}

bool Parameters::Take(Delimiter delimiter) {
  // In the order of Delimiter, whose value is the index.
  constexpr std::string_view kCharacters[] = {":", ",", ",;:", ">"};
  SkipBlanks();
  for (const char c : kCharacters[delimiter]) {
    if (source->Peek() != c) continue;
    source->Skip();
    return true;
  }
  return false;
}

Parameters& Parameters::Expect(Delimiter delimiter) {
  const int next = source->Peek();
  // Has to be worked out before Take skips blanks. It is true when a name without quotes broke off
  // right here at a character that is no delimiter, so the message can ask for quotes.
  const bool isInName = source->Tell() == nameEnd_ && next > ' ' && !std::strchr(",;:>", next);
  if (Take(delimiter)) return *this;
  if (source->Peek() == Source::kEnd) Warn(msg::kUnexpectedEnd);
  // The messages for missing delimiters follow each other in the order of Delimiter.
  throw BadCode{isInName ? msg::kNameNeedsQuotes : msg::kColonExpected + delimiter};
}

// A word is two capitals with no further symbol behind them, so a longer name in capitals is not
// mistaken for one. Only blanks are passed.
Word Parameters::PeekWord() {
  SkipBlanks();
  const int first = source->Peek(), second = source->Peek(1);
  if (!IsCapital(first) || !IsCapital(second) || IsSymbol(source->Peek(2))) return kNoWord;
  return MakeWord(static_cast<char>(first), static_cast<char>(second));
}

// Goes back to where it started, blanks included, whatever it finds.
Word Parameters::PeekWord(Delimiter delimiter) {
  const uint64_t before = source->Tell();
  const Word word = Take(delimiter) ? PeekWord() : kNoWord;
  source->Seek(before);
  return word;
}

Word Parameters::TakeWord(Delimiter delimiter) {
  return PeekWord(delimiter) ? Expect(delimiter).Keyword() : kNoWord;
}

Word Parameters::Keyword() {
  const Word word = PeekWord();
  if (!word) throw BadCode{msg::kBadParameter};
  source->Skip(2);
  return word;
}

bool Parameters::Take(Delimiter delimiter, Word word) {
  return PeekWord(delimiter) == word && TakeWord(delimiter);
}

// On success the source stands at the number. Otherwise even a delimiter already taken is given
// back.
bool Parameters::TakeBeforeNumber(Delimiter delimiter) {
  const uint64_t before = source->Tell();
  if (Take(delimiter) && IsNumberNext()) return true;
  source->Seek(before);
  return false;
}

// Without a comma PeekWord finds no word, and Take then answers false.
bool Parameters::TakeCommaUnless(std::initializer_list<Word> words) {
  return std::ranges::find(words, PeekWord(kComma)) == words.end() && Take(kComma);
}

// Starts at the opening quote. A doubled quote stands for one, so "a""b" gives a"b. The end of the
// source ends the text without an error, but a control character, such as a line end, throws.
std::string Parameters::Quoted(size_t most) {
  std::string text;
  for (source->Skip();; source->Skip()) {
    const int c = source->Peek();
    if (c == Source::kEnd) return text;
    if (c < ' ') throw BadCode{msg::kBadCharacter};
    if (c == '"') {
      source->Skip();
      if (source->Peek() != '"') return text;
    }
    if (text.size() < most) text += static_cast<char>(c);
  }
}

std::string Parameters::NameOrNone(size_t most) {
  if (IsNext('"')) return Quoted(most);
  const std::string name = TakeWhile(*source, IsSymbol, most);
  // Expect compares this with its position to recognise a name that broke off.
  if (!name.empty()) nameEnd_ = source->Tell();
  return name;
}

std::string Parameters::Name(size_t most) {
  std::string name = NameOrNone(most);
  if (name.empty()) throw BadCode{msg::kEmptyParameter};
  return name;
}

// Reads the name once and keeps it in two forms: as the source delivers it, and as it was written,
// for finding the file.
FileName Parameters::File() {
  SkipBlanks();
  const uint64_t start = source->Tell();
  FileName file{Name(kFileName), {}};
  std::string written = source->AsWritten(start);
  if (written.starts_with('"')) {
    written = written.substr(1, written.size() - 2);
    // Moves on past the quote that is kept, so four quotes become two and not one.
    for (size_t at = 0; (at = written.find("\"\"", at)) != written.npos; ++at) written.erase(at, 1);
  }
  file.written = written.empty() ? file.name : written;
  return file;
}

// Stops at the ">" that has no "<" of its own and leaves it for Close: of "a<b>c>" it returns
// "a<b>c". Brackets within quotes don't count, and "<<" is kept as it is without opening anything.
// Quotes stay in the text.
std::string Parameters::Block() {
  std::string text;
  bool isQuoted = false;
  for (size_t open = 0;; source->Skip()) {
    const int c = source->Peek();
    if (c == Source::kEnd) throw BadCode{msg::kCodeEndExpected};
    if (c == '"') {
      isQuoted = !isQuoted;
    } else if (!isQuoted && c == '<' && source->Peek(1) == '<') {
      text += '<';
      source->Skip();
    } else if (!isQuoted && c == '<') {
      ++open;
    } else if (!isQuoted && c == '>' && open-- == 0) {
      return text;
    }
    text += static_cast<char>(c);
  }
}

std::optional<uint8_t> Parameters::Sign() {
  if (!IsNext('+') && !IsNext('-')) return std::nullopt;
  const bool isOn = source->Peek() == '+';
  source->Skip();
  return isOn;
}

bool Parameters::IsNumberNext() {
  SkipBlanks();
  return IsOfNumber(source->Peek());
}

double Parameters::Number() {
  SkipBlanks();
  const std::string text = TakeWhile(*source, IsOfNumber, kMostDigits);
  if (text.empty()) throw BadCode{msg::kEmptyParameter};
  double number = 0;
  // from_chars does not accept a leading plus, so it is stepped over. Text that is no number, such
  // as a lone point, gives 0.
  std::from_chars(text.data() + text.starts_with('+'), text.data() + text.size(), number);
  return number;
}

// Decimal, or hexadecimal behind "$": $1F is 31.
uint8_t Parameters::Byte() {
  const bool isHex = IsNext('$');
  if (isHex) source->Skip();
  if (!isHex && IsLetter(source->Peek())) throw BadCode{msg::kDigitsExpected};
  const uint64_t number =
      ReadDigits(TakeWhile(*source, isHex ? IsHexDigit : IsDigit, kMostDigits), isHex ? 16 : 10);
  if (number > UINT8_MAX) throw BadCode{msg::kOutOfRange};
  return static_cast<uint8_t>(number);
}

uint32_t Parameters::Count() {
  SkipBlanks();
  const uint64_t number = ReadDigits(TakeWhile(*source, IsDigit, kMostDigits), 10);
  if (number > UINT32_MAX) throw BadCode{msg::kOutOfRange};
  return static_cast<uint32_t>(number);
}

// The first byte is the lowest: 255,128,0 gives 0x0080FF. DC alone stands for the automatic
// colour, while DC behind the three bytes marks them as special.
uint32_t Parameters::Color(uint32_t automatic) {
  if (PeekWord() == "DC"_w && Keyword()) return automatic;
  uint32_t color = Byte();
  color |= Expect(kComma).Byte() << 8;
  color |= Expect(kComma).Byte() << 16;
  return Take(kComma, "DC"_w) ? color | TAVCOLOR_SPECIAL : color;
}

// Takes up to four hexadecimal words with points between them, each of at most eight digits. The
// word read last goes into the first member. A point with no digits behind it throws.
tagTAVID Parameters::Id() {
  constexpr size_t kDigitsInWord = 8;
  Take(kColon);
  SkipBlanks();
  tagTAVID id{};
  for (int words = 1;; ++words, source->Skip()) {
    const std::string digits = TakeWhile(*source, IsHexDigit, kMostDigits);
    if (digits.size() > kDigitsInWord) throw BadCode{msg::kBadId};
    id = {static_cast<uint32_t>(ReadDigits(digits, 16)), id.serial, id.second, id.replicaLow};
    if (words == 4 || source->Peek() != '.') return id;
  }
}

std::optional<tagTAVID> Parameters::TakeId(Delimiter delimiter) {
  if (!Take(delimiter, "ID"_w)) return std::nullopt;
  return Id();
}

// A minus keeps what exists, two pluses append, and one plus or no sign replaces.
uint32_t Parameters::ReplaceMode() {
  if (Sign() == 0) return FLTDEF_KEEP;
  return IsNext('+') && Sign() ? FLTDEF_APPEND : FLTDEF_REPLACE;
}

uint32_t Parameters::TakeReplaceMode(uint32_t otherwise) {
  return Take(kSeparator, "RP"_w) ? ReplaceMode() : otherwise;
}

// One letter is enough for a unit, in either case: t, p or c. So 1.5pt gives 30 and 2.54cm 1440.
// Without a unit the caller decides what the number means.
std::optional<double> Parameters::TakeUnit(double number) {
  SkipBlanks();
  const auto takes = [&](char first, char second) {
    if ((source->Peek() | 0x20) != first) return false;
    source->Skip((source->Peek(1) | 0x20) == second ? 2 : 1);
    return true;
  };
  if (takes('t', 'w')) return std::trunc(number);
  if (takes('p', 't')) return std::round(number * kTwipsInPoint);
  if (takes('c', 'm')) return std::round(number * kTwipsInCentimetre);
  return std::nullopt;
}

double Parameters::Twips(double number) {
  return TakeUnit(number).value_or(std::round(number * kTwipsInInch));
}

// Clamping comes before the cast, as a double beyond the range of int32_t must not be converted.
int32_t Parameters::Limit(double twips, int32_t least, int32_t most) {
  if (twips < least || twips > most) Warn(msg::kOutOfRange);
  return static_cast<int32_t>(std::clamp<double>(twips, least, most));
}

// A number without a unit is points here, not inches: 12 gives 240. The small addition keeps a
// product such as 163.9999999 from losing a twip when it is cut off.
int32_t Parameters::Points() {
  constexpr double kRoundingError = 1e-6;
  const double number = Number();
  return Limit(TakeUnit(number).value_or(std::trunc(number * kTwipsInPoint + kRoundingError)), 0,
               kLongestMeasure);
}

// The minus tells percentages from lengths: 25% gives -2500.
int32_t Parameters::ColumnWidth() {
  const double number = Number();
  if (!IsNext('%')) return Limit(Twips(number), 0, kLongestMeasure);
  source->Skip();
  return -Limit(std::trunc(number * 100 + 0.5), 0, kLongestMeasure);
}

int32_t Parameters::TabPosition() {
  if (IsNumberNext()) return Measure();
  const std::string word = TakeWhile(*source, IsLetter, kName);
  if (common::EqualIgnoringCase(word, "Center")) return kCenterTab;
  if (common::EqualIgnoringCase(word, "Right")) return kRightTab;
  throw BadCode{msg::kBadParameter};
}

}  // namespace flat
