// Takes the reader's own text out of one that an earlier merge has made of several versions.
//
// A merge writes each version into paragraphs of its own, in a field that is named after the version. The
// next merge adds newer versions, and first removes the old ones: but only those that still read as the merge
// wrote them. The others have been worked on by the reader, and count as his own text.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/model/infobase.h"

namespace engine {

// Hashes of the original master's version and of the new master's. 0: the text has none.
using VersionHashes = std::array<uint64_t, 2>;

class MergedText {
 public:
  MergedText(CInfobase& infobase, std::vector<uint8_t> text);

  VersionHashes GetHashes() const { return {HashPart(Part::kOriginal), HashPart(Part::kNew)}; }
  // The text without those versions whose hashes are in `unchanged`. Empty when nothing but the new master's
  // version is left: the reader then has no text of his own.
  std::optional<std::vector<uint8_t>> GetReaderText(const VersionHashes& unchanged) const;

 private:
  enum class Part { kOwn, kOriginal, kNew };

  uint64_t HashPart(Part part) const;

  std::vector<uint8_t> text_;
  STAVID shadow_, original_, new_;  // the fields
  std::vector<Part> paragraphs_;    // a table is one
};

// The hashes of the versions that the last merge wrote, kept in the shadow for the next one.
void StoreVersionHashes(CInfobase& infobase, const STAVID& record, const VersionHashes& hashes);
VersionHashes GetStoredVersionHashes(CInfobase& infobase, const STAVID& record);

}  // namespace engine
