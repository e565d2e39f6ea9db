// Text windows for finding words that are near each other. A window is the part of a text in which all words
// of a match must be.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/storage/record_sets/hit_merger.h"

namespace storage {

// The first and the last word position in a window. There is no window if `low` is greater than `high`.
struct Bounds {
  int64_t low = 1;
  int64_t high = 0;
};

// Limits where the words of a match can be. In each record, `GetNext` must be called for the possible first
// words of a match in increasing order.
class CProxWindow {
 public:
  static constexpr int64_t kUnbounded = UINT32_MAX;

  virtual ~CProxWindow() = default;
  // Prepares for the search in another record, which must come after the previous one.
  virtual void Initialize(const PackedPosition&) {}
  // Returns the window for a match whose first known word position is `firstWord`. The match has
  // `wordsBefore` more words before its first known position and `wordsAfter` more words after its last one.
  virtual Bounds GetNext(int64_t firstWord, int64_t wordsBefore, int64_t wordsAfter) = 0;
  virtual bool IsExclusive() const { return false; }  // true if a single word can be outside all windows
  virtual int64_t GetMaxWords() const { return kUnbounded; }  // maximum number of words in a window
};

// Limits a match to a fixed number of words.
class CFixedWindow final : public CProxWindow {
 public:
  explicit CFixedWindow(uint32_t size) : size_(size) {}
  Bounds GetNext(int64_t firstWord, int64_t wordsBefore, int64_t wordsAfter) override {
    return {firstWord, firstWord <= wordsBefore ? 0 : firstWord + size_ - wordsBefore - wordsAfter - 1};
  }
  int64_t GetMaxWords() const override { return size_; }

 private:
  int64_t size_;
};

// Reads the word positions of a marker, such as the start of a sentence, in each record.
class MarkerReader {
 public:
  explicit MarkerReader(const CSmartSet& marker) : at_(marker), hits_(marker) {}
  std::span<const uint32_t> GetOffsets(const PackedPosition& record) {
    at_.SkipTo(record);
    if (at_.AtEnd() || !(at_.GetPackedPosition() == record)) return {};
    return hits_.GetOffsets(at_.Ordinal());
  }

 private:
  SetCursor at_;
  HitReader hits_;
};

// Limits a match to one sentence or paragraph.
class CDividedWindow final : public CProxWindow {
 public:
  explicit CDividedWindow(const CSmartSet& breaks) : breaks_(breaks) {}
  void Initialize(const PackedPosition& record) override {
    nextBreaks_ = breaks_.GetOffsets(record);
    begin_ = 1;
    MoveToNextBreak();
  }
  Bounds GetNext(int64_t firstWord, int64_t wordsBefore, int64_t wordsAfter) override {
    while (end_ < firstWord - wordsBefore) {
      begin_ = end_ + 1;
      MoveToNextBreak();
    }
    return {begin_ + wordsBefore, end_ == kUnbounded ? kUnbounded : end_ - wordsAfter};
  }

 private:
  void MoveToNextBreak() {
    end_ = nextBreaks_.empty() ? kUnbounded : int64_t{nextBreaks_.front()} - 1;
    if (!nextBreaks_.empty()) nextBreaks_ = nextBreaks_.subspan(1);
  }

  MarkerReader breaks_;
  std::span<const uint32_t> nextBreaks_;
  int64_t begin_ = 1, end_ = kUnbounded;
};

// Limits a match to one occurrence of a field.
class CVariableWindow final : public CProxWindow {
 public:
  explicit CVariableWindow(const FieldBoundaries& field) : beginMarks_(field.begins), endMarks_(field.ends) {}
  void Initialize(const PackedPosition& record) override {
    begins_ = beginMarks_.GetOffsets(record);
    ends_ = endMarks_.GetOffsets(record);
  }
  Bounds GetNext(int64_t firstWord, int64_t wordsBefore, int64_t wordsAfter) override {
    while (!begins_.empty() && !ends_.empty() && int64_t{ends_.front()} - 1 < firstWord - wordsBefore) {
      begins_ = begins_.subspan(1);
      ends_ = ends_.subspan(1);
    }
    if (begins_.empty() || ends_.empty()) return {};
    return {int64_t{begins_.front()} + wordsBefore, int64_t{ends_.front()} - 1 - wordsAfter};
  }
  bool IsExclusive() const override { return true; }

 private:
  MarkerReader beginMarks_, endMarks_;
  std::span<const uint32_t> begins_, ends_;
};

// Limits a match to another window and to one occurrence of a field.
template <class Window>
class CWindowInField final : public CProxWindow {
 public:
  CWindowInField(Window window, const FieldBoundaries& field) : window_(std::move(window)), field_(field) {}
  void Initialize(const PackedPosition& record) override {
    window_.Initialize(record);
    field_.Initialize(record);
  }
  Bounds GetNext(int64_t firstWord, int64_t wordsBefore, int64_t wordsAfter) override {
    const Bounds a = window_.GetNext(firstWord, wordsBefore, wordsAfter),
                 b = field_.GetNext(firstWord, wordsBefore, wordsAfter);
    return {std::max(a.low, b.low), std::min(a.high, b.high)};
  }
  bool IsExclusive() const override { return true; }
  int64_t GetMaxWords() const override { return window_.GetMaxWords(); }

 private:
  Window window_;
  CVariableWindow field_;
};

}  // namespace storage
