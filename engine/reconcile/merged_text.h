// A text that a merge has made of several versions, and what is the reader's own in it.
//
// Each version stands in paragraphs of its own, in a field that is named after it. The next merge brings
// newer versions, so the old ones go first, but only as long as they read as the merge has written them: then
// the reader has not worked on them.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/model/infobase.h"

namespace engine {

// How the original master's version and the new master's read. 0: there is none.
using VersionHashes = std::array<uint64_t, 2>;

class MergedText {
 public:
  MergedText(CInfobase& infobase, std::vector<uint8_t> text);

  VersionHashes GetHashes() const { return {Hash(Part::kOriginal), Hash(Part::kNew)}; }
  // Without the versions that read so. None when the reader had left nothing but the new master's.
  std::optional<std::vector<uint8_t>> GetOwn(const VersionHashes& unchanged) const;

 private:
  enum class Part { kOwn, kOriginal, kNew };

  uint64_t Hash(Part part) const;

  std::vector<uint8_t> text_;
  STAVID shadow_, original_, new_;  // the fields
  std::vector<Part> paragraphs_;    // a table is one
};

// Kept in the shadow, for the next merge.
void RememberVersions(CInfobase& infobase, const STAVID& record, const VersionHashes& hashes);
VersionHashes GetRememberedVersions(CInfobase& infobase, const STAVID& record);

}  // namespace engine
