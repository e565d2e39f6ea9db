// A flat file while it is read: a window that slides over its text. A file in UTF-8, with its byte order
// mark or without, is converted on the way, and a zero byte ends any file.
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
  // What stands in a file from that place to where it is read. It can be read again and again.
  Source(Source& file, uint64_t from);

  // 0 or a platform::FileError.
  int Open(const std::string& path);
  const std::string& GetPath() const { return path_; }

  int Peek(size_t ahead = 0) {
    return at_ + ahead < text_.size() || ReadAhead(ahead) ? static_cast<uint8_t>(text_[at_ + ahead]) : kEnd;
  }
  void Skip(size_t count = 1) { at_ += count; }  // over what has been looked at
  // Some of what follows; empty only at the end. Valid until the next look ahead.
  std::string_view PeekText() {
    return Peek() == kEnd ? std::string_view() : std::string_view(text_).substr(at_);
  }

  uint64_t Tell() const { return start_ + at_; }
  void Seek(uint64_t offset) { at_ = offset - start_; }
  // When all is kept.
  void Rewind() { at_ = 0; }
  size_t GetSize() const { return text_.size(); }
  // The text from that place to here, in UTF-8. Empty when Windows-1252 has all its letters.
  std::string GetOriginalText(uint64_t startOffset) const;
  // From now on nobody goes back before this place, unless all is kept.
  void Release() {
    if (at_ >= kBlock && !keepsAll) DiscardBlocks();
  }
  bool keepsAll = false;

  // Goes behind the first of these texts, in any case, and gives what stood before it; `which` tells the
  // text. None, without moving, when none follows.
  std::optional<std::string_view> SkipThrough(std::initializer_list<std::string_view> terminators,
                                              size_t* foundIndex = nullptr);

  tagFLTPOSINFO Locate(uint64_t offset);
  uint32_t GetPercent() const;

  // Why the text has ended before the file.
  bool HasZeroByte() const { return hasZeroByte_; }
  int GetReadError() const { return readError_; }
  // How many characters of UTF-8 have become question marks.
  size_t GetReplacedCount() const { return replacedCount_; }

 private:
  static constexpr size_t kBlock = 64 << 10;
  struct Line {
    uint64_t countedTo = 0, start = 0;
    uint32_t number = 1;
  };

  // A letter that Windows-1252 lacks, inside a code. `text_` has its nearest form, but it may belong to a
  // file's name.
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
  std::deque<ForeignLetter> foreign_;
  bool isInCode_ = false;

  std::string text_;
  uint64_t start_ = 0;  // of `text_` in the whole text
  size_t at_ = 0;
  Line line_, firstLine_;
  std::set<std::string, std::less<>> notFound_;  // what has been sought in vain
};

}  // namespace flat
