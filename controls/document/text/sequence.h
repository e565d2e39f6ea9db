// Pieces of text one behind the other, in which an offset is found by halving.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace document {

// A piece is never empty, and `LengthOf(piece)` tells its characters.
template <class Piece>
class Sequence {
 public:
  Sequence() = default;
  explicit Sequence(std::vector<Piece> pieces) : pieces_(std::move(pieces)) {
    ends_.reserve(pieces_.size());
    for (const Piece& piece : pieces_) ends_.push_back(Length() + LengthOf(piece));
  }

  void Append(Piece piece) {
    ends_.push_back(Length() + LengthOf(piece));
    pieces_.push_back(std::move(piece));
  }
  // Those of another sequence from `first` up to `end`. It does not look into them.
  void Append(const Sequence& other, size_t first, size_t end) {
    const uint32_t shift = Length() - other.StartOf(first);
    pieces_.insert(pieces_.end(), other.begin() + static_cast<ptrdiff_t>(first),
                   other.begin() + static_cast<ptrdiff_t>(end));
    for (size_t index = first; index < end; ++index) ends_.push_back(other.ends_[index] + shift);
  }

  uint32_t Length() const { return ends_.empty() ? 0 : ends_.back(); }
  uint32_t StartOf(size_t index) const { return index == 0 ? 0 : ends_[index - 1]; }
  uint32_t EndOf(size_t index) const { return ends_[index]; }
  // The piece that holds the character; the last one for an offset beyond the end.
  size_t IndexAt(uint32_t offset) const {
    return static_cast<size_t>(std::upper_bound(ends_.begin(), ends_.end() - 1, offset) - ends_.begin());
  }

  size_t size() const { return pieces_.size(); }
  bool empty() const { return pieces_.empty(); }
  const Piece& operator[](size_t index) const { return pieces_[index]; }
  const Piece& back() const { return pieces_.back(); }
  auto begin() const { return pieces_.begin(); }
  auto end() const { return pieces_.end(); }

 private:
  std::vector<Piece> pieces_;
  std::vector<uint32_t> ends_;
};

}  // namespace document
