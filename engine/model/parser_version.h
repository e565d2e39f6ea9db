// By which rules the texts of an infobase were broken into words when they were indexed.
//
// As long as these are today's, a text that is parsed again gives what the index says of it.
#pragma once

#include <cstdint>

#include "engine/storage/items/registry.h"
#include "engine/text/plain_text.h"

namespace engine {

constexpr char kParserValue[] = "_Parser";  // under which an infobase keeps the version
constexpr uint32_t kUnknownParser = 0;

// Raised when the same text gives other words, or other places.
constexpr uint32_t GetParserVersion(WordRule rule) {
  return rule == WordRule::kOlder ? 1 : 2;
}

// The rule itself. Infobases from before there was a choice do not have the value.
constexpr char kWordRuleValue[] = "_WordRule";

// For an infobase in which some texts are parsed otherwise now. The version says no more of the rule then.
inline void StoreUnknownParser(storage::CTransaction& transaction, WordRule rule) {
  storage::RegistryLongSave(transaction, kWordRuleValue, static_cast<uint32_t>(rule));
  storage::RegistryLongSave(transaction, kParserValue, kUnknownParser);
}

// A program that knows no rules passes the value on with the definitions of an infobase, but notes its own
// version.
inline WordRule ReadWordRule(storage::CTransaction& file) {
  const auto read = [&file](const char* name) {
    return storage::RegistryLongRetrieve(file, name, storage::FromMaster::kNo);
  };
  const bool isOlder =
      !read(kWordRuleValue).value_or(0) || read(kParserValue) == GetParserVersion(WordRule::kOlder);
  return isOlder ? WordRule::kOlder : WordRule::kTypographic;
}

}  // namespace engine
