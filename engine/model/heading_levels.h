// The levels of headings, such as Chapter and Section. Depth 1 is the highest level. The lowest one is the
// built-in level for ordinary text, which has the ID zero.
//
// Each level has three consecutive IDs. The format of the level is stored under the first one, the set of
// records with this level under the second one, and the set of records with this level or a higher one under
// the third one.
#pragma once

#include <string_view>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/model/text_formatting_serialization.h"

namespace engine {

constexpr uint32_t kMaxLevels = 255;

// Caches all levels in the order of their depth.
class LevelList final : public InfobasePart {
 public:
  explicit LevelList(CInfobase& infobase) : infobase_(infobase) {}

  const std::vector<storage::CBLevel>& GetLevels();
  uint32_t GetMaxLevelDepth() { return static_cast<uint32_t>(GetLevels().size()); }
  const storage::CBLevel* Find(const STAVID& id);  // returns null if there is no such level
  // Throws TAV_NOT_FOUND with msg::kUnknownLevelDepth if there is no such level.
  uint32_t GetDepthOfLevel(const STAVID& id);
  // Throws TAV_FAILED with msg::kInvalidLevelDepth if there is no such level.
  const STAVID& GetLevelIdAtDepth(uint32_t depth);
  bool LevelIdInUse(const STAVID& id) { return Find(id) != nullptr; }

  void ClearCache() { isRead_ = false; }
  void OnChange(Change) override { ClearCache(); }

 private:
  CInfobase& infobase_;
  std::vector<storage::CBLevel> levels_;
  bool isRead_ = false;
};

// `InsertLevel` and `DeleteLevel` must be called inside `RunExclusively`. `RenameLevel` and
// `WriteLevelFormat` must be called inside `RunForChanging`.

// Inserts a level directly above the level called `nextLevelName`, which moves down together with all lower
// levels. The new level has a set of the records with this level or a higher one. At first, this set only
// contains the records with higher levels, and is a copy of the set for the level above. The next update of
// the index adds the records with the new level.
STAVID InsertLevel(CInfobase& infobase, std::string_view name, std::string_view nextLevelName,
                   const FormatRecord& format);
// Throws msg::kLevelNotEmpty if any record has this level.
void DeleteLevel(CInfobase& infobase, const STAVID& id);
void RenameLevel(CInfobase& infobase, std::string_view oldName, std::string_view newName);
void WriteLevelFormat(CInfobase& infobase, const STAVID& id, const FormatRecord& format);
// These functions throw TAV_NOT_FOUND if there is no such level.
STAVID GetLevelId(CInfobase& infobase, std::string_view name);
std::string GetLevelName(CInfobase& infobase, const STAVID& id);

}  // namespace engine
