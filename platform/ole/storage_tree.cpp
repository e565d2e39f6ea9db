/*
 * Finds and replaces children of an in-memory storage by name, and loads such a tree from the
 * bytes of a compound file. A caller's name is first converted to UTF-16, then matched by the same
 * comparison that decides where a new stream goes. Lookup, removal and insertion therefore agree
 * on which names are equal.
 */
#include "platform/ole/storage_tree.h"

#include <algorithm>

#include "platform/code_page.h"
#include "platform/ole/compound_file_reader.h"

namespace ole {
namespace {

char32_t ToUppercase(char16_t unit) {
  const uint8_t character = platform::FromUnicode(unit, 0);
  return character ? platform::ToUnicode(platform::ToUpper(static_cast<char>(character))) : unit;
}

}  // namespace

std::u16string ToStoredName(std::string_view name) {
  std::u16string stored;
  for (const char c : name) stored += static_cast<char16_t>(platform::ToUnicode(c));
  return stored;
}

int CompareNames(std::u16string_view a, std::u16string_view b) {
  // Length decides before any letter does, so "z" comes before "AA".
  if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
  for (size_t i = 0; i < a.size(); ++i) {
    if (a[i] != b[i] && ToUppercase(a[i]) != ToUppercase(b[i]))
      return ToUppercase(a[i]) < ToUppercase(b[i]) ? -1 : 1;
  }
  return 0;
}

const std::string* StorageTree::FindStream(std::string_view streamName) const {
  const std::u16string wanted = ToStoredName(streamName);
  for (const StorageTree& child : children) {
    // The pointer leads into `children`, so a later SetStream can invalidate it.
    if (!child.isStorage && CompareNames(child.name, wanted) == 0) return &child.bytes;
  }
  return nullptr;
}

void StorageTree::SetStream(std::string_view streamName, std::string content) {
  const std::u16string wanted = ToStoredName(streamName);
  // After this, no equal name is left, so inserting before the first greater name keeps sorted
  // children sorted.
  std::erase_if(children, [&](const StorageTree& child) { return CompareNames(child.name, wanted) == 0; });
  const auto next = std::ranges::find_if(
      children, [&](const StorageTree& child) { return CompareNames(child.name, wanted) > 0; });
  children.insert(next, {.name = wanted, .isStorage = false, .bytes = std::move(content)});
}

bool IsCompoundFile(std::string_view start) {
  return start.starts_with(kSignature);
}

std::optional<StorageTree> ReadCompoundFile(std::string bytes) {
  const auto file = CompoundFileReader::Open(MakeBytesSource(std::move(bytes)));
  return file ? file->Load(kRootEntry) : std::nullopt;
}

}  // namespace ole
