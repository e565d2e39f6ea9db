/*
 * Recognizes formats by following their structure: elements in CGM, lines in DXF, commands in
 * HP-GL, numbered cards in IGS, records in PIF and words in XBM and XPM. A head may stop in the
 * middle of a file, so the loops over commands, elements, cards and records treat running out of
 * data as no contradiction. They depend on Head returning -1 beyond the end, and on each step
 * moving forward by at least one byte.
 */
#include "handlers/image_types/image_type_recognizers.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <string>
#include <vector>

#include "platform/code_page.h"

namespace handlers {
namespace {

constexpr size_t npos = std::string_view::npos;
constexpr char kEscape = 0x1B;
constexpr char kEndOfText = 0x03;

// Ignores blanks before the number. Returns nullopt if there is no number.
std::optional<int> NumberIn(std::string_view text) {
  // For text that consists of blanks, the search returns npos. The minimum turns this into an
  // empty text, for which from_chars fails. Text after the digits is ignored, and a number too
  // large for an int also gives nullopt.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  int number = 0;
  if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc()) return std::nullopt;
  return number;
}

// Two bytes count as one line end only if they differ: "\r\n" is 2, but "\n\n" is 1, followed by
// another line end. Returns 0 at the end of the data.
size_t LineEndSize(Head head, size_t at) {
  return head.HasTextAt(at, "\r\n") || head.HasTextAt(at, "\n\r") ? 2
         : head.IsByteOneOf(at, {'\r', '\n'})                     ? 1
                                                                  : 0;
}

// Always returns `count` words, some of which may be empty. A word that is longer than `longest` is split.
std::vector<std::string_view> Words(std::string_view text, size_t count, size_t longest = npos) {
  constexpr std::string_view kSpace = " \t\r\n";
  std::vector<std::string_view> words(count);
  for (std::string_view& word : words) {
    // Once the text is used up, this removes nothing, and the remaining words stay empty. Callers
    // can therefore index all `count` words without checks.
    text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
    word = text.substr(0, std::min(text.find_first_of(kSpace), longest));
    text.remove_prefix(word.size());
  }
  return words;
}

// An element of a binary CGM file. It begins with a 16-bit big-endian number that contains its class, ID and
// length. The length 31 means that the real length follows.
struct Element {
  // The bits are 4 for the class, 7 for the ID and 5 for the length. The bytes 0x10 0x22 give
  // class 1, ID 1 and length 2, thus a size of 4 with the two header bytes.
  Element(Head head, size_t at) : kind(head[at] >> 4), id((head[at] & 15) << 3 | (head[at + 1] & 255) >> 5) {
    constexpr size_t kLongForm = 31;
    const size_t length = head[at + 1] & kLongForm;
    size = length == kLongForm ? 4 + ((head[at + 2] & 255) << 8 | (head[at + 3] & 255)) : 2 + length;
    // Elements begin at even offsets, so an odd size includes a padding byte. The size is never
    // less than 2, which keeps the loop in imsIsCGM moving.
    size += size % 2;
  }
  int kind, id;
  size_t size;
};

// Returns the size of the escape sequence at the beginning of `rest`. HP-GL files contain such sequences to
// control the plotter.
size_t EscapeSize(Head rest) {
  const auto isAmong = [&](std::string_view letters) {
    // The comparison comes first because it is also false for a missing byte, and `bytes[2]` must
    // exist.
    return rest[2] > 0 && letters.find(rest.bytes[2]) != npos;
  };
  const auto through = [&](std::string_view ends, size_t from) {
    // If no end is found, the result is one more than the size. This puts the caller beyond the
    // data, where its loop stops.
    return std::min(rest.bytes.find_first_of(ends, from), rest.Size()) + 1;
  };
  if (isAmong("E(ABJKLORUYZ")) return rest.IsByteOneOf(3, {';', ':'}) ? 4 : 3;
  if (isAmong("@HIMNT")) return through(":", 3);
  // Stops in front of the next escape character, which begins a sequence of its own.
  if (isAmong(")")) return through({&kEscape, 1}, 3) - 1;
  // Only the digits belong to the sequence. For "\x1B.P12IN;" the size is 5, so the caller
  // continues with "IN".
  if (isAmong("PQS")) return std::min(rest.bytes.find_first_not_of("0123456789", 3), rest.Size());
  if (rest[1] == '%') return rest[2] == '-' ? 5 : 4;
  if (rest[1] == '&') return 5;
  return rest[1] == '*' ? through("TY", 2) : 2;
}

// `pair` must have two characters. The blanks in the list prevent matches across two entries: any
// two neighboring characters that aren't an entry include a blank, and such pairs are refused
// first.
bool IsMnemonic(std::string_view pair) {
  constexpr std::string_view kAll =
      "PA PU PD PM PR PT PB AA AR BL BP CA CC CI CM IR RP AT PE RT AC LA RF WU AD CF SD TD MC MG MT QL ST CR "
      "NP PC SV TR FI FN SB PW CP CS CT CV DC DF DI DL DP DR DS DT DV EA EC EP ER ES EW FP FT GC GP IN IP IV "
      "IW KY LB LO LT RA RO RR SA SC SG SI SL SM SP SR SS UC UF WD WG AF AH AP AS FR FS GM IM NR OA OC OD OE "
      "OF OG OH OI OK OL OO OP OS OT OW PG PS TL VS XT YT UL";
  return pair.find(' ') == npos && kAll.find(pair) != npos;
}

// A letter ends the parameters as well as a semicolon does, because commands may follow each other
// without a separator.
bool EndsParameters(int byte) {
  return byte == ';' || byte == kEscape || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z');
}

}  // namespace

bool Head::HasTextInAnyCaseAt(size_t offset, std::string_view text) const {
  return platform::EqualNoCase(GetTail(offset).substr(0, text.size()), text);
}

// Bytes are compared as numbers from 0 to 255. A value such as 0x9C must be given as an int, not
// as a char, which may be negative.
bool Head::IsByteOneOf(size_t offset, std::initializer_list<int> values) const {
  return std::ranges::count(values, (*this)[offset]) > 0;
}

bool imsIsCGM(Head head) {
  if (const Element first(head, 0); head.Size() >= 2 && first.kind == 0 && first.id == 1) {
    // The highest element ID accepted for each class before the first picture; -1 refuses the
    // whole class. The bytes 0x20 0x22 mean class 2, ID 1, and 1 > -1, so the file is rejected.
    constexpr int kHighestIds[16] = {20, 23, -1, -1, -1, -1, 1, 2, -1, -1, -1, -1, -1, -1, -1, -1};
    for (size_t at = first.size; at + 4 < head.Size();) {
      const Element element(head, at);
      // The metafile version or the beginning of a picture is sufficient proof, and what follows
      // isn't examined.
      if ((element.kind == 0 && element.id == 3) || (element.kind == 1 && element.id == 1)) break;
      if (element.id > kHighestIds[element.kind]) return false;
      at += element.size;
    }
    return true;
  }
  return head.HasTextInAnyCaseAt(head.bytes.find_first_not_of(' '), "BEGMF") ||
         (head.HasTextAt(0, "0 ") && head.IsByteOneOf(2, {'~', kEscape, 0x9C}));
}

bool imsIsDXF(Head head) {
  constexpr size_t kMaxLine = 133;
  if (head.HasTextAt(0, "AutoCAD Binary DXF")) return true;
  const size_t first = head.bytes.find_first_of("\r\n");
  // If there is no line end, `first` is npos and fails the length check. An absent number is
  // rejected too, because nullopt differs from 0.
  if (first > kMaxLine || NumberIn(head.bytes.substr(0, first)) != 0) return false;
  const std::string_view second = head.GetTail(first + LineEndSize(head, first));
  return second.starts_with("SECTION") && second.find_first_of("\r\n") <= kMaxLine;
}

bool imsIsHGL(Head head) {
  // Ends the text of a label. DT can replace it, so it must be tracked; otherwise the text of a
  // label would be parsed as commands.
  char terminator = kEndOfText;
  const auto next = [&](char byte, size_t from) {
    return std::min(head.bytes.find(byte, from), head.Size());
  };
  for (size_t at = head[0] == 0x11 ? 2 : 0;;) {
    while (head.IsByteOneOf(at, {kEndOfText, '\n', '\r', 0x1A, ' ', ',', ';'})) ++at;
    // Everything up to here was valid, so a head that runs out is accepted. The check also
    // guarantees that the mnemonic and the byte after it exist, which the code for DT needs.
    if (at + 3 > head.Size() || head.HasTextAt(at, "@@")) return true;
    if (head[at] == kEscape) {
      at += EscapeSize({head.GetTail(at)});
      continue;
    }
    const std::string mnemonic = platform::ToUpper(head.bytes.substr(at, 2));
    if (!IsMnemonic(mnemonic)) return false;
    at += 2;
    if (mnemonic == "LB") {
      // After "DT*;", the label "LBno code*PA10,20" is passed up to the asterisk, and parsing
      // continues with "PA".
      at = next(terminator, at) + 1;
    } else if (mnemonic == "SM") {
      // The symbol may be a letter, which would otherwise look like the next command.
      ++at;
    } else if (mnemonic == "PE") {
      at = next(';', at);
    } else {
      if (mnemonic == "IN" || mnemonic == "DF" || mnemonic == "DT") terminator = kEndOfText;
      // "DT;" only restores the default. Any other byte is consumed here, even if it isn't allowed
      // as a terminator.
      if (mnemonic == "DT" && head[at] != ';' &&
          !head.IsByteOneOf(at++, {0, kEscape, '\r', 0x05, '\n', 0x10}))
        terminator = head.bytes[at - 1];
      while (at < head.Size() && !EndsParameters(head[at])) ++at;
    }
  }
}

bool imsIsIGS(Head head) {
  constexpr size_t kLine = 80, kSection = 72;
  int number = 1;
  for (size_t at = 0; at + kLine + 2 <= head.Size(); at += kLine + LineEndSize(head, at + kLine), ++number) {
    // Column 73 holds the section letter and the seven columns after it hold the number of the
    // card.
    const std::optional<int> stated = NumberIn(head.bytes.substr(at + kSection + 1, kLine - kSection - 1));
    // The S cards must count up from 1, and the first other card must be G with the number 1. S1,
    // S2, G1 passes; S1, S2, S4 fails, since 4 isn't 3 and the letter isn't G.
    if (head[at + kSection] != 'S' || stated != number) return head[at + kSection] == 'G' && stated == 1;
  }
  // The head ended among the S cards. At least one must have been seen, so a head shorter than a
  // card isn't accepted.
  return number > 1;
}

// Recognizes PIF files, which consist of records. A record consists of the byte 2, the number of bytes that
// follow (in one byte), a class, a type and data.
bool imsIsPIF(Head head) {
  constexpr int kBegin = 0x7E, kEnd = 0x7F;
  size_t at = 0;
  const auto isOf = [&](int kind) { return head[at] == 2 && head[at + 2] == kind; };
  // The length doesn't include the first two bytes. Beyond the end it reads as -1, which still
  // moves `at` by 1.
  const auto pass = [&] { at += head[at + 1] + 2; };
  if (isOf(0)) pass();
  if (isOf(1) && head[at + 3] == kBegin) {
    at += 4;
    // `pass` runs after the body, so the closing record is passed too before the loop ends.
    for (bool ended = false; !ended && at < head.Size(); pass()) {
      if (!isOf(1)) return false;
      ended = head[at + 3] == kEnd;
    }
    // The last record extends beyond the head, so what follows it can't be checked.
    if (at > head.Size()) return true;
  }
  if (isOf(4) && head[at + 3] == kBegin) {
    at += 4;
    if (!isOf(4)) return false;
    pass();
    if (at > head.Size()) return true;
    if (!isOf(4) || head[at + 3] != kEnd) return false;
    at += 4;
  }
  return head.HasTextAt(at, "\x02\x02\x02\x7E");
}

bool imsIsXBM(Head head) {
  // Skips a comment at the beginning: searches for the slash that closes it, then for the first
  // "#". If either is missing, the tail is empty and the words don't match.
  const size_t start = head[0] == '/' ? head.bytes.find('#', head.bytes.find('/', 1)) : 0;
  // Each #define takes three words. "static" is thus word 6 after width and height, or word 12 if
  // the two coordinates of a hot spot follow them.
  const auto words = Words(head.GetTail(start), 13);
  return head.Size() >= 42 && words[0] == "#define" && words[3] == "#define" &&
         (words[6] == "static" || (words[6] == "#define" && words[9] == "#define" && words[12] == "static"));
}

bool imsIsXPM(Head head) {
  const auto words = Words(head.bytes, 3, 50);
  return words[0] == "/*" && platform::EqualNoCase(words[1], "XPM") && words[2] == "*/";
}

}  // namespace handlers
