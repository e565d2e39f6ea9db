// The complete content of a compound file, or of a storage in it, in memory. Compound files are never changed
// in place: read the file into a tree, change the tree, and write a new file.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ole {

// The bytes of a class ID, in the order in which they are stored.
using ClassId = std::array<uint8_t, 16>;

// Names are stored in UTF-16 and are not case-sensitive. The functions below expect Windows-1252.
std::u16string ToStoredName(std::string_view name);
// Compares names in the order of a compound file's directory, in which shorter names come first.
int CompareNames(std::u16string_view a, std::u16string_view b);

struct StorageTree {
  bool operator==(const StorageTree&) const = default;

  // Returns null if there is no stream with this name.
  const std::string* FindStream(std::string_view streamName) const;
  // Replaces any existing stream or storage with this name.
  void SetStream(std::string_view streamName, std::string content);

  std::u16string name;  // at most 31 UTF-16 units; the root's name is not stored
  bool isStorage = true;
  ClassId classId = {};
  std::string bytes;                  // only for streams
  std::vector<StorageTree> children;  // only for storages; sorted by name after reading
};

bool IsCompoundFile(std::string_view start);
// Returns std::nullopt if any part of the file is damaged.
std::optional<StorageTree> ReadCompoundFile(std::string bytes);
// Creates a compound file with sectors of 512 bytes. Returns std::nullopt if a name is too long, or if the
// file would be 2 GB or larger.
std::optional<std::string> WriteCompoundFile(const StorageTree& root);

}  // namespace ole
