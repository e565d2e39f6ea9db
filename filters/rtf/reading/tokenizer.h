// Splits an RTF file into tokens. The tokenizer decodes escapes and binary data, and skips line breaks and
// the replacement characters that follow Unicode characters.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "filters/kit/session.h"
#include "filters/rtf/reading/control_words.h"
#include "platform/file.h"

namespace rtf::reading {

constexpr size_t kMaxDepth = 1000;

struct Token {
  enum class Kind : uint8_t { kOpen, kClose, kWord, kBytes, kUnicode, kBinary };

  bool IsWord(Word expected) const { return kind == Kind::kWord && word == expected; }
  bool IsText() const { return kind == Kind::kBytes || kind == Kind::kUnicode; }
  bool HasWords() const;  // Reports whether the token contains text other than blanks.
  bool IsSwitchedOn() const { return !hasNumber || number != 0; }

  Kind kind = Kind::kBytes;
  Word word = Word::kUnknown;
  bool isOptional = false;  // "\*" precedes the word: programs that don't know the word ignore the group.
  bool opensGroup = false;  // The token is the first one in its group.
  bool hasNumber = false;
  int32_t number = 0;  // the number after a word, or a code unit in UTF-16
  std::string text;    // the name of a control word, or bytes of text
  uint64_t offset = 0;
};

// Returns the value of a hexadecimal digit, or -1 for any other byte.
constexpr int HexValue(int byte) {
  if (byte >= '0' && byte <= '9') return byte - '0';
  const int small = byte | 0x20;
  return small >= 'a' && small <= 'f' ? small - 'a' + 10 : -1;
}

// Throws TFERR_FILE if the file can't be read.
class Tokenizer {
 public:
  struct State {
    uint64_t offset, lineStart;
    uint32_t line;
    size_t depth;
    int32_t fallbackCount;
  };

  explicit Tokenizer(platform::CFile& file);

  // Returns null at the end of the file, and after `StopReading`. The token is valid until the next call.
  const Token* Next();
  // Like `Next`, but also returns null before the closing brace of the group at this depth.
  const Token* NextTokenInGroup(size_t groupDepth);
  // Skips everything up to the closing brace of the innermost group. Returns false if this included binary
  // data.
  bool SkipRestOfGroup();
  size_t GetGroupDepth() const { return fallbackCounts_.size() - 1; }
  // Reports whether the closing brace of the group at this depth comes next.
  bool IsAtEndOfGroup(size_t groupDepth) {
    return !hasStopped_ && GetGroupDepth() == groupDepth && Peek() == '}';
  }

  // Reports whether these bytes come next. Ignores line breaks.
  bool AreBytesNext(std::string_view bytes);

  // Sets where the text of the document ends. A closing brace before this position that would end the
  // document is superfluous and is ignored.
  void SetTextEnd(uint64_t offset) { textEnd_ = offset; }

  // Call this if the groups are nested too deeply. After that, nothing more is read.
  void StopReading() { hasStopped_ = true; }
  bool HasStopped() const { return hasStopped_; }

  State GetState() const { return {GetOffset(), lineStart_, line_, GetGroupDepth(), fallbackCounts_.back()}; }
  // Returns to an earlier position. The group at this position must still be open, unless it is the outermost
  // group.
  void GoBack(const State& state);
  // Returns the bytes of the file from `offset` up to the current position.
  std::string GetBytesSince(uint64_t offset);
  tagFLTPOSINFO GetPosition() const;
  uint32_t GetPercent() const;

 private:
  static constexpr int kEnd = -1;

  uint64_t GetOffset() const { return bufferOffset_ + at_; }
  int Peek(size_t ahead = 0) {
    return at_ + ahead < buffer_.size() || FillBuffer(ahead) ? static_cast<uint8_t>(buffer_[at_ + ahead])
                                                             : kEnd;
  }
  bool FillBuffer(size_t byteCount);
  void ReadAt(uint64_t offset, char* bytes, size_t count);
  const Token* Read(size_t groupDepth);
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
  // For each open group, the number of replacement characters after a Unicode character.
  std::vector<int32_t> fallbackCounts_ = {1};
  int32_t fallbacksLeft_ = 0;
  uint64_t textEnd_ = 0;
  bool hasStopped_ = false;
};

}  // namespace rtf::reading
