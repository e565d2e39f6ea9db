// An RTF file as tokens. Escapes, line breaks, binary data and the stand-ins behind a Unicode character are
// dealt with here.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "filters/kit/session.h"
#include "filters/rtf/reading/words.h"
#include "platform/file.h"

namespace rtf::reading {

constexpr size_t kMaxDepth = 1000;

struct Token {
  enum class Kind : uint8_t { kOpen, kClose, kWord, kBytes, kUnicode, kBinary };

  bool IsWord(Word expected) const { return kind == Kind::kWord && word == expected; }
  bool IsText() const { return kind == Kind::kBytes || kind == Kind::kUnicode; }
  bool HasWords() const;  // not only blanks
  bool IsOn() const { return !hasNumber || number != 0; }

  Kind kind = Kind::kBytes;
  Word word = Word::kUnknown;
  bool isOptional = false;  // "\*" stands before the word
  bool opensGroup = false;  // nothing else does in its group
  bool hasNumber = false;
  int32_t number = 0;  // a word's, or a unit of UTF-16
  std::string text;    // the name of a word, or bytes
  uint64_t offset = 0;
};

// The value of a hexadecimal digit; -1 for any other byte.
constexpr int HexValue(int byte) {
  if (byte >= '0' && byte <= '9') return byte - '0';
  const int small = byte | 0x20;
  return small >= 'a' && small <= 'f' ? small - 'a' + 10 : -1;
}

// A failed read throws TFERR_FILE.
class Tokenizer {
 public:
  struct State {
    uint64_t offset, lineStart;
    uint32_t line;
    size_t depth;
    int32_t fallbackCount;
  };

  explicit Tokenizer(platform::CFile& file);

  // Null at the end of the file, and after `GiveUp`. The token lasts until the next call.
  const Token* Next();
  // Null as well before the brace that ends the open group of that depth.
  const Token* NextInside(size_t depth);
  // Up to the closing brace of the innermost group. False when binary data was among it.
  bool SkipRestOfGroup();
  size_t Depth() const { return fallbackCounts_.size() - 1; }
  // Whether the closing brace of that group comes next.
  bool IsAtEndOf(size_t depth) { return !hasStopped_ && Depth() == depth && Peek() == '}'; }

  // Whether these bytes come next, line breaks aside.
  bool IsNext(std::string_view bytes);

  // The document has text up to `offset`: a brace before it that would end the outermost group is one too
  // many.
  void SetTextEnd(uint64_t offset) { textEnd_ = offset; }

  // The groups are nested too deeply: nothing more is read.
  void StopReading() { hasStopped_ = true; }
  bool HasStopped() const { return hasStopped_; }

  State GetState() const { return {Offset(), lineStart_, line_, Depth(), fallbackCounts_.back()}; }
  // The group of that place must still be open, unless it is the outermost.
  void GoBack(const State& state);
  // The file's bytes from there to here.
  std::string BytesSince(uint64_t offset);
  tagFLTPOSINFO Position() const;
  uint32_t Percent() const;

 private:
  static constexpr int kEnd = -1;

  uint64_t Offset() const { return bufferOffset_ + at_; }
  int Peek(size_t ahead = 0) {
    return at_ + ahead < buffer_.size() || Fill(ahead) ? static_cast<uint8_t>(buffer_[at_ + ahead]) : kEnd;
  }
  bool Fill(size_t ahead);
  void ReadAt(uint64_t offset, char* bytes, size_t count);
  const Token* Read(size_t depth);
  void SkipLineBreaks();
  bool IsAtWord();
  bool ReadWord();
  void ReadName();
  void ReadNumber();
  void ReadBinary();
  void ReadText();
  void ReadEscape();
  void AddByte(char byte);

  platform::CFile& file_;
  const uint64_t size_;
  std::string buffer_;
  uint64_t bufferOffset_ = 0;
  size_t at_ = 0;
  uint32_t line_ = 1;
  uint64_t lineStart_ = 0;

  Token token_;
  std::vector<int32_t> fallbackCounts_ = {1};  // how many follow a Unicode character, for each open group
  int32_t fallbacksLeft_ = 0;
  uint64_t textEnd_ = 0;
  bool hasStopped_ = false;
};

}  // namespace rtf::reading
