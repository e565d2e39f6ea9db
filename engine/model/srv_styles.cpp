// Clients keep formats under names: paragraph styles, character styles, link styles and highlighters.
#include <algorithm>
#include <initializer_list>
#include <utility>

#include "engine/model/entry_frame.h"
#include "engine/model/fields.h"
#include "engine/model/item_messages.h"
#include "engine/model/item_name.h"
#include "engine/model/resources.h"
#include "language/enu/strings.h"

using engine::ChangeEntry;
using engine::CInfobase;
using engine::GivenID;
using engine::GivenName;
using engine::ReadEntry;
using engine::ResourceKey;
using storage::CBResource;

namespace {

// Every kind that is none of the others is a link style.
uint16_t ResourceKindOf(uint32_t kind) {
  return kind == SRV_CHAR_STYLE ? engine::kCharStyles : engine::kLinkStyles;
}

CBResource GetStyle(CInfobase& infobase, const ResourceKey& key) {
  const auto id = engine::ResourceIDGet(infobase, key);
  if (!id) engine::ThrowMissing(msg::kResourceWord, key.name);
  return engine::ResourceGet(infobase, *id);
}

// Only a style of one of the kinds is replaced: an ID may as well be that of an object.
void WriteStyle(CInfobase& infobase, const STAVID& id, std::initializer_list<uint16_t> kinds,
                common::Bytes format) {
  CBResource style = engine::ResourceClaim(infobase, id);
  if (std::find(kinds.begin(), kinds.end(), style.kind) == kinds.end())
    engine::ThrowMissing(msg::kResourceWord, id);
  engine::StoreResource(infobase, std::move(style), format, engine::Packing::kPlain);
}

void ReadFormat(CInfobase& infobase, const CBResource& item, tagTAVSTYLE* style, tagTAVPARA* para,
                tagTAVCHARA* character) {
  engine::CheckFormat(style, para, character, false);
  engine::UnpackFormat(infobase, engine::ToFormat<262>(engine::ReadResource(infobase, item)), *style, *para,
                       *character);
}

void ReadFormat(CInfobase& infobase, const CBResource& item, tagTAVCHARA* character) {
  engine::SrvMgr_TxrToSrvChar(engine::ToFormat<51>(engine::ReadResource(infobase, item)), *character);
}

}  // namespace

// ---- Paragraph styles.

int32_t Srv_AddParaStyle(tagSRVTAV* tav, const char* name, const tagTAVSTYLE* style, const tagTAVPARA* para,
                         const tagTAVCHARA* character, const tagTAVID*, tagTAVID* id, uint32_t* version,
                         char* error) {
  STAVID added{};
  const int32_t result = ChangeEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(style, para, character, true);
    added = engine::AddResource(infobase, {engine::kParaStyles, "", GivenName(name)},
                                engine::PackFormat(*style, *para, *character));
  });
  if (id) *id = result == TAV_OK ? added : STAVID{};
  return result;
}

int32_t Srv_ReadParaStyleName(tagSRVTAV* tav, const char* name, tagTAVID* id, tagTAVSTYLE* style,
                              tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ReadEntry(tav, version, error, [&](CInfobase& infobase) {
    const CBResource item = GetStyle(infobase, {engine::kParaStyles, "", GivenName(name)});
    ReadFormat(infobase, item, style, para, character);
    if (id) *id = item.id;
  });
}

int32_t Srv_ReadParaStyle(tagSRVTAV* tav, const tagTAVID* id, char* name, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ReadEntry(tav, version, error, [&](CInfobase& infobase) {
    const CBResource item = engine::ResourceGet(infobase, GivenID(id));
    ReadFormat(infobase, item, style, para, character);
    engine::PutName(storage::GetName(item, infobase.GetNameLanguage()), name);
  });
}

int32_t Srv_WriteParaStyle(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style,
                           const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* version,
                           char* error) {
  return ChangeEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(style, para, character, true);
    WriteStyle(infobase, GivenID(id), {engine::kParaStyles}, engine::PackFormat(*style, *para, *character));
  });
}

// ---- Highlighters, character styles and link styles.

int32_t Srv_AddStyle(tagSRVTAV* tav, uint32_t kind, const char* name, const tagTAVCHARA* character,
                     const tagTAVID*, tagTAVID* id, uint32_t* version, char* error) {
  STAVID added{};
  const int32_t result = ChangeEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    const engine::tagTXRCHAR format = engine::SrvMgr_SrvToTxrChar(*character);
    if (kind == SRV_HIGHLIGHTER)
      added = engine::FieldCreate(infobase, {.name = GivenName(name),
                                             .fieldClass = engine::kHighlighterClass,
                                             .indexOptions = engine::kIndexWords | engine::kIndexOutside,
                                             .format = format});
    else
      added = engine::AddResource(infobase, {ResourceKindOf(kind), "", GivenName(name)}, format);
  });
  if (id) *id = result == TAV_OK ? added : STAVID{};
  return result;
}

int32_t Srv_ReadStyleName(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id,
                          tagTAVCHARA* character, uint32_t* version, char* error) {
  return ReadEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    STAVID found;
    if (kind == SRV_HIGHLIGHTER) {
      const auto highlighter = engine::FieldIDGet(infobase, GivenName(name), engine::kHighlighterClass);
      if (!highlighter) engine::ThrowMissing(msg::kHighlighterWord, GivenName(name));
      found = *highlighter;
      engine::SrvMgr_TxrToSrvChar(engine::FieldFormatGet(infobase, found), *character);
    } else {
      const CBResource style = GetStyle(infobase, {ResourceKindOf(kind), "", GivenName(name)});
      found = style.id;
      ReadFormat(infobase, style, character);
    }
    if (id) *id = found;
  });
}

int32_t Srv_ReadStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, char* name, tagTAVCHARA* character,
                      uint32_t* version, char* error) {
  return ReadEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    const storage::LanguageInfo& language = infobase.GetNameLanguage();
    if (kind == SRV_HIGHLIGHTER) {
      const storage::CBField* field = infobase.Get<engine::FieldDefinitions>().Find(GivenID(id));
      if (!field) engine::ThrowMissing(msg::kHighlighterWord, *id);
      engine::SrvMgr_TxrToSrvChar(engine::FieldFormatGet(infobase, *id), *character);
      engine::PutName(storage::GetName(*field, language), name);
    } else {
      const CBResource style = engine::ResourceGet(infobase, GivenID(id));
      ReadFormat(infobase, style, character);
      engine::PutName(storage::GetName(style, language), name);
    }
  });
}

int32_t Srv_WriteStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, const tagTAVCHARA* character,
                       uint32_t* version, char* error) {
  return ChangeEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(character);
    const engine::tagTXRCHAR format = engine::SrvMgr_SrvToTxrChar(*character);
    if (kind == SRV_HIGHLIGHTER)
      engine::FieldEdit(infobase, GivenID(id), 0, format);
    else
      WriteStyle(infobase, GivenID(id), {engine::kCharStyles, engine::kLinkStyles}, format);
  });
}
