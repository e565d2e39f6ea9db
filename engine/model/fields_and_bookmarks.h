// Fields, highlighters, groups, bookmarks and destinations. Record text refers to them by their IDs. The set
// of records in which an item occurs is stored under the ID that follows the ID of the item.
#pragma once

#include <optional>
#include <string_view>

#include "engine/model/infobase.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/text_formatting_serialization.h"
#include "engine/text/word_and_value_parser.h"

namespace engine {

// The classes of fields and similar items. Names are unique within their class. There is also class 1
// (`kSystemFieldClass`), which contains the built-in fields.
enum FieldClass : uint16_t {
  kFieldClass = 2,
  kHighlighterClass = 3,
  kDestinationClass = 4,
  kBookmarkClass = 5,
  kGroupClass = 6,
};
// Returns the number of the message that contains the name of the class, such as "Highlighter".
uint32_t GetFieldClassMessage(uint16_t fieldClass);

struct NewField {
  std::string_view name;
  uint16_t fieldClass = kFieldClass;
  uint16_t type = kTextType;
  uint16_t indexOptions = 0;
  // For fields other than text fields: the number of the format in which values are shown.
  uint16_t flags = 0;
  std::optional<tagTXRCHAR> format;
};

// These functions must be called inside `RunForChanging`, which undoes their changes if they throw. Other
// users can't change the same items until the infobase is saved or rolled back.
STAVID DefineField(CInfobase& infobase, const NewField& field);
void EditField(CInfobase& infobase, const STAVID& id, uint16_t flags, const tagTXRCHAR& format);
void RenameField(CInfobase& infobase, std::string_view oldName, uint16_t fieldClass,
                 std::string_view newName);
STAVID DeleteField(CInfobase& infobase, std::string_view name, uint16_t fieldClass);

std::optional<STAVID> FindFieldId(CInfobase& infobase, std::string_view name, uint16_t fieldClass);
tagTXRCHAR GetFieldFormat(CInfobase& infobase, const STAVID& id);

}  // namespace engine
