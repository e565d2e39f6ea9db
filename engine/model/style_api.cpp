// Entry points for paragraph styles, character styles, link styles and highlighters.
#include <algorithm>
#include <initializer_list>
#include <utility>

#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/style_and_property_storage.h"
#include "language/enu/strings.h"

using engine::CInfobase;
using engine::RequireId;
using engine::RequireName;
using engine::ResourceKey;
using engine::RunForChanging;
using engine::RunForReading;
using storage::CBResource;

namespace {

// All kinds other than SRV_CHAR_STYLE are treated as link styles.
uint16_t GetResourceKind(uint32_t kind) {
  // Highlighters must not get here, because they are fields and not resources. Each caller
  // therefore tests for SRV_HIGHLIGHTER first; without that test, a highlighter would be stored or
  // looked up as a link style.
  return kind == SRV_CHAR_STYLE ? engine::kCharStyles : engine::kLinkStyles;
}

// Finds the ID by the key and then loads the resource with this ID. Callers don't have to test for
// a missing style, since an unknown name leaves through `ThrowNotFound`, which puts the name in
// the message.
CBResource GetStyle(CInfobase& infobase, const ResourceKey& key) {
  const auto id = engine::FindResourceId(infobase, key);
  if (!id) engine::ThrowNotFound(msg::kResourceWord, key.name);
  return engine::GetResource(infobase, *id);
}

// Stores a new format for a style. Throws if the resource with this ID is not one of the given kinds. It
// could also be an object, for example.
void WriteStyle(CInfobase& infobase, const STAVID& id, std::initializer_list<uint16_t> kinds,
                common::Bytes format) {
  // The kind is known only after the resource has been loaded, so the lock comes before the check.
  // It also keeps other users from changing the style between the check and the store. If the
  // check throws, `RunForChanging` undoes what was done here.
  CBResource style = engine::LockResource(infobase, id);
  if (std::find(kinds.begin(), kinds.end(), style.kind) == kinds.end())
    engine::ThrowNotFound(msg::kResourceWord, id);
  // `style` still carries the identity of the locked resource, so only its data is replaced. It is
  // moved from here and must not be used afterwards.
  engine::StoreResource(infobase, std::move(style), format, engine::CompressionChoice::kNever);
}

// Reads a paragraph style. The check must stay first, because the next statement dereferences all
// three pointers of the client.
void ReadFormat(CInfobase& infobase, const CBResource& item, tagTAVSTYLE* style, tagTAVPARA* para,
                tagTAVCHARA* character) {
  engine::CheckFormat(style, para, character, false);
  // Decoding needs the infobase as well as the bytes: the ID of the next style is returned
  // complete only while that style exists.
  engine::DecodeFormat(infobase, engine::ReadStoredFormat<262>(engine::ReadResource(infobase, item)), *style,
                       *para, *character);
}

// Reads a character or link style. Unlike the overload above, this one doesn't check `character`,
// so callers must have called `CheckFormat` before.
void ReadFormat(CInfobase& infobase, const CBResource& item, tagTAVCHARA* character) {
  engine::SrvMgr_TxrToSrvChar(engine::ReadStoredFormat<51>(engine::ReadResource(infobase, item)), *character);
}

}  // namespace

// ---- Paragraph styles.

int32_t Srv_AddParaStyle(tagSRVTAV* infobaseHandle, const char* name, const tagTAVSTYLE* style,
                         const tagTAVPARA* para, const tagTAVCHARA* character, const tagTAVID*, tagTAVID* id,
                         uint32_t* changeVersion, char* error) {
  // Declared outside the lambda because the ID may be passed on only when the whole change has
  // succeeded. `RunForChanging` can still report a failure after `AddResource` has returned.
  STAVID added{};
  const int32_t result = RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // Must precede `EncodeFormat`, whose arguments dereference the three pointers.
    engine::CheckFormat(style, para, character, true);
    added = engine::AddResource(infobase, {engine::kParaStyles, "", RequireName(name)},
                                engine::EncodeFormat(*style, *para, *character));
  });
  // After a failure the client gets an ID of zeros and not a stale one from an earlier call. `id`
  // may be null if the client doesn't need it.
  if (id) *id = result == TAV_OK ? added : STAVID{};
  return result;
}

int32_t Srv_ReadParaStyleName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, tagTAVSTYLE* style,
                              tagTAVPARA* para, tagTAVCHARA* character, uint32_t* changeVersion,
                              char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const CBResource item = GetStyle(infobase, {engine::kParaStyles, "", RequireName(name)});
    ReadFormat(infobase, item, style, para, character);
    // Set last, so that an unknown name or an unreadable format leaves the client's ID as it was.
    // `Srv_AddParaStyle` differs: it clears the ID on failure.
    if (id) *id = item.id;
  });
}

int32_t Srv_ReadParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const CBResource item = engine::GetResource(infobase, RequireId(id));
    ReadFormat(infobase, item, style, para, character);
    // The name is stored with the resource and is extracted according to the name language of the
    // infobase. It is copied only after the format has been decoded.
    engine::CopyName(storage::GetName(item, infobase.GetNameLanguage()), name);
  });
}

int32_t Srv_WriteParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                           const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* changeVersion,
                           char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::CheckFormat(style, para, character, true);
    // Only the format changes; the style keeps its ID and name. With kParaStyles as the only kind
    // allowed, the ID of a character style or of a picture is reported as not found.
    WriteStyle(infobase, RequireId(id), {engine::kParaStyles},
               engine::EncodeFormat(*style, *para, *character));
  });
}

// ---- Highlighters, character styles and link styles.

int32_t Srv_AddStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, const tagTAVCHARA* character,
                     const tagTAVID*, tagTAVID* id, uint32_t* changeVersion, char* error) {
  STAVID added{};
  const int32_t result = RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    // Converted once before the branch, since fields and resources both store the character format
    // in this form.
    const engine::tagTXRCHAR format = engine::SrvMgr_SrvToTxrChar(*character);
    // A highlighter becomes a field definition of class kHighlighterClass. `Srv_ReadStyleName`
    // searches for the name with the same class, so the two must stay in step.
    if (kind == SRV_HIGHLIGHTER)
      added = engine::DefineField(infobase, {.name = RequireName(name),
                                             .fieldClass = engine::kHighlighterClass,
                                             .indexOptions = engine::kIndexWords | engine::kIndexInOuterField,
                                             .format = format});
    else
      added = engine::AddResource(infobase, {GetResourceKind(kind), "", RequireName(name)}, format);
  });
  if (id) *id = result == TAV_OK ? added : STAVID{};
  return result;
}

int32_t Srv_ReadStyleName(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                          tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    STAVID found;
    // Both branches have to set `found` and fill `character`: one from the field definitions, the
    // other from the resources.
    if (kind == SRV_HIGHLIGHTER) {
      const auto highlighter = engine::FindFieldId(infobase, RequireName(name), engine::kHighlighterClass);
      if (!highlighter) engine::ThrowNotFound(msg::kHighlighterWord, RequireName(name));
      found = *highlighter;
      engine::SrvMgr_TxrToSrvChar(engine::GetFieldFormat(infobase, found), *character);
    } else {
      const CBResource style = GetStyle(infobase, {GetResourceKind(kind), "", RequireName(name)});
      found = style.id;
      ReadFormat(infobase, style, character);
    }
    // Reached only if the style was found and its format was read; otherwise the client's ID stays
    // unchanged.
    if (id) *id = found;
  });
}

int32_t Srv_ReadStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, char* name,
                      tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // Covers both branches below, neither of which checks `character` again.
    engine::CheckFormat(character);
    const storage::LanguageInfo& language = infobase.GetNameLanguage();
    if (kind == SRV_HIGHLIGHTER) {
      const storage::CBField* field = infobase.Get<engine::FieldDefinitions>().Find(RequireId(id));
      // `*id` can be used from here on because `RequireId` has already checked the pointer. The
      // same holds for the call of `GetFieldFormat` below.
      if (!field) engine::ThrowNotFound(msg::kHighlighterWord, *id);
      engine::SrvMgr_TxrToSrvChar(engine::GetFieldFormat(infobase, *id), *character);
      engine::CopyName(storage::GetName(*field, language), name);
    } else {
      const CBResource style = engine::GetResource(infobase, RequireId(id));
      ReadFormat(infobase, style, character);
      engine::CopyName(storage::GetName(style, language), name);
    }
  });
}

int32_t Srv_WriteStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id,
                       const tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    const engine::tagTXRCHAR format = engine::SrvMgr_SrvToTxrChar(*character);
    // For resources, the ID alone decides whether a character style or a link style is changed, as
    // both kinds are allowed. The ID of a paragraph style (kind 2) or of an object (kind 5) ends
    // in the not-found error of `WriteStyle`.
    if (kind == SRV_HIGHLIGHTER)
      engine::EditField(infobase, RequireId(id), 0, format);
    else
      WriteStyle(infobase, RequireId(id), {engine::kCharStyles, engine::kLinkStyles}, format);
  });
}
