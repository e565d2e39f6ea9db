/*
 * Cuts ranges out of a document's bytes and reads position tables and string tables from them. Raw
 * slices, table entries and the results of `ReadString` are views into the caller's bytes, while
 * positions and decoded text are copies. Both string table readers pass each string through
 * `ReadString` and then `DecodeText`, so a string also ends at its first null character.
 */
#include "filters/word/model/position_and_string_tables.h"

#include <algorithm>

#include "common/exception.h"
#include "platform/code_page.h"

namespace word {

std::string_view Slice(std::string_view bytes, uint64_t offset, uint64_t count) {
  // Subtracting instead of adding `offset` and `count` avoids an overflow with huge values. A
  // count of 0 is accepted at any offset and gives an empty view.
  if (count && (offset > bytes.size() || count > bytes.size() - offset)) throw common::DamagedBytes();
  return SliceAvailable(bytes, offset, count);
}

std::string_view SliceAvailable(std::string_view bytes, uint64_t offset, uint64_t count) {
  // `substr` shortens a count that is too large, but throws if the offset is behind the end, so
  // only the offset is limited here.
  return bytes.substr(std::min<uint64_t>(offset, bytes.size()), count);
}

PositionTable::PositionTable(std::string_view bytes, size_t entrySize) : entrySize_(entrySize) {
  if (bytes.size() < 4) return;
  // There is one more position than entries. For example, 22 bytes with entries of 2 bytes give
  // (22 - 4) / 6 = 3 entries.
  const size_t stored = (bytes.size() - 4) / (entrySize + 4);
  LittleEndianReader in(bytes);
  positions_.resize(stored + 1);
  for (uint32_t& position : positions_) position = in.ReadU32();
  entries_ = in.GetRemainingBytes();
  const size_t ascending = std::ranges::is_sorted_until(positions_) - positions_.begin();
  // Some programs write a wrong last position. If it is lower than the previous one, treat the range of the
  // last entry as empty.
  count_ = std::min(stored, ascending);
  // The positions 0, 5, 3, 9 have two ascending ones, so two entries remain. The end of the second
  // is raised from 3 to 5, which makes its range empty.
  positions_.resize(count_ + 1);
  if (count_) positions_[count_] = std::max(positions_[count_], positions_[count_ - 1]);
}

Range PositionTable::GetRange(size_t index) const {
  return index < count_ ? Range{positions_[index], positions_[index + 1]} : Range{};
}

std::optional<size_t> PositionTable::Find(uint32_t position) const {
  // If several entries begin at the same position, this finds the first. The last position only
  // ends a range, so the check against `count_` rejects it.
  const size_t index = std::ranges::lower_bound(positions_, position) - positions_.begin();
  return index < count_ && positions_[index] == position ? std::optional(index) : std::nullopt;
}

std::u32string DecodeText(std::string_view bytes, uint32_t codePage) {
  std::u32string text = platform::Decode(bytes, codePage);
  text.resize(std::min(text.size(), text.find(U'\0')));
  return text;
}

std::string DecodeName(std::string_view bytes, bool isWide) {
  return platform::Transliterate(DecodeText(bytes, isWide ? platform::kUtf16 : platform::kWindowsLatin));
}

std::string_view ReadString(LittleEndianReader& in, bool isWide) {
  return in.ReadBytes(isWide ? 2 * in.ReadU16() : in.ReadU8());
}

std::vector<std::u32string> ReadStringsUpToWord95(std::string_view stringTable) {
  std::vector<std::u32string> strings;
  // The size includes its own two bytes, which the loop therefore skips first.
  LittleEndianReader in(stringTable.substr(0, LittleEndianReader(stringTable).ReadU16()));
  for (in.Skip(2); !in.GetRemainingBytes().empty();)
    strings.push_back(DecodeText(ReadString(in, false), platform::kWindowsLatin));
  return strings;
}

std::vector<std::u32string> ReadStringsSinceWord97(std::string_view stringTable) {
  constexpr uint16_t kWide = 0xFFFF;
  LittleEndianReader in(stringTable);
  const uint16_t first = in.ReadU16();
  // After 0xFFFF, the count follows in a word of its own. The size of the extra data behind each
  // string comes next in both forms, so `count` must be read before `extra`.
  const size_t count = first == kWide ? in.ReadU16() : first, extra = in.ReadU16();
  const bool isWide = first == kWide;
  std::vector<std::u32string> strings;
  for (; strings.size() < count && !in.GetRemainingBytes().empty(); in.Skip(extra))
    strings.push_back(
        DecodeText(ReadString(in, isWide), isWide ? platform::kUtf16 : platform::kWindowsLatin));
  return strings;
}

}  // namespace word
