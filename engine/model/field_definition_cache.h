// Cached definitions of fields, highlighters, groups, bookmarks and destinations.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "engine/model/infobase.h"
#include "engine/text/word_and_value_parser.h"

namespace engine {

// Caches the definitions of fields. They are needed to parse texts and to evaluate queries.
class FieldDefinitions final : public InfobasePart, public FieldSource {
 public:
  explicit FieldDefinitions(CInfobase& infobase) : infobase_(infobase) {}

  // Returns null if there is no such field. The pointer is valid until the cache is cleared, for example
  // because a definition was changed or others have saved.
  const storage::CBField* Find(const STAVID& id);
  std::optional<FieldDefinition> FindField(const STAVID& id) override;

  void ClearCache() { fields_.clear(); }
  void OnChange(Change) override { ClearCache(); }

 private:
  CInfobase& infobase_;
  std::map<STAVID, std::optional<storage::CBField>> fields_;
};

// A copy of all field definitions, for threads that must not read the infobase.
class FieldsForThreads final : public FieldSource {
 public:
  explicit FieldsForThreads(CInfobase& infobase);

  std::optional<FieldDefinition> FindField(const STAVID& id) override;

 private:
  struct Hash {
    size_t operator()(const STAVID& id) const {
      return id.serial ^ uint64_t { id.replicaLow } << 32;
    }
  };
  std::unordered_map<STAVID, FieldDefinition, Hash> fields_;
};

// Returns the data that the record parser needs. It is valid as long as the infobase is open.
ParsedInfobase GetParsedInfobase(CInfobase& infobase);

}  // namespace engine
