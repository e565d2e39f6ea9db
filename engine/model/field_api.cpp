// Entry points that create, read and change fields.
#include <algorithm>
#include <cstring>

#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/name_and_id_validation.h"
#include "language/enu/strings.h"

using engine::CInfobase;
using engine::RequireId;
using engine::RequireName;
using engine::RunForChanging;
using engine::RunForReading;

namespace {

// For fields other than text fields, only the values are indexed.
uint16_t NormalizeOptions(uint32_t type, uint32_t options) {
  constexpr uint32_t kOnlyText = engine::kIndexWords | engine::kIndexPositions | engine::kIndexTags | 0x0800;
  if (type != engine::kTextType) options = (options & ~kOnlyText) | engine::kIndexValue;
  return static_cast<uint16_t>(options);
}

void ReadInfo(CInfobase& infobase, const storage::CBField& field, uint32_t* type, uint32_t* indexOptions,
              tagTAVCHARA* character, uint32_t* flags) {
  if (character) engine::CheckFormat(character);
  const engine::tagTXRCHAR format = engine::GetFieldFormat(infobase, field.id);
  if (character) engine::SrvMgr_TxrToSrvChar(format, *character);
  if (type) *type = field.type;
  if (indexOptions) {
    // The content of fields without kIndexLeftOutOfText, such as all fields in older infobases, is found as
    // part of the text. Report kIndexInOuterField for these fields, so that this is still the case after a
    // client has copied them to a new infobase.
    *indexOptions = field.indexOptions & engine::kIndexLeftOutOfText
                        ? field.indexOptions & ~engine::kIndexLeftOutOfText
                        : field.indexOptions | engine::kIndexInOuterField;
  }
  if (flags) *flags = field.flags;
}

const storage::CBField& Get(CInfobase& infobase, const STAVID& id) {
  const storage::CBField* field = infobase.Get<engine::FieldDefinitions>().Find(id);
  if (!field) engine::ThrowNotFound(msg::kFieldWord, id);
  return *field;
}

}  // namespace

int32_t Srv_AddField(tagSRVTAV* infobaseHandle, const char* name, uint32_t type, uint32_t indexOptions,
                     const tagTAVCHARA* character, uint32_t flags, const tagTAVID*, tagTAVID* id,
                     uint32_t* changeVersion, char* error) {
  STAVID added{};
  const int32_t result = RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    added = engine::DefineField(infobase, {.name = RequireName(name),
                                           .type = static_cast<uint16_t>(type),
                                           .indexOptions = NormalizeOptions(type, indexOptions),
                                           .flags = static_cast<uint16_t>(flags),
                                           .format = engine::SrvMgr_SrvToTxrChar(*character)});
  });
  if (id) *id = result == TAV_OK ? added : STAVID{};
  return result;
}

int32_t Srv_ReadFieldName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, uint32_t* type,
                          uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags,
                          uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const auto found = engine::FindFieldId(infobase, RequireName(name), engine::kFieldClass);
    if (!found) engine::ThrowNotFound(msg::kFieldWord, RequireName(name));
    ReadInfo(infobase, Get(infobase, *found), type, indexOptions, character, flags);
    if (id) *id = *found;
  });
}

int32_t Srv_ReadField(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* type,
                      uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags,
                      uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const storage::CBField& field = Get(infobase, RequireId(id));
    ReadInfo(infobase, field, type, indexOptions, character, flags);
    engine::CopyName(storage::GetName(field, infobase.GetNameLanguage()), name);
  });
}

int32_t Srv_WriteField(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVCHARA* character,
                       uint32_t flags, uint32_t* changeVersion, char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    engine::EditField(infobase, RequireId(id), static_cast<uint16_t>(flags),
                      engine::SrvMgr_SrvToTxrChar(*character));
  });
}

int32_t Srv_GetFieldPictures(tagSRVTAV* infobaseHandle, uint32_t type, char* buffer, uint32_t size,
                             uint32_t* used, uint32_t*, char* error) {
  return RunForReading(infobaseHandle, nullptr, error, [&](CInfobase& infobase) {
    uint32_t written = 0;
    const auto put = [&](const std::string& text) {
      const uint32_t length = std::min(static_cast<uint32_t>(text.size()), size - written - 1);
      std::memcpy(buffer + written, text.data(), length);
      buffer[written + length] = 0;
      written += length + 1;
    };
    for (uint32_t picture = 0; buffer && written < size; ++picture) {
      std::string example;
      const std::string text =
          infobase.GetLanguageInfo().GetFieldPictureString(static_cast<uint16_t>(type), picture, &example);
      if (text.empty()) break;
      put(text);
      if (written < size) put(example);
    }
    if (used) *used = written;
  });
}
