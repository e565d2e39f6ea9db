// The outline numbers of a document as levels of the receiver. Levels are ordered by their definition, before
// any style is known: so each number gets a placeholder, which later takes a style's name or is removed.
#pragma once

#include <map>
#include <set>
#include <string>

#include "filters/kit/filter.h"

namespace rtf::reading {

// Whether this is the style of plain text, which stands for the normal level.
bool IsNormalStyle(std::string_view name);

class Levels {
 public:
  explicit Levels(const flt::CFromFilter& out) : out_(out) {}

  // A record must begin before any other call: only then does an infobase make its levels.
  void DefinePlaceholders(const std::set<int32_t>& outlineNumbers);
  const std::string& NormalName() const { return normalName_; }
  bool HasLevel(int32_t outlineNumber) const { return levels_.contains(outlineNumber); }

  // The first style that comes with a number names its level.
  void NameLevel(int32_t outlineNumber, const std::string& style);
  // To the record that has begun. The number must have a level.
  void Apply(int32_t outlineNumber, const std::string& style);
  void RemoveUnused();

 private:
  struct Level {
    std::string placeholder;  // empty when it is not this document's to rename or remove
    std::string name;
    bool isNamed = false;
  };

  void ReadInfobaseLevels();
  bool IsLevel(const std::string& name) const;

  const flt::CFromFilter& out_;
  std::string normalName_ = "Normal Level";
  std::set<std::string> names_;  // of the receiver's levels, in small letters
  std::map<int32_t, Level> levels_;
};

}  // namespace rtf::reading
