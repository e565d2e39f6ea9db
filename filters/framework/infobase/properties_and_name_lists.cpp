/*
 * Reads and writes properties through the manager's functions, collects names from its iterators,
 * and feeds record text to its parser. The functions that list names share one path: they create
 * an iterator and pass it through CollectNames to VisitNames, which destroys it. Property calls
 * name the infobase itself with a null owner and kind 0, or one object with its ID and kind 1.
 */
#include "filters/framework/infobase/properties_and_name_lists.h"

#include <memory>

namespace framework::infobase {
namespace {

// Appends to the list, so earlier entries stay, as do names collected before an error.
int32_t CollectNames(tagTAVITERATOR* iterator, std::vector<std::string>* names) {
  return VisitNames(iterator, [&](const char* name) {
    names->emplace_back(name);
    return true;
  });
}

}  // namespace

std::optional<uint32_t> Properties::Size(const char* name) const {
  uint32_t size = 0;
  if (Tav_GetPropertySizeA(infobase_, GetOwner(), GetOwnerKind(), name, &size) != TAV_OK) return std::nullopt;
  return size;
}

std::optional<std::string> Properties::Read(const char* name) const {
  const std::optional<uint32_t> size = Size(name);
  if (!size) return std::nullopt;
  std::string value(*size, '\0');
  // A property of size 0 exists but has nothing to read, so the result is an empty string, not an
  // empty optional.
  if (*size > 0 &&
      Tav_ReadPropertyA(infobase_, GetOwner(), GetOwnerKind(), name, value.data(), *size, nullptr) != TAV_OK)
    return std::nullopt;
  return value;
}

std::optional<std::string> Properties::ReadText(const char* name) const {
  std::optional<std::string> text = Read(name);
  if (text) text->resize(strlen(text->c_str()));
  return text;
}

std::vector<std::string> Properties::ListNames() const {
  std::vector<std::string> names;
  tagTAVITERATOR* iterator = nullptr;
  if (Tav_CreatePropertyIteratorA(infobase_, GetOwner(), GetOwnerKind(), "*", &iterator) == TAV_OK)
    CollectNames(iterator, &names);
  return names;
}

int32_t Properties::Write(const char* name, std::string_view value) const {
  return Tav_WritePropertyA(infobase_, GetOwner(), GetOwnerKind(), name, value.data(),
                            static_cast<uint32_t>(value.size()));
}

int32_t Properties::WriteText(const char* name, std::string_view text) const {
  // The copy adds the zero to the stored size: "abc" is written as 4 bytes.
  return Write(name, std::string(text) + '\0');
}

int32_t Properties::Destroy(const char* name) const {
  return Tav_DestroyPropertyA(infobase_, GetOwner(), GetOwnerKind(), name);
}

int32_t VisitNames(tagTAVITERATOR* iterator, const std::function<bool(const char*)>& visit) {
  // Owns the iterator from here on, so callers must not destroy it, even if `visit` stops early or
  // throws.
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> owner(iterator, Tav_DestroyIterator);
  char name[TAV_PATH_SIZE];
  int32_t result = Tav_FirstA(iterator, 0, name);
  while (result == TAV_OK && visit(name)) result = Tav_NextA(iterator, 0, name);
  // Running out of names is the normal end. If `visit` stops the loop, the result is still TAV_OK
  // from the last name read.
  return result == TAV_END_OF_DATA ? TAV_OK : result;
}

int32_t ListNames(tagTAV* infobase, CreateIterator createIterator, std::vector<std::string>* names) {
  tagTAVITERATOR* iterator = nullptr;
  if (const int32_t result = createIterator(infobase, "*", &iterator)) return result;
  return CollectNames(iterator, names);
}

int32_t ListObjects(tagTAV* infobase, const char* className, std::vector<std::string>* names) {
  tagTAVITERATOR* iterator = nullptr;
  const int32_t result = Tav_CreateObjectIteratorA(infobase, className, "*", &iterator);
  // If a class has no objects, the manager doesn't find the class. This isn't an error.
  if (result == TAV_NOT_FOUND) return TAV_OK;
  return result != TAV_OK ? result : CollectNames(iterator, names);
}

bool ParseRecordText(std::string_view text, TXRPROC proc, void* context) {
  struct Source : tagTAVREAD {
    std::string_view rest;
  } source;
  source.rest = text;
  // Hands out the text piece by piece and returns 0 once it is used up. With a 4-byte buffer, 10
  // bytes of text arrive as 4, 4 and 2.
  source.read = [](tagTAVREAD* reader, void* buffer, uint32_t size) {
    std::string_view& rest = static_cast<Source*>(reader)->rest;
    const size_t count = rest.copy(static_cast<char*>(buffer), size);
    rest.remove_prefix(count);
    return static_cast<uint32_t>(count);
  };
  // Empty text counts as valid, and `proc` is not called for it.
  return text.empty() || Tav_ReadTxr(&source, proc, context) == TAV_OK;
}

}  // namespace framework::infobase
