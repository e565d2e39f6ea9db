// Functions that read and write the properties of an infobase and its objects, list names, and parse record
// text.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "manager/tav.h"

namespace framework::infobase {

// The properties of an infobase or of one of its objects.
class Properties {
 public:
  explicit Properties(tagTAV* infobase) : infobase_(infobase) {}
  Properties(tagTAV* infobase, const tagTAVID& object) : infobase_(infobase), owner_(object) {}

  // These functions return an empty result if the property doesn't exist.
  std::optional<uint32_t> Size(const char* name) const;
  std::optional<std::string> Read(const char* name) const;
  std::optional<std::string> ReadText(const char* name) const;  // returns the value up to the first zero
  std::vector<std::string> ListNames() const;

  // These functions return the manager's result.
  int32_t Write(const char* name, std::string_view value) const;
  int32_t WriteText(const char* name, std::string_view text) const;  // adds a terminating zero to the text
  int32_t Destroy(const char* name) const;

 private:
  const tagTAVID* GetOwner() const { return owner_ ? &*owner_ : nullptr; }
  uint32_t GetOwnerKind() const { return owner_ ? 1 : 0; }

  tagTAV* infobase_;
  std::optional<tagTAVID> owner_;
};

// Calls `visit` for each name until it returns false. Destroys the iterator. Returns 0, or the manager's
// error if not all names could be read.
int32_t VisitNames(tagTAVITERATOR* iterator, const std::function<bool(const char*)>& visit);

using CreateIterator = int32_t (*)(tagTAV*, const char* mask, tagTAVITERATOR**);
// These functions add the names of all items or objects to `names`, and return 0 or the manager's error.
int32_t ListNames(tagTAV* infobase, CreateIterator createIterator, std::vector<std::string>* names);
int32_t ListObjects(tagTAV* infobase, const char* className, std::vector<std::string>* names);

// Converts record text in memory to tokens, which are passed to `proc`. Returns false if the text is damaged.
bool ParseRecordText(std::string_view text, TXRPROC proc, void* context);

}  // namespace framework::infobase
