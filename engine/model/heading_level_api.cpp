// Entry points that add, read and change levels.
#include "engine/model/heading_level_change_restrictions.h"
#include "engine/model/heading_levels.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"

using engine::CInfobase;
using engine::LevelList;
using engine::RequireId;
using engine::RequireName;
using engine::RunForChanging;
using engine::RunForReading;

namespace {

// Shared by the three functions that read a level. Everything that can be refused comes before the
// first output, and `depth` is written last, so a failure leaves it unchanged.
void ReadInfo(CInfobase& infobase, const STAVID& id, uint32_t* depth, tagTAVSTYLE* style, tagTAVPARA* para,
              tagTAVCHARA* character) {
  // The size words are checked because DecodeFormat leaves them as they are. Full masks aren't
  // required, since these records are about to be filled.
  engine::CheckFormat(style, para, character, false);
  const uint32_t found = infobase.Get<LevelList>().GetDepthOfLevel(id);
  // The first of the level's three IDs holds its format. 262 is the size of a FormatRecord, and a
  // shorter container is reported as damage.
  engine::DecodeFormat(infobase, engine::ReadStoredFormat<262>(infobase.ReadContainer(id)), *style, *para,
                       *character);
  if (depth) *depth = found;
}

}  // namespace

// Results are collected in locals and handed over only after the whole run has succeeded. On
// failure `id` is set to zero, but `depth` keeps its old value. The unnamed ID parameter is
// ignored.
int32_t Srv_AddLevel(tagSRVTAV* infobaseHandle, const char* name, const char* before,
                     const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* character,
                     const tagTAVID*, tagTAVID* id, uint32_t* depth, uint32_t* changeVersion, char* error) {
  STAVID added{};
  uint32_t newDepth = 0;
  const int32_t result =
      engine::RunForChangingLevels(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
        // Must precede EncodeFormat, which gets the dereferenced pointers. A stored level needs a
        // complete format, so all mask bits are required here.
        engine::CheckFormat(style, para, character, true);
        added = engine::InsertLevel(infobase, RequireName(name), RequireName(before),
                                    engine::EncodeFormat(*style, *para, *character));
        // InsertLevel has cleared the cached list, so this reads it again with the new level in
        // it. A level inserted before the one at depth 2 gets depth 2 itself.
        newDepth = infobase.Get<LevelList>().GetDepthOfLevel(added);
      });
  if (id) *id = result == TAV_OK ? added : STAVID{};
  if (depth && result == TAV_OK) *depth = newDepth;
  return result;
}

int32_t Srv_ReadLevelName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, uint32_t* depth,
                          tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                          uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    const STAVID found = engine::GetLevelId(infobase, RequireName(name));
    ReadInfo(infobase, found, depth, style, para, character);
    // Set last, so the caller gets no ID if reading the format has failed.
    if (id) *id = found;
  });
}

int32_t Srv_ReadLevelDepth(tagSRVTAV* infobaseHandle, uint32_t depth, char* name, tagTAVID* id,
                           tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                           uint32_t* changeVersion, char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // Copied, because the function returns a reference into the cached list. Depth 0 and depths
    // beyond the lowest level throw here.
    const STAVID found = infobase.Get<LevelList>().GetLevelIdAtDepth(depth);
    ReadInfo(infobase, found, nullptr, style, para, character);
    engine::CopyName(engine::GetLevelName(infobase, found), name);
    if (id) *id = found;
  });
}

int32_t Srv_ReadLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* depth,
                      tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character, uint32_t* changeVersion,
                      char* error) {
  return RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    // RequireId has to check the pointer before the next line dereferences it. An unknown ID also
    // fails here, before any output is written.
    const std::string found = engine::GetLevelName(infobase, RequireId(id));
    ReadInfo(infobase, *id, depth, style, para, character);
    engine::CopyName(found, name);
  });
}

int32_t Srv_WriteLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                       const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* changeVersion,
                       char* error) {
  // Shared access is enough, unlike for adding a level: the list keeps its order, and
  // WriteLevelFormat locks the one level it changes.
  return RunForChanging(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::CheckFormat(style, para, character, true);
    engine::WriteLevelFormat(infobase, RequireId(id), engine::EncodeFormat(*style, *para, *character));
  });
}
