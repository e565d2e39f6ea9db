// How far apart the words of a match may stand.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/storage/sets/hit_merge.h"

namespace storage {

// Word positions, both included; none when they cross.
struct Bounds {
  int64_t low = 1;
  int64_t high = 0;
};

// Gives the bounds for each first word of a record, in increasing order.
class CProxWindow {
 public:
  static constexpr int64_t kUnbounded = UINT32_MAX;

  virtual ~CProxWindow() = default;
  virtual void Initialize(const Place&) {}  // a record, behind the one before
  // For a match of which `lead` words come before the first that has a position, and `trail` behind the last.
  virtual Bounds GetNext(int64_t first, int64_t lead, int64_t trail) = 0;
  virtual bool IsExclusive() const { return false; }           // limits also a word alone
  virtual int64_t GetMostWords() const { return kUnbounded; }  // of any match
};

// A number of words.
class CFixedWindow final : public CProxWindow {
 public:
  explicit CFixedWindow(uint32_t size) : size_(size) {}
  Bounds GetNext(int64_t first, int64_t lead, int64_t trail) override {
    return {first, first <= lead ? 0 : first + size_ - lead - trail - 1};
  }
  int64_t GetMostWords() const override { return size_; }

 private:
  int64_t size_;
};

// The word positions that a marker has in each record.
class MarkerReader {
 public:
  explicit MarkerReader(const CSmartSet& marker) : at_(marker), hits_(marker) {}
  std::span<const uint32_t> In(const Place& record) {
    at_.SkipTo(record);
    if (at_.AtEnd() || !(at_.At() == record)) return {};
    return hits_.Offsets(at_.Ordinal());
  }

 private:
  SetCursor at_;
  HitReader hits_;
};

// One sentence or paragraph.
class CDividedWindow final : public CProxWindow {
 public:
  explicit CDividedWindow(const CSmartSet& breaks) : breaks_(breaks) {}
  void Initialize(const Place& record) override {
    next_ = breaks_.In(record);
    begin_ = 1;
    ToNextBreak();
  }
  Bounds GetNext(int64_t first, int64_t lead, int64_t trail) override {
    while (end_ < first - lead) {
      begin_ = end_ + 1;
      ToNextBreak();
    }
    return {begin_ + lead, end_ == kUnbounded ? kUnbounded : end_ - trail};
  }

 private:
  void ToNextBreak() {
    end_ = next_.empty() ? kUnbounded : int64_t{next_.front()} - 1;
    if (!next_.empty()) next_ = next_.subspan(1);
  }

  MarkerReader breaks_;
  std::span<const uint32_t> next_;
  int64_t begin_ = 1, end_ = kUnbounded;
};

// One occurrence of a field.
class CVariableWindow final : public CProxWindow {
 public:
  explicit CVariableWindow(const FieldMarks& field) : beginMarks_(field.begins), endMarks_(field.ends) {}
  void Initialize(const Place& record) override {
    begins_ = beginMarks_.In(record);
    ends_ = endMarks_.In(record);
  }
  Bounds GetNext(int64_t first, int64_t lead, int64_t trail) override {
    while (!begins_.empty() && !ends_.empty() && int64_t{ends_.front()} - 1 < first - lead) {
      begins_ = begins_.subspan(1);
      ends_ = ends_.subspan(1);
    }
    if (begins_.empty() || ends_.empty()) return {};
    return {int64_t{begins_.front()} + lead, int64_t{ends_.front()} - 1 - trail};
  }
  bool IsExclusive() const override { return true; }

 private:
  MarkerReader beginMarks_, endMarks_;
  std::span<const uint32_t> begins_, ends_;
};

// Another window, as far as it lies in one occurrence of a field.
template <class Window>
class CSharedWindow final : public CProxWindow {
 public:
  CSharedWindow(Window window, const FieldMarks& field) : window_(std::move(window)), field_(field) {}
  void Initialize(const Place& record) override {
    window_.Initialize(record);
    field_.Initialize(record);
  }
  Bounds GetNext(int64_t first, int64_t lead, int64_t trail) override {
    const Bounds a = window_.GetNext(first, lead, trail), b = field_.GetNext(first, lead, trail);
    return {std::max(a.low, b.low), std::min(a.high, b.high)};
  }
  bool IsExclusive() const override { return true; }
  int64_t GetMostWords() const override { return window_.GetMostWords(); }

 private:
  Window window_;
  CVariableWindow field_;
};

}  // namespace storage
