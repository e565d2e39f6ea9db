// The text of a flat file while it is read, in Unicode. Only a part of the file is in memory at any time.
// Files in UTF-8 are recognized even if they have no byte order mark. The text ends at the first zero byte.
#pragma once

#include <initializer_list>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "filters/kit/session.h"
#include "platform/code_page.h"
#include "platform/file.h"

namespace flat {

class BufferedTextReader {
 public:
  static constexpr int kEnd = -1;

  BufferedTextReader() = default;
  // Copies the text between the position `from` and the current position of another source. The copy stays in
  // memory, so that it can be read repeatedly.
  BufferedTextReader(BufferedTextReader& file, uint64_t from);

  // Opens a file. Returns 0 or a platform::FileError.
  int Open(const std::string& path);
  const std::string& GetPath() const { return path_; }

  int Peek(size_t ahead = 0) {
    return at_ + ahead < text_.size() || ReadAhead(ahead) ? static_cast<int>(text_[at_ + ahead]) : kEnd;
  }
  // Skips characters that `Peek` has already read into memory.
  void Skip(size_t count = 1) { at_ += count; }
  // Returns the last character before the current position, or 0 if there is none or it isn't in ASCII.
  char GetPrevious() const {
    return at_ > 0 && text_[at_ - 1] < 0x80 ? static_cast<char>(text_[at_ - 1]) : '\0';
  }

  uint64_t GetOffset() const { return start_ + at_; }
  void Seek(uint64_t offset) { at_ = offset - start_; }
  // Goes back to the beginning. Requires `keepsAll`, because the beginning may otherwise have been discarded.
  void Rewind() { at_ = 0; }
  size_t GetSize() const { return text_.size(); }
  // Allows this object to discard the text before the current position. Unless `keepsAll` is set, no caller
  // may go back beyond this position afterward.
  void Release() {
    if (at_ >= kBlock && !keepsAll) DiscardBlocks();
  }
  bool keepsAll = false;

  // Finds the first occurrence of any of these strings, regardless of case, and moves to its end. Returns the
  // text before this string, and sets `foundIndex` to its index in `terminators`. If the text contains none
  // of the strings, returns an empty result and doesn't move.
  std::optional<std::u32string_view> SkipThrough(std::initializer_list<std::string_view> terminators,
                                                 size_t* foundIndex = nullptr);

  tagFLTPOSINFO Locate(uint64_t offset);
  uint32_t GetPercent() const;

  // Returns true if the text is in UTF-16, which can't be read.
  bool IsUtf16() const { return isUtf16_; }
  // These two functions report why the text has ended before the end of the file.
  bool HasZeroByte() const { return hasZeroByte_; }
  int GetReadError() const { return readError_; }

  // Converts a part of the text to Windows-1252, which infobases use.
  std::string Convert(std::u32string_view part) { return platform::Transliterate(part, &replacedCount); }
  size_t replacedCount = 0;  // number of characters that were replaced with question marks

 private:
  static constexpr size_t kBlock = 64 << 10;
  struct Line {
    uint64_t countedTo = 0, start = 0;
    uint32_t number = 1;
  };

  bool ReadAhead(size_t characterCount);
  void ReadBlock();
  bool IsUtf8After(uint64_t offset);
  void DiscardBlocks();

  platform::CFile file_;
  std::string path_;
  uint64_t size_ = 0, read_ = 0;
  bool isUtf16_ = false, isUtf8_ = false, isEncodingKnown_ = false, hasEnded_ = false, hasZeroByte_ = false;
  int readError_ = 0;
  std::string lastLetter_;  // end of the last block, which may be incomplete and isn't in `text_` yet

  std::u32string text_;
  uint64_t start_ = 0;  // offset of `text_` from the beginning of the file's text
  size_t at_ = 0;
  Line line_, firstLine_;
  // Strings that don't occur in the rest of the text, so that `SkipThrough` doesn't search for them again.
  std::set<std::string, std::less<>> notFound_;
};

}  // namespace flat
