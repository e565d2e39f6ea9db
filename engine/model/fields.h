// Named marks that record text refers to by their ID: fields, highlighters, groups, bookmarks, destinations.
// Each has a record set, under the ID that follows its own.
#pragma once

#include <map>
#include <optional>
#include <string_view>
#include <unordered_map>

#include "engine/model/format_record.h"
#include "engine/model/infobase.h"
#include "engine/model/item_messages.h"
#include "engine/text/record_parser.h"

namespace engine {

// Names are unique in their class. Class 1, kSystemFieldClass, has the built-in fields.
enum FieldClass : uint16_t {
  kFieldClass = 2,
  kHighlighterClass = 3,
  kDestinationClass = 4,
  kBookmarkClass = 5,
  kGroupClass = 6,
};
uint32_t GetFieldClassMessage(uint16_t fieldClass);  // how messages call its items

// The definitions by ID, kept decoded. Whoever parses a text or evaluates a query asks here.
class FieldDefinitions final : public InfobasePart, public FieldSource {
 public:
  explicit FieldDefinitions(CInfobase& infobase) : infobase_(infobase) {}

  // Null when there is no such field; valid until the next change of a definition.
  const storage::CBField* Find(const STAVID& id);
  std::optional<FieldDefinition> FindField(const STAVID& id) override;

  void ClearCache() { fields_.clear(); }
  void OnChange(Change) override { ClearCache(); }

 private:
  CInfobase& infobase_;
  std::map<STAVID, std::optional<storage::CBField>> fields_;
};

// All fields of an infobase, for threads that may not read it.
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

// What the record parser has to know; valid as long as the infobase is open.
ParsedInfobase GetParsedInfobase(CInfobase& infobase);

struct NewField {
  std::string_view name;
  uint16_t fieldClass = kFieldClass;
  uint16_t type = kTextType;
  uint16_t indexOptions = 0;
  uint16_t flags = 0;  // of a typed field: the number of its picture
  std::optional<tagTXRCHAR> format;
};

// These run inside a change entry, which undoes what was done when they throw. Others who edit the infobase
// are kept off the items until the save.
STAVID DefineField(CInfobase& infobase, const NewField& field);
void EditField(CInfobase& infobase, const STAVID& id, uint16_t flags, const tagTXRCHAR& format);
void RenameField(CInfobase& infobase, std::string_view oldName, uint16_t fieldClass,
                 std::string_view newName);
STAVID DeleteField(CInfobase& infobase, std::string_view name, uint16_t fieldClass);

std::optional<STAVID> FindFieldId(CInfobase& infobase, std::string_view name, uint16_t fieldClass);
tagTXRCHAR GetFieldFormat(CInfobase& infobase, const STAVID& id);

}  // namespace engine
