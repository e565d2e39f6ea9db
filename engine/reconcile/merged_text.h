// Extracts the reader's own text from a text in which several versions have been merged.
//
// A merge writes each version into separate paragraphs, which are in a field with the name of the version.
// Before the next merge adds newer versions, it must remove the old ones. It only removes versions that
// haven't changed since the last merge. If the reader has changed a version, it counts as the reader's own
// text.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/model/infobase.h"

namespace engine {

// Hashes of the master's two versions of a text: the original one, and the one from the new edition. If the
// merged text doesn't contain a version, its hash is 0.
using VersionHashes = std::array<uint64_t, 2>;

class MergedText {
 public:
  MergedText(CInfobase& infobase, std::vector<uint8_t> text);

  VersionHashes GetVersionHashes() const { return {HashPart(Part::kOriginal), HashPart(Part::kNew)}; }
  // Returns the text without the versions whose hashes are in `unchangedHashes`. Returns nothing if only the
  // version from the master's new edition is left, because the reader then has no text of their own.
  std::optional<std::vector<uint8_t>> GetReaderText(const VersionHashes& unchangedHashes) const;
  // Reports whether the reader's version has the same words as the master's original version. If so, the
  // reader has only marked the text or changed its format.
  bool HasOriginalWords() const;

 private:
  enum class Part { kOwn, kOriginal, kNew };

  uint64_t HashPart(Part part) const;

  std::vector<uint8_t> text_;
  STAVID shadow_, original_, new_;  // IDs of the fields that contain the versions
  // The version to which each paragraph belongs. A table counts as one paragraph.
  std::vector<Part> paragraphs_;
};

// These functions store and return the hashes of the versions that the last merge has written. The hashes are
// kept in the shadow until the next merge.
void StoreVersionHashes(CInfobase& infobase, const STAVID& record, const VersionHashes& hashes);
VersionHashes GetStoredVersionHashes(CInfobase& infobase, const STAVID& record);

}  // namespace engine
