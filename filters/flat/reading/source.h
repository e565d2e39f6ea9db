// The text of a flat file while it is read. Only part of the file is in memory. Files in UTF-8 are converted
// to Windows-1252, even if they have no byte order mark. A zero byte ends the text.
#pragma once

#include <deque>
#include <initializer_list>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "filters/kit/session.h"
#include "platform/file.h"

namespace flat {

class Source {
 public:
  static constexpr int kEnd = -1;

  Source() = default;
  // Copies the text of a file from the position `from` to the current one. The copy can be read several
  // times.
  Source(Source& file, uint64_t from);

  // Returns 0 or a platform::FileError.
  int Open(const std::string& path);
  const std::string& GetPath() const { return path_; }

  int Peek(size_t ahead = 0) {
    return at_ + ahead < text_.size() || ReadAhead(ahead) ? static_cast<uint8_t>(text_[at_ + ahead]) : kEnd;
  }
  void Skip(size_t count = 1) { at_ += count; }  // only characters that `Peek` has reached
  // Returns some of the following text. It is empty only at the end of the file, and valid until the next
  // call of `Peek` or `PeekText`.
  std::string_view PeekText() {
    return Peek() == kEnd ? std::string_view() : std::string_view(text_).substr(at_);
  }

  uint64_t Tell() const { return start_ + at_; }
  void Seek(uint64_t offset) { at_ = offset - start_; }
  // Goes back to the beginning. This is possible only if `keepsAll` is set.
  void Rewind() { at_ = 0; }
  size_t GetSize() const { return text_.size(); }
  // Returns the text from this position to the current one in UTF-8. Returns an empty string if Windows-1252
  // has all its letters.
  std::string GetOriginalText(uint64_t startOffset) const;
  // Allows the text before the current position to be discarded. Nobody may go back beyond this position
  // afterward, unless `keepsAll` is set.
  void Release() {
    if (at_ >= kBlock && !keepsAll) DiscardBlocks();
  }
  bool keepsAll = false;

  // Finds the first of these strings in upper or lower case, and moves to its end. Returns the skipped text
  // before the string, and sets `foundIndex` to the string's index. If none of the strings follows, returns
  // an empty result and doesn't move.
  std::optional<std::string_view> SkipThrough(std::initializer_list<std::string_view> terminators,
                                              size_t* foundIndex = nullptr);

  tagFLTPOSINFO Locate(uint64_t offset);
  uint32_t GetPercent() const;

  // Why the text has ended before the end of the file.
  bool HasZeroByte() const { return hasZeroByte_; }
  int GetReadError() const { return readError_; }
  // Returns how many UTF-8 characters were replaced by question marks.
  size_t GetReplacedCount() const { return replacedCount_; }

 private:
  static constexpr size_t kBlock = 64 << 10;
  struct Line {
    uint64_t countedTo = 0, start = 0;
    uint32_t number = 1;
  };

  // A letter within a code that Windows-1252 doesn't have. `text_` contains a similar letter, but the
  // original is needed if it is part of a file name.
  struct ForeignLetter {
    uint64_t offset;
    size_t length;
    char32_t code;
  };

  bool ReadAhead(size_t ahead);
  void ReadBlock();
  bool IsUtf8After(uint64_t offset);
  void Convert(std::string_view bytes);
  void DiscardBlocks();

  platform::CFile file_;
  std::string path_;
  uint64_t size_ = 0, read_ = 0;
  bool isUtf8_ = false, isEncodingKnown_ = false, hasEnded_ = false, hasZeroByte_ = false;
  int readError_ = 0;
  std::string undecoded_;
  size_t replacedCount_ = 0;
  std::deque<ForeignLetter> foreignLetters_;
  bool isInCode_ = false;

  std::string text_;
  uint64_t start_ = 0;  // position of `text_` in the whole text
  size_t at_ = 0;
  Line line_, firstLine_;
  std::set<std::string, std::less<>> notFound_;  // strings that `SkipThrough` has not found
};

}  // namespace flat
