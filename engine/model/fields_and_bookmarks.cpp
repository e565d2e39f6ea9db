#include "engine/model/fields_and_bookmarks.h"

#include <algorithm>

#include "common/exception.h"
#include "engine/model/blob_removal_and_copying.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/index_tokenizer_version.h"
#include "engine/model/multi_user_edit_locking.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/records.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBField;
using storage::CTransaction;
using storage::VSTREAM_PARTITION;

namespace {

CBField MakeField(CInfobase& infobase, std::string_view name, uint16_t fieldClass) {
  CBField field;
  field.fieldClass = fieldClass;
  storage::SetName(field, TruncateName(name), infobase.GetNameLanguage());
  return field;
}

std::optional<CBField> FindByName(CInfobase& infobase, const CBField& named) {
  return storage::RetrieveAll(infobase.GetWorkingTransaction(),
                              CBField::KeyForName(named.fieldClass, named.nameKey));
}

CBField Get(CInfobase& infobase, const STAVID& id) {
  auto field = storage::Retrieve(infobase.GetWorkingTransaction(), CBField::KeyForId(id));
  if (!field) ThrowNotFound(msg::kFieldWord, id);
  return std::move(*field);
}

// If a text is indexed as a whole, its words are not indexed separately. In this case, removes kIndexWords.
uint16_t NormalizeOptions(uint16_t options, uint16_t type) {
  constexpr uint16_t kWordsAndValue = kIndexWords | kIndexValue;
  return type == kTextType && (options & kWordsAndValue) == kWordsAndValue ? options & ~kIndexWords : options;
}

// If the infobase was created with the definitions of a template, copies the ID and the properties from the
// template's field with the same name. Returns false if there is no such field, or if its ID is already used
// in this infobase.
bool CopyFromTemplate(CInfobase& infobase, CBField& field) {
  CInfobase* source = infobase.GetTemplate();
  if (!source) return false;
  const auto found = FindByName(*source, field);
  if (!found || storage::Exists(infobase.GetWorkingTransaction(), CBField::KeyForId(found->id))) return false;
  field.id = found->id;
  field.indexOptions = NormalizeOptions(found->indexOptions, field.type);
  field.type = found->type;
  field.flags = found->flags;
  return true;
}

void OnFieldsChanged(CInfobase& infobase) {
  infobase.Get<FieldDefinitions>().ClearCache();
}
void OnNamesChanged(CInfobase& infobase) {
  OnFieldsChanged(infobase);
  infobase.GetSetCache().Flush();  // the cache may contain results of searches for field names
}

}  // namespace

uint32_t GetFieldClassMessage(uint16_t fieldClass) {
  switch (fieldClass) {
    case kHighlighterClass:
      return msg::kHighlighterWord;
    case kDestinationClass:
      return msg::kDestinationWord;
    case kBookmarkClass:
      return msg::kBookmarkWord;
    case kGroupClass:
      return msg::kGroupWord;
    default:
      return msg::kFieldWord;
  }
}

// The field itself is stored last. Its containers can't be found without it, so an incomplete field is never
// visible.
STAVID DefineField(CInfobase& infobase, const NewField& newField) {
  CBField field = MakeField(infobase, newField.name, newField.fieldClass);
  field.type = newField.type;
  field.indexOptions =
      NormalizeOptions(newField.indexOptions, newField.type) & static_cast<uint16_t>(~kIndexLeftOutOfText);
  if (field.fieldClass == kFieldClass && !(field.indexOptions & (kIndexInOuterField | kIndexTags)))
    field.indexOptions |= kIndexLeftOutOfText;
  field.flags = newField.flags;
  LockItems(infobase, storage::CBLockFieldName::MakeLock(field));
  if (FindByName(infobase, field))
    ThrowNameExists(GetFieldClassMessage(field.fieldClass), TruncateName(newField.name));
  if (!CopyFromTemplate(infobase, field)) field.id = infobase.GetView().GetNextUniqueID(storage::kItemIds, 2);

  infobase.CreateContainer(storage::NextId(field.id), VSTREAM_PARTITION::kTumblerSet);
  if (newField.format) infobase.CreateContainer(field.id, VSTREAM_PARTITION::kStyle, *newField.format);
  storage::Store(infobase.GetWorkingTransaction(), field);
  // Older programs don't know the flag kIndexLeftOutOfText, and index the content of the field as part of the
  // text. The index may then contain other words than the parser finds, so this is marked in the infobase.
  if (field.indexOptions & kIndexLeftOutOfText)
    StoreUnknownParser(infobase.GetWorkingTransaction(), infobase.GetLanguageInfo().GetWordRule());
  OnFieldsChanged(infobase);
  return field.id;
}

void EditField(CInfobase& infobase, const STAVID& id, uint16_t flags, const tagTXRCHAR& format) {
  LockItems(infobase, storage::CBLockField{.id = id});
  LockItems(infobase, storage::CBLockFieldName::MakeLock(Get(infobase, id)));
  CBField field = Get(infobase, id);
  // A shadow may already have a field of its own with this name, which was created before the master's field.
  if (const auto named = FindByName(infobase, field); named && named->id != id)
    ThrowNameExists(GetFieldClassMessage(field.fieldClass),
                    storage::GetName(field, infobase.GetNameLanguage()));
  infobase.WriteContainer(id, VSTREAM_PARTITION::kStyle, format);
  field.flags = flags;
  storage::Store(infobase.GetWorkingTransaction(), field);
  OnFieldsChanged(infobase);
}

void RenameField(CInfobase& infobase, std::string_view oldName, uint16_t fieldClass,
                 std::string_view newName) {
  const CBField from = MakeField(infobase, oldName, fieldClass);
  const CBField to = MakeField(infobase, newName, fieldClass);
  const auto before = FindByName(infobase, from);
  if (!before) ThrowNotFound(GetFieldClassMessage(fieldClass), TruncateName(oldName));
  LockItems(infobase, storage::CBLockField::MakeLock(*before), storage::CBLockFieldName::MakeLock(from),
            storage::CBLockFieldName::MakeLock(to));

  if (const auto taken = FindByName(infobase, to); taken && taken->id != before->id)
    CException::Throw(TAV_EXISTS, msg::kNewNameInUse, {TruncateName(oldName), TruncateName(newName)});
  auto field = FindByName(infobase, from);
  if (!field || field->id != before->id)
    ThrowNotFound(GetFieldClassMessage(fieldClass), TruncateName(oldName));
  // Renaming a field to the same name only locks it.
  if (field->nameKey == to.nameKey && field->capitals == to.capitals) return;
  CopyContainerFromMaster(infobase, field->id);
  CTransaction& work = infobase.GetWorkingTransaction();
  storage::Remove(work, *field, storage::Trees::kSecond);
  field->nameKey = to.nameKey;
  field->capitals = to.capitals;
  storage::Store(work, *field);
  OnNamesChanged(infobase);
}

STAVID DeleteField(CInfobase& infobase, std::string_view name, uint16_t fieldClass) {
  const CBField named = MakeField(infobase, name, fieldClass);
  // Lock the name before looking up the field. Otherwise, another user could give the name to a different
  // field in the meantime.
  LockItems(infobase, storage::CBLockFieldName::MakeLock(named));
  const auto found = FindByName(infobase, named);
  if (!found) ThrowNotFound(GetFieldClassMessage(fieldClass), TruncateName(name));
  const STAVID id = found->id;
  LockItems(infobase, storage::CBLockField{.id = id});
  const CBField field = Get(infobase, id);
  CTransaction& work = infobase.GetWorkingTransaction();
  // If a field or highlighter begins or ends in the middle of a word, it splits the word into two. After the
  // field has been deleted, this is no longer the case. The parser then finds different words than the index
  // contains, so this must be marked in the infobase.
  const bool dividesWords = field.fieldClass == kFieldClass || field.fieldClass == kHighlighterClass;
  if (dividesWords) {
    const storage::Set records = MergeSet(work, storage::CBContainer::KeyForId(storage::NextId(id)));
    if (!records.Empty()) StoreUnknownParser(work, infobase.GetLanguageInfo().GetWordRule());
    // From now on, the content of the field is ordinary text, and must be indexed as such.
    if (field.indexOptions & kIndexLeftOutOfText) QueueForReindexing(infobase, records);
  }
  storage::Remove(work, field);
  for (const STAVID& key : {id, storage::NextId(id)}) RemoveContainer(infobase, key);
  OnNamesChanged(infobase);
  return id;
}

std::optional<STAVID> FindFieldId(CInfobase& infobase, std::string_view name, uint16_t fieldClass) {
  const CBField named = MakeField(infobase, name, fieldClass);
  const auto field = storage::Retrieve(infobase.GetWorkingTransaction(),
                                       CBField::KeyForName(named.fieldClass, named.nameKey));
  if (!field) return {};
  return field->id;
}

tagTXRCHAR GetFieldFormat(CInfobase& infobase, const STAVID& id) {
  const std::vector<uint8_t> stored = infobase.ReadContainer(id);
  tagTXRCHAR format{};
  std::copy_n(stored.begin(), std::min(stored.size(), format.size()), format.begin());
  return format;
}

}  // namespace engine
