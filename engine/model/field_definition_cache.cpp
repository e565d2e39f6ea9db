/*
 * Looks up field definitions by ID, either on demand or in a complete copy. FieldDefinitions reads
 * a definition when it is first asked for and keeps it until the cache is cleared.
 * FieldsForThreads reads all of them in its constructor and doesn't use the infobase afterwards,
 * so it doesn't see later changes.
 */
#include "engine/model/field_definition_cache.h"

#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"

namespace engine {

using storage::CBField;

// Unknown IDs are cached too, as empty entries. The cache must therefore also be cleared when a
// field is added, or the new field would still not be found.
const CBField* FieldDefinitions::Find(const STAVID& id) {
  auto found = fields_.find(id);
  if (found == fields_.end())
    found = fields_.emplace(id, storage::Retrieve(infobase_.GetWorkingTransaction(), CBField::KeyForId(id)))
                .first;
  return found->second ? &*found->second : nullptr;
}

std::optional<FieldDefinition> FieldDefinitions::FindField(const STAVID& id) {
  const CBField* field = Find(id);
  if (!field) return {};
  return FieldDefinition{field->type, field->indexOptions};
}

FieldsForThreads::FieldsForThreads(CInfobase& infobase) {
  for (const storage::CBField& field : storage::AllItems<storage::CBField>(infobase.GetWorkingTransaction()))
    fields_.emplace(field.id, FieldDefinition{field.type, field.indexOptions});
}

std::optional<FieldDefinition> FieldsForThreads::FindField(const STAVID& id) {
  const auto found = fields_.find(id);
  return found == fields_.end() ? std::nullopt : std::optional(found->second);
}

ParsedInfobase GetParsedInfobase(CInfobase& infobase) {
  return {&infobase.GetLanguageInfo(), &infobase.Get<FieldDefinitions>(), infobase.GetTextField(),
          infobase.GetTagField(), infobase.HasHeadings()};
}

}  // namespace engine
