/*
 * Builds RTF in one unfinished line, line_, and hands it to stream_ when the line ends. While
 * endsInWord_ is set, the line ends in a control word, and the blank after it is put off until
 * something follows that could be read as part of the word. The methods ask BreakLineBefore for
 * room first, so that a word, an escape or a pair of hex digits isn't split between two lines.
 */
#include "filters/rtf/writing/rtf_text_buffer.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace rtf {
namespace {

// With its line break a line has at most 256 bytes, unless a fragment or a single piece is longer.
constexpr size_t kMaxLine = 254;
constexpr char kDigits[] = "0123456789abcdef";

bool IsSyntax(char byte) {
  return byte == '\\' || byte == '{' || byte == '}';
}

bool NeedsEscape(char byte) {
  // The cast is needed where char is signed, because bytes from 0x80 up are negative there.
  return static_cast<uint8_t>(byte) >= 0x80 || IsSyntax(byte);
}

}  // namespace

RtfTextBuffer& RtfTextBuffer::Word(std::string_view name) {
  // The word also needs space for its backslash, and for the blank that may follow it.
  BreakLineBefore(name.size() + 2);
  line_ += '\\';
  line_ += name;
  endsInWord_ = true;
  return *this;
}

RtfTextBuffer& RtfTextBuffer::Word(std::string_view name, int64_t number) {
  // After the clamp the longest number is -2147483647, with 11 characters.
  char digits[20];
  // Programs store the number in 32 bits, so it must not be larger.
  const char* const end =
      std::to_chars(digits, std::end(digits), std::clamp<int64_t>(number, -INT32_MAX, INT32_MAX)).ptr;
  const size_t count = end - digits;
  // Room for the digits is claimed first, because Word counts only the name, and the digits are
  // then appended without a check.
  BreakLineBefore(name.size() + count + 2);
  Word(name).line_.append(digits, count);
  return *this;
}

RtfTextBuffer& RtfTextBuffer::Symbol(char symbol) {
  const char piece[] = {'\\', symbol};
  return AddToLine({piece, sizeof piece});
}

RtfTextBuffer& RtfTextBuffer::Text(std::string_view text) {
  while (!text.empty()) {
    const size_t length = std::ranges::find_if(text, NeedsEscape) - text.begin();
    AddPlainText(text.substr(0, length));
    // The rest is plain, so there is no byte at this position to escape.
    if (length == text.size()) break;
    AddEscaped(text[length]);
    text.remove_prefix(length + 1);
  }
  return *this;
}

// RTF uses UTF-16 and signed numbers.
RtfTextBuffer& RtfTextBuffer::Unicode(char32_t character) {
  if (character > 0xFFFF) {
    Unicode(0xD7C0 + (character >> 10));
    character = 0xDC00 | (character & 0x3FF);
  }
  return Word("u", static_cast<int16_t>(character)).AddToLine("?");
}

RtfTextBuffer& RtfTextBuffer::Name(std::string_view name) {
  // The name A;B becomes A\'3bB.
  for (size_t end; (end = name.find(';')) != name.npos; name.remove_prefix(end + 1))
    Text(name.substr(0, end)).AddEscaped(';');
  return Text(name);
}

RtfTextBuffer& RtfTextBuffer::EndEntry() {
  return AddToLine(";");
}

RtfTextBuffer& RtfTextBuffer::Hex(std::string_view bytes) {
  // Hex digits directly after a word would be read as part of it.
  EndWord();
  for (const uint8_t byte : bytes) {
    BreakLineBefore(2);
    line_ += kDigits[byte >> 4];
    line_ += kDigits[byte & 15];
  }
  return *this;
}

RtfTextBuffer& RtfTextBuffer::AddFragment(std::string_view fragment) {
  // The fragment is neither escaped nor split, even if it is longer than kMaxLine.
  EndLine().line_ = fragment;
  return EndLine();
}

RtfTextBuffer& RtfTextBuffer::EndLine() {
  if (line_.empty()) return *this;
  EndWord();  // Some programs ignore line breaks, so only a blank reliably ends a word.
  stream_.Write(line_ += "\r\n");
  line_.clear();
  return *this;
}

void RtfTextBuffer::Append(RtfTextBuffer& other, Range lines) {
  // The copied lines go straight to the stream, so the unfinished line must get there before them.
  EndLine();
  other.stream_.Read(lines, [&](std::string_view bytes) { stream_.Write(bytes); });
}

RtfTextBuffer& RtfTextBuffer::MoveFrom(RtfTextBuffer& other, const std::vector<Range>& omittedLines) {
  uint64_t begin = 0;
  // With 100 bytes, of which 10 to 20 and 50 to 60 are omitted, this copies 0 to 10 and 20 to 50,
  // and the next statement copies 60 to 100.
  for (const Range& omitted : omittedLines) Append(other, {std::exchange(begin, omitted.end), omitted.begin});
  if (other.Size() > begin) Append(other, {begin, other.Size()});
  if (!other.line_.empty()) {
    // A backslash or brace at the start of the moved line ends the word before it; anything else
    // needs the blank.
    if (!IsSyntax(other.line_.front())) EndWord();
    // The extra byte is for the blank that is still due if the moved line ends in a word.
    BreakLineBefore(other.line_.size() + 1);
    line_ += other.line_;
    endsInWord_ = std::exchange(other.endsInWord_, false);
  }
  other.stream_.Reset();
  other.line_.clear();
  return *this;
}

RtfTextBuffer& RtfTextBuffer::AddToLine(std::string_view piece) {
  BreakLineBefore(piece.size());
  line_ += piece;
  endsInWord_ = false;
  return *this;
}

void RtfTextBuffer::BreakLineBefore(size_t length) {
  // A piece longer than a whole line goes over the limit, since EndLine does nothing on an empty
  // line.
  if (line_.size() + length > kMaxLine) EndLine();
}

void RtfTextBuffer::EndWord() {
  if (endsInWord_) line_ += ' ';
  endsInWord_ = false;
}

void RtfTextBuffer::AddPlainText(std::string_view text) {
  while (!text.empty()) {
    // The blank takes a byte, so it must come before the line is measured. BreakLineBefore then
    // leaves room for at least one byte, and the loop advances: 300 bytes on an empty line are
    // split into 254 and 46.
    EndWord();
    BreakLineBefore(1);
    const size_t length = std::min(text.size(), kMaxLine - line_.size());
    line_ += text.substr(0, length);
    text.remove_prefix(length);
  }
}

void RtfTextBuffer::AddEscaped(char byte) {
  // Unsigned, so that the shift gives an index from 0 to 15: 0xE9 becomes \'e9.
  const uint8_t value = byte;
  const char piece[] = {'\\', '\'', kDigits[value >> 4], kDigits[value & 15]};
  if (IsSyntax(byte))
    Symbol(byte);
  else
    AddToLine({piece, sizeof piece});
}

}  // namespace rtf
