// A value that is kept once, however many hold it: equal values are one entry, compared by its address.
#pragma once

#include <cstddef>
#include <unordered_map>
#include <utility>

namespace document {

// T has `==` and `Hash()`. An entry goes with its last holder. For the thread of the windows only.
template <class T>
class Interned {
 public:
  // The value that T has by default, which is always at hand.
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
