// An immutable value that is shared: equal values are stored only once. Comparing two of them is therefore as
// fast as comparing two pointers.
#pragma once

#include <cstddef>
#include <unordered_map>
#include <utility>

namespace document {

// T must have `==` and `Hash()`. A value is freed together with the last object that refers to it. Not
// thread-safe: only the thread that owns the windows may use this class.
template <class T>
class InternedValue {
 public:
  // Refers to a default-constructed T, which is created only once and never freed.
  InternedValue() : InternedValue(Default()) {}
  explicit InternedValue(const T& value) : entry_(&*Entries().try_emplace(value, 0).first) {
    ++entry_->second;
  }
  InternedValue(const InternedValue& other) : entry_(other.entry_) { ++entry_->second; }
  InternedValue& operator=(InternedValue other) {
    std::swap(entry_, other.entry_);
    return *this;
  }
  ~InternedValue() {
    if (--entry_->second == 0) Entries().erase(Entries().find(entry_->first));
  }

  const T& operator*() const { return entry_->first; }
  const T* operator->() const { return &entry_->first; }
  bool operator==(const InternedValue&) const = default;

 private:
  struct Hasher {
    size_t operator()(const T& value) const { return value.Hash(); }
  };
  using Holders = std::unordered_map<T, size_t, Hasher>;

  static Holders& Entries() {
    static auto* const entries = new Holders;
    return *entries;
  }
  static const InternedValue& Default() {
    static const auto* const value = new InternedValue(T{});
    return *value;
  }

  typename Holders::value_type* entry_;
};

}  // namespace document
