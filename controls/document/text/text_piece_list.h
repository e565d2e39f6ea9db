// A list of consecutive pieces of text that finds the piece at an offset by binary search.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace document {

// Each type of piece needs a function `GetLength(piece)`, which returns the number of characters. Pieces are
// never empty.
template <class Piece>
class TextPieceList {
 public:
  TextPieceList() = default;
  explicit TextPieceList(std::vector<Piece> pieces) : pieces_(std::move(pieces)) {
    ends_.reserve(pieces_.size());
    for (const Piece& piece : pieces_) ends_.push_back(Length() + GetLength(piece));
  }

  void Append(Piece piece) {
    ends_.push_back(Length() + GetLength(piece));
    pieces_.push_back(std::move(piece));
  }
  // Appends the pieces [first, end) of another list. Their lengths are copied, not calculated again.
  void Append(const TextPieceList& other, size_t first, size_t end) {
    const uint32_t shift = Length() - other.GetStart(first);
    pieces_.insert(pieces_.end(), other.begin() + static_cast<ptrdiff_t>(first),
                   other.begin() + static_cast<ptrdiff_t>(end));
    for (size_t index = first; index < end; ++index) ends_.push_back(other.ends_[index] + shift);
  }

  uint32_t Length() const { return ends_.empty() ? 0 : ends_.back(); }
  uint32_t GetStart(size_t index) const { return index == 0 ? 0 : ends_[index - 1]; }
  uint32_t GetEnd(size_t index) const { return ends_[index]; }
  // Returns the index of the piece that contains the character at `offset`, or of the last piece if the
  // offset is too large.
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
