// For tests that need an infobase with a certain word rule.
#pragma once

#include "engine/model/index_tokenizer_version.h"
#include "engine/model/infobase.h"
#include "engine/storage/database_items/infobase_property_storage.h"

namespace engine {

// Sets the word rule of an infobase that doesn't contain any records yet. The rule takes effect when the
// infobase has been saved and opened again.
inline void StoreWordRule(CInfobase& infobase, WordRule rule) {
  infobase.PrepareWriteOperation();
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  storage::RegistryLongSave(work, kParserValue, GetParserVersion(rule));
  if (rule == WordRule::kOlder)
    storage::RegistryItemRemove(work, kWordRuleValue);
  else
    storage::RegistryLongSave(work, kWordRuleValue, static_cast<uint32_t>(rule));
}

}  // namespace engine
