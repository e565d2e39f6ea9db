// The sets that an open infobase has built last.
#pragma once

#include <list>
#include <memory>

#include "engine/storage/sets/record_set.h"

namespace storage {

// What a cached set answers. Whoever caches a kind of set derives its key from this.
class SetKey {
 public:
  virtual ~SetKey() = default;
  virtual bool IsEqual(const SetKey& other) const = 0;  // false for a key of another kind
};

// A key that is one value: `kind` keeps apart what has the same type.
template <int kind, class Value>
class SetKeyOf : public SetKey {
 public:
  explicit SetKeyOf(Value value) : value_(std::move(value)) {}
  bool IsEqual(const SetKey& other) const override {
    auto* same = dynamic_cast<const SetKeyOf*>(&other);
    return same && same->value_ == value_;
  }

 private:
  Value value_;
};

// Keeps the 20 sets used last. Sets are shared, so a set that drops out or is replaced lives on with its
// readers.
class CSetCache {
 public:
  static constexpr size_t kMaxSets = 20;

  std::shared_ptr<const CBasicSet> Find(const SetKey& key);  // null when it is not there
  void Add(std::unique_ptr<const SetKey> key, std::shared_ptr<const CBasicSet> set);
  void Free() { elements_.clear(); }  // their memory is wanted; they are still true
  void Flush() {
    Free();
    ++flushCount_;
  }
  uint64_t GetFlushCount() const { return flushCount_; }  // for those who keep sets of their own

 private:
  struct Element {
    std::unique_ptr<const SetKey> key;
    std::shared_ptr<const CBasicSet> set;
  };
  std::list<Element>::iterator FindElement(const SetKey& key);

  std::list<Element> elements_;  // used last first
  uint64_t flushCount_ = 0;
};

}  // namespace storage
