// An infobase stores the version of the rules by which its texts were divided into words when they were
// indexed. If this is the current version, parsing an existing text again results in exactly the words that
// the index contains.
#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/text/normalized_text.h"

namespace engine {

// Name under which the version is stored in the infobase.
constexpr char kParserValue[] = "_Parser";
constexpr uint32_t kUnknownParser = 0;

// When you change the parser, increase these numbers if it now finds different words or positions in the same
// text.
constexpr uint32_t GetParserVersion(WordRule rule) {
  switch (rule) {
    case WordRule::kOlder:
      return 1;
    case WordRule::kTypographic:
      return 2;
    case WordRule::kWithParts:
      return 3;
  }
  return kUnknownParser;
}

// Name under which the word rule itself is stored. Older infobases don't contain this value.
constexpr char kWordRuleValue[] = "_WordRule";

// Must be called if parsing some texts in the infobase again would find different words than the index
// contains. Afterwards, the version no longer shows which word rule applies, so the rule is stored as well.
inline void StoreUnknownParser(storage::CTransaction& transaction, WordRule rule) {
  storage::RegistryLongSave(transaction, kWordRuleValue, static_cast<uint32_t>(rule));
  storage::RegistryLongSave(transaction, kParserValue, kUnknownParser);
}

// Returns the word rule that is stored in an infobase. If a later version of the suite has created the
// infobase, this can be a rule that doesn't exist in `WordRule` yet. Older programs don't know word rules,
// and always use `WordRule::kOlder`. If such a program creates an infobase from a template, it copies the
// template's word rule, but stores its own parser version. Therefore, the version must be checked, too.
inline WordRule ReadStoredWordRule(storage::CTransaction& file) {
  const auto read = [&file](const char* name) {
    return storage::RegistryLongRetrieve(file, name, storage::FromMaster::kNo);
  };
  if (read(kParserValue) == GetParserVersion(WordRule::kOlder)) return WordRule::kOlder;
  return static_cast<WordRule>(read(kWordRuleValue).value_or(0));
}

// Returns the word rule by which the texts of an infobase are divided into words. If the stored rule isn't
// known yet, the newest known rule is used. It finds most of the words.
inline WordRule ReadWordRule(storage::CTransaction& file) {
  return std::min(ReadStoredWordRule(file), kNewestWordRule);
}

}  // namespace engine
