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
class Interned {
 public:
  // Refers to a default-constructed T, which is created only once and never freed.
  Interned() : Interned(Default()) {}
  explicit Interned(const T& value) : entry_(&*Entries().try_emplace(value, 0).first) { ++entry_->second; }
  Interned(const Interned& other) : entry_(other.entry_) { ++entry_->second; }
  Interned& operator=(Interned other) {
    std::swap(entry_, other.entry_);
    return *this;
  }
  ~Interned() {
    if (--entry_->second == 0) Entries().erase(Entries().find(entry_->first));
  }

  const T& operator*() const { return entry_->first; }
  const T* operator->() const { return &entry_->first; }
  bool operator==(const Interned&) const = default;

 private:
  struct Hasher {
    size_t operator()(const T& value) const { return value.Hash(); }
  };
  using Holders = std::unordered_map<T, size_t, Hasher>;

  static Holders& Entries() {
    static auto* const entries = new Holders;
    return *entries;
  }
  static const Interned& Default() {
    static const auto* const value = new Interned(T{});
    return *value;
  }

  typename Holders::value_type* entry_;
};

}  // namespace document
