// Clients arrange the levels of the hierarchy.
#include "engine/model/item_messages.h"
#include "engine/model/item_name.h"
#include "engine/model/level_entry.h"
#include "engine/model/levels.h"

using engine::ChangeEntry;
using engine::CInfobase;
using engine::GivenID;
using engine::GivenName;
using engine::LevelList;
using engine::ReadEntry;

namespace {

void ReadInfo(CInfobase& infobase, const STAVID& id, uint32_t* depth, tagTAVSTYLE* style, tagTAVPARA* para,
              tagTAVCHARA* character) {
  engine::CheckFormat(style, para, character, false);
  const uint32_t found = infobase.Get<LevelList>().GetDepthOfLevel(id);
  engine::UnpackFormat(infobase, engine::ToFormat<262>(infobase.SimpleContainerRead(id)), *style, *para,
                       *character);
  if (depth) *depth = found;
}

}  // namespace

int32_t Srv_AddLevel(tagSRVTAV* tav, const char* name, const char* before, const tagTAVSTYLE* style,
                     const tagTAVPARA* para, const tagTAVCHARA* character, const tagTAVID*, tagTAVID* id,
                     uint32_t* depth, uint32_t* version, char* error) {
  STAVID added{};
  uint32_t place = 0;
  const int32_t result = engine::LevelEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(style, para, character, true);
    added = engine::LevelAdd(infobase, GivenName(name), GivenName(before),
                             engine::PackFormat(*style, *para, *character));
    place = infobase.Get<LevelList>().GetDepthOfLevel(added);
  });
  if (id) *id = result == TAV_OK ? added : STAVID{};
  if (depth && result == TAV_OK) *depth = place;
  return result;
}

int32_t Srv_ReadLevelName(tagSRVTAV* tav, const char* name, tagTAVID* id, uint32_t* depth, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ReadEntry(tav, version, error, [&](CInfobase& infobase) {
    const STAVID found = engine::LevelIDGet(infobase, GivenName(name));
    ReadInfo(infobase, found, depth, style, para, character);
    if (id) *id = found;
  });
}

int32_t Srv_ReadLevelDepth(tagSRVTAV* tav, uint32_t depth, char* name, tagTAVID* id, tagTAVSTYLE* style,
                           tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ReadEntry(tav, version, error, [&](CInfobase& infobase) {
    const STAVID found = infobase.Get<LevelList>().GetLevelIdAtDepth(depth);
    ReadInfo(infobase, found, nullptr, style, para, character);
    engine::PutName(engine::LevelNameGet(infobase, found), name);
    if (id) *id = found;
  });
}

int32_t Srv_ReadLevel(tagSRVTAV* tav, const tagTAVID* id, char* name, uint32_t* depth, tagTAVSTYLE* style,
                      tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ReadEntry(tav, version, error, [&](CInfobase& infobase) {
    const std::string found = engine::LevelNameGet(infobase, GivenID(id));
    ReadInfo(infobase, *id, depth, style, para, character);
    engine::PutName(found, name);
  });
}

int32_t Srv_WriteLevel(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style, const tagTAVPARA* para,
                       const tagTAVCHARA* character, uint32_t* version, char* error) {
  return ChangeEntry(tav, version, error, [&](CInfobase& infobase) {
    engine::CheckFormat(style, para, character, true);
    engine::LevelStyleWrite(infobase, GivenID(id), engine::PackFormat(*style, *para, *character));
  });
}
