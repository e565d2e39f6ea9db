// A cache for record sets that were recently created for an open infobase.
#pragma once

#include <list>
#include <memory>

#include "engine/storage/record_sets/record_set.h"

namespace storage {

// Identifies a set in the cache, such as the result of a query. There is a derived class for each kind of
// set.
class SetKey {
 public:
  virtual ~SetKey() = default;
  virtual bool IsEqual(const SetKey& other) const = 0;  // false if the classes are different
};

// A key that consists of a single value. `kind` distinguishes keys whose values have the same type.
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

// Keeps the 20 most recently used sets. If a set is removed from the cache or replaced, it stays valid as
// long as somebody is using it.
class CSetCache {
 public:
  static constexpr size_t kMaxSets = 20;

  std::shared_ptr<const CBasicSet> Find(const SetKey& key);  // null if the cache doesn't contain the set
  void Add(std::unique_ptr<const SetKey> key, std::shared_ptr<const CBasicSet> set);
  void Free() { elements_.clear(); }  // only frees memory; if the sets are outdated, use `Flush`
  void Flush() {
    Free();
    ++flushCount_;
  }
  // `Flush` increases this number. Code that keeps sets of its own can compare it with an earlier value to
  // notice that these sets are outdated.
  uint64_t GetFlushCount() const { return flushCount_; }

 private:
  struct Element {
    std::unique_ptr<const SetKey> key;
    std::shared_ptr<const CBasicSet> set;
  };
  std::list<Element>::iterator FindElement(const SetKey& key);

  std::list<Element> elements_;  // the most recently used set comes first
  uint64_t flushCount_ = 0;
};

}  // namespace storage
