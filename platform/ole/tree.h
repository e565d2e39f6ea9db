// All that a compound file, or a storage in one, holds, as a value in memory. Files are never changed in
// place: a tree is read, changed and written anew.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ole {

// As it is stored.
using ClassId = std::array<uint8_t, 16>;

// Names are stored as UTF-16 and compared without case. Functions take them as Windows-1252.
std::u16string ToStoredName(std::string_view name);
// In the order of a compound file's directory: the shorter first.
int CompareNames(std::u16string_view a, std::u16string_view b);

struct Tree {
  bool operator==(const Tree&) const = default;

  // Null when there is no stream of that name.
  const std::string* FindStream(std::string_view streamName) const;
  // In the place of whatever has that name.
  void SetStream(std::string_view streamName, std::string content);

  std::u16string name;  // at most 31 units; the root's is not stored
  bool isStorage = true;
  ClassId classId = {};
  std::string bytes;           // of a stream
  std::vector<Tree> children;  // of a storage; as read, in the order of their names
};

bool IsCompoundFile(std::string_view start);
// None when anything in it is damaged.
std::optional<Tree> ReadCompoundFile(std::string bytes);
// With sectors of 512 bytes. None when a name is too long, or the whole takes 2 GB or more.
std::optional<std::string> WriteCompoundFile(const Tree& root);

}  // namespace ole
