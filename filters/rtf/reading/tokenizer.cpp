/*
 * Fills one reused token per call from a sliding buffer over the file. `Read` handles braces
 * itself and passes control words to `ReadWord` and everything else to `ReadText`; `Peek` refills
 * the buffer when they look past its end. `fallbackCounts_` has one entry per open group above a
 * bottom entry, so its size gives the depth, and a closing brace restores the outer count.
 * `fallbacksLeft_` is the number of replacement characters still to be dropped, whether they come
 * as plain bytes, escapes or whole words.
 */
#include "filters/rtf/reading/tokenizer.h"

#include <algorithm>
#include <utility>

#include "filters/kit/filter.h"

namespace rtf::reading {
namespace {

constexpr size_t kBufferSize = 64 << 10, kMaxName = 32;

constexpr bool IsLetter(int byte) {
  return (byte | 0x20) >= 'a' && (byte | 0x20) <= 'z';
}
constexpr bool IsDigit(int byte) {
  return byte >= '0' && byte <= '9';
}
constexpr bool IsLineBreak(int byte) {
  return byte == '\r' || byte == '\n';
}
constexpr bool IsPlain(char byte) {
  return byte != '\\' && byte != '{' && byte != '}' && !IsLineBreak(byte);
}

}  // namespace

// The bytes are compared as unsigned, so those from 0x80 count as words instead of being negative
// and thus below the blank.
bool Token::HasWords() const {
  return kind == Kind::kUnicode ||
         (kind == Kind::kBytes && std::ranges::any_of(text, [](uint8_t byte) { return byte > ' '; }));
}

Tokenizer::Tokenizer(platform::CFile& file) : file_(file), size_(file.GetSize()) {}

const Token* Tokenizer::Next() {
  return Read(SIZE_MAX);
}

const Token* Tokenizer::NextTokenInGroup(size_t groupDepth) {
  return Read(groupDepth);
}

bool Tokenizer::SkipRestOfGroup() {
  bool isAllText = true;
  // Stops before the closing brace, which the caller still gets as a token.
  for (const size_t depth = GetGroupDepth(); Read(depth);) isAllText &= token_.kind != Token::Kind::kBinary;
  return isAllText;
}

bool Tokenizer::AreBytesNext(std::string_view bytes) {
  size_t ahead = 0;
  return std::ranges::all_of(bytes, [&](char byte) {
    while (Peek(ahead) == '\r' || Peek(ahead) == '\n') ++ahead;
    return Peek(ahead++) == byte;
  });
}

void Tokenizer::GoBack(const State& state) {
  // Bytes before the buffer have been dropped, so the next `Peek` must read them from the file
  // again.
  if (state.offset < bufferOffset_) {
    buffer_.clear();
    bufferOffset_ = state.offset;
  }
  at_ = state.offset - bufferOffset_;
  line_ = state.line;
  lineStart_ = state.lineStart;
  // Only the innermost count comes from the state; those of the outer groups are still on the
  // stack.
  fallbackCounts_.resize(state.depth + 1);
  fallbackCounts_.back() = state.fallbackCount;
  fallbacksLeft_ = 0;
  hasStopped_ = false;
}

std::string Tokenizer::GetBytesSince(uint64_t offset) {
  // `offset` must not be behind the current position, or the length would wrap around. The bytes
  // come from the file because the buffer may have dropped them.
  std::string bytes(GetOffset() - offset, '\0');
  ReadAt(offset, bytes.data(), bytes.size());
  return bytes;
}

tagFLTPOSINFO Tokenizer::GetPosition() const {
  return {.kind = FLTPOS_LINE,
          .line = line_,
          .column = static_cast<uint32_t>(GetOffset() - lineStart_),
          .percent = UINT32_MAX};
}

uint32_t Tokenizer::GetPercent() const {
  return size_ ? static_cast<uint32_t>(GetOffset() * 100 / size_) : 0;
}

bool Tokenizer::FillBuffer(size_t byteCount) {
  // Bytes that were peeked at but not consumed are kept, and at most one chunk is added behind
  // them.
  buffer_.erase(0, at_);
  bufferOffset_ += std::exchange(at_, 0);
  const size_t kept = buffer_.size();
  const size_t count = std::min<uint64_t>(kBufferSize, size_ - bufferOffset_ - kept);
  buffer_.resize(kept + count);
  ReadAt(bufferOffset_ + kept, buffer_.data() + kept, count);
  return byteCount < buffer_.size();
}

void Tokenizer::ReadAt(uint64_t offset, char* bytes, size_t count) {
  if (count && file_.ReadAt(offset, bytes, count) != count) flt::Fail(TFERR_FILE);
}

const Token* Tokenizer::Read(size_t groupDepth) {
  // `token_` still holds the previous token here, so this must precede any change of its kind.
  token_.opensGroup = token_.kind == Token::Kind::kOpen;
  token_.isOptional = false;
  while (!hasStopped_) {
    SkipLineBreaks();
    token_.offset = GetOffset();
    const int byte = Peek();
    // `textEnd_` is 0 at first, so no brace is ignored. If it is 500, a brace at 300 that would
    // close the outermost group is dropped, and the depth stays 1.
    if (byte == '}' && GetGroupDepth() == 1 && token_.offset < textEnd_) {
      ++at_;
      fallbacksLeft_ = 0;
      continue;
    }
    if (byte == kEnd || (byte == '}' && GetGroupDepth() == groupDepth)) break;
    if (byte == '{' || byte == '}') {
      ++at_;
      fallbacksLeft_ = 0;
      token_.kind = byte == '{' ? Token::Kind::kOpen : Token::Kind::kClose;
      if (byte == '{') fallbackCounts_.push_back(fallbackCounts_.back());
      // A surplus brace at depth 0 is still returned as a token, but the bottom entry stays,
      // because `back()` needs it.
      if (byte == '}' && GetGroupDepth() > 0) fallbackCounts_.pop_back();
      if (GetGroupDepth() <= kMaxDepth) return &token_;
      StopReading();
    } else if (byte == '\\' && Peek(1) == '*') {
      at_ += 2;
      token_.isOptional = true;
      while (Peek() == ' ') ++at_;
    } else if (IsAtWord()) {
      if (ReadWord()) return &token_;
    } else if (ReadText(), !token_.text.empty()) {
      return &token_;
    }
  }
  return nullptr;
}

void Tokenizer::SkipLineBreaks() {
  for (int byte; IsLineBreak(byte = Peek());) {
    at_ += byte == '\r' && Peek(1) == '\n' ? 2 : 1;
    ++line_;
    lineStart_ = GetOffset();
  }
}

bool Tokenizer::IsAtWord() {
  return Peek() == '\\' && (IsLetter(Peek(1)) || IsLineBreak(Peek(1)));
}

// Reads a control word. Returns false if it doesn't result in a token.
bool Tokenizer::ReadWord() {
  ++at_;
  ReadName();
  const std::string_view name = token_.text;
  token_.kind = Token::Kind::kWord;
  // The data must be consumed even if the word is a replacement character, or it would be parsed
  // as RTF. `ReadBinary` overwrites the text that `name` refers to, so `name` must not be used
  // afterwards.
  if (name == "bin") ReadBinary();
  if (fallbacksLeft_ > 0) {
    --fallbacksLeft_;
    return false;
  }
  if (token_.kind == Token::Kind::kBinary) return true;
  if (name == "uc") {
    fallbackCounts_.back() = token_.hasNumber ? std::max(token_.number, 0) : 1;
    return false;
  }
  if (name == "u") {
    token_.kind = Token::Kind::kUnicode;
    // RTF writes code units above 32767 as negative numbers: -10179 becomes 55357, which is
    // 0xD83D.
    if (token_.number < 0) token_.number += 0x10000;
    fallbacksLeft_ = fallbackCounts_.back();
    return true;
  }
  token_.word = FindWord(name);
  return true;
}

void Tokenizer::ReadName() {
  token_.hasNumber = false;
  token_.number = 0;
  if (IsLineBreak(Peek())) {
    // The line break itself stays unread, so that `SkipLineBreaks` counts the line later.
    token_.text = "par";
    return;
  }
  token_.text.clear();
  for (int byte; IsLetter(byte = Peek()); ++at_)
    if (token_.text.size() < kMaxName) token_.text += static_cast<char>(byte | 0x20);
  ReadNumber();
  if (Peek() == ' ') ++at_;
}

void Tokenizer::ReadNumber() {
  const bool isNegative = Peek() == '-' && IsDigit(Peek(1));
  at_ += isNegative;
  int64_t number = 0;
  for (int byte; IsDigit(byte = Peek()); ++at_) {
    // Limiting the value after each digit keeps the product within 64 bits, however many digits
    // follow.
    number = std::min<int64_t>(number * 10 + (byte - '0'), INT32_MAX);
    token_.hasNumber = true;
  }
  token_.number = static_cast<int32_t>(isNegative ? -number : number);
}

void Tokenizer::ReadBinary() {
  token_.kind = Token::Kind::kBinary;
  token_.text.clear();
  for (size_t left = std::max(token_.number, 0); left > 0 && Peek() != kEnd;) {
    // `Peek` has just refilled an exhausted buffer, so at least one byte is copied in each round.
    const size_t count = std::min(left, buffer_.size() - at_);
    token_.text.append(buffer_, at_, count);
    at_ += count;
    left -= count;
  }
}

// Combines plain bytes and escapes in one token, because a double-byte character may consist of one plain
// byte and one escape.
void Tokenizer::ReadText() {
  token_.kind = Token::Kind::kBytes;
  std::string& text = token_.text;
  text.clear();
  // A token may exceed the limit while its last byte is 0x80 or higher, so that the lead byte of a
  // double-byte character isn't cut off from its second byte.
  while (text.size() < kBufferSize || text.back() & 0x80) {
    SkipLineBreaks();
    const int byte = Peek();
    if (byte == kEnd || byte == '{' || byte == '}' || IsAtWord() || (byte == '\\' && Peek(1) == '*')) return;
    if (byte == '\\') {
      ReadEscape();
    } else if (fallbacksLeft_ > 0) {
      // Goes byte by byte, because the text after the last replacement character must be kept.
      AddByte(buffer_[at_++]);
    } else {
      const auto start = buffer_.cbegin() + at_;
      const size_t count = std::find_if_not(start, buffer_.cend(), IsPlain) - start;
      text.append(buffer_, at_, count);
      at_ += count;
    }
  }
}

void Tokenizer::ReadEscape() {
  const int symbol = Peek(1);
  at_ += symbol == kEnd ? 1 : 2;
  if (symbol == '\'') {
    int value = 0;
    for (int count = 0; count < 2 && HexValue(Peek()) >= 0; ++count)
      value = value * 16 + HexValue(buffer_[at_++]);
    AddByte(static_cast<char>(value));
  } else if (symbol == '-' || symbol == kEnd) {
    // An optional hyphen adds no text but still uses up one replacement character.
    fallbacksLeft_ -= fallbacksLeft_ > 0;
  } else {
    AddByte(symbol == '~' ? ' ' : symbol == '_' ? '-' : static_cast<char>(symbol));
  }
}

void Tokenizer::AddByte(char byte) {
  if (fallbacksLeft_ > 0) {
    --fallbacksLeft_;
  } else {
    token_.text += byte;
  }
}

}  // namespace rtf::reading
