// For tests: an infobase as it was made before words followed a rule.
#pragma once

#include "engine/model/infobase.h"
#include "engine/model/parser_version.h"
#include "engine/storage/items/registry.h"

namespace engine {

// It has the rule once it is saved and opened again. To be called before there are records.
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
