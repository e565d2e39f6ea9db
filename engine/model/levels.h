// The levels of the hierarchy, from the top down: depth 1 is the first. The built-in level with the zero ID
// is the deepest, that of ordinary text.
//
// A level has three successive IDs. They key its format, the set of its records, and the set of its and all
// higher levels' records.
#pragma once

#include <string_view>
#include <vector>

#include "engine/model/format_record.h"
#include "engine/model/infobase.h"

namespace engine {

constexpr uint32_t kMaxLevels = 255;

// The levels in order, kept decoded.
class LevelList final : public InfobasePart {
 public:
  explicit LevelList(CInfobase& infobase) : infobase_(infobase) {}

  const std::vector<storage::CBLevel>& GetLevels();
  uint32_t GetMaxLevelDepth() { return static_cast<uint32_t>(GetLevels().size()); }
  const storage::CBLevel* Find(const STAVID& id);   // null: no such level
  uint32_t GetDepthOfLevel(const STAVID& id);       // throws TAV_NOT_FOUND, msg::kUnknownLevelDepth
  const STAVID& GetLevelIdAtDepth(uint32_t depth);  // throws TAV_FAILED, msg::kInvalidLevelDepth
  bool LevelIdInUse(const STAVID& id) { return Find(id) != nullptr; }

  void ClearCache() { isRead_ = false; }
  void OnChange(Change) override { ClearCache(); }

 private:
  CInfobase& infobase_;
  std::vector<storage::CBLevel> levels_;
  bool isRead_ = false;
};

// Adding and removing levels need an exclusive entry, the other changes a change entry.

// The new level takes the place of the level named `before` and pushes it and all deeper ones down. Its set
// of higher records begins as that of the level above: an index update adds to it.
STAVID InsertLevel(CInfobase& infobase, std::string_view name, std::string_view nextLevelName,
                   const FormatRecord& format);
void DeleteLevel(CInfobase& infobase, const STAVID& id);  // only an empty one
void RenameLevel(CInfobase& infobase, std::string_view oldName, std::string_view newName);
void WriteLevelFormat(CInfobase& infobase, const STAVID& id, const FormatRecord& format);
// Throw TAV_NOT_FOUND when there is none.
STAVID GetLevelId(CInfobase& infobase, std::string_view name);
std::string GetLevelName(CInfobase& infobase, const STAVID& id);

}  // namespace engine
