// Converts a document's outline numbers to levels in the infobase. Levels keep the order in which they are
// defined, so they are defined before the text. They are named after the heading styles. If there is no
// heading style for an outline number, its level gets a placeholder as its name. Later, the placeholder is
// replaced with the name of a paragraph's style, or the level is removed because no paragraph uses it.
#pragma once

#include <map>
#include <set>
#include <string>

#include "filters/kit/filter.h"

namespace rtf::reading {

struct Style;

// Reports whether this is the style of ordinary text, which corresponds to the normal level.
bool IsNormalStyle(std::string_view name);

class OutlineLevelConverter {
 public:
  OutlineLevelConverter(const flt::CFromFilter& out, bool definesStyles)
      : out_(out), definesStyles_(definesStyles) {}

  // Defines a level for each outline number. Each level gets the name and the format of the heading style
  // with its outline number, so that headings that are added later look like the others. If there is no such
  // style, the level gets a placeholder as its name. If the style sheet is ignored, the levels have no
  // formats. Call the other functions only after the first record has begun, because an infobase creates its
  // levels at that point.
  void DefineLevels(const std::set<int32_t>& outlineNumbers, const std::map<int32_t, Style*>& headingStyles);
  const std::string& GetNormalLevelName() const { return normalName_; }
  bool HasLevel(int32_t outlineNumber) const { return levels_.contains(outlineNumber); }
  // Returns whether the level has the format of a heading style, or already had a format in the infobase.
  bool HasFormat(int32_t outlineNumber) const;

  // Returns whether the paragraph style with this name already exists in the infobase.
  bool HasParagraphStyle(const std::string& name) const;

  // Assigns the level of this outline number to the current record. The number must have a level. `style` is
  // the paragraph's style, or null. Returns false if the receiver rejects the level.
  bool Apply(int32_t outlineNumber, const Style* style);
  // Returns whether there is a level with this name.
  bool IsLevel(const std::string& name) const;
  void RemoveUnusedLevels();

 private:
  struct Level {
    // Name of the level to remove from the infobase if the document doesn't use this level. Empty if the
    // level must stay. Only placeholders are removed and, if the style sheet is ignored, all new levels.
    std::string removableName;
    std::string name;
    bool isNamed = false;
  };

  bool DefineLevel(const std::string& name, const Style& format) const;
  // Replaces the placeholder with the name and the format of the style.
  void NameLevelAfterStyle(int32_t outlineNumber, const Style& style);
  void ReadInfobaseLevels();

  const flt::CFromFilter& out_;
  const bool definesStyles_;
  std::string normalName_ = "Normal Level";
  std::set<std::string> names_;  // names of all levels that already exist, in lowercase
  std::map<int32_t, Level> levels_;
};

}  // namespace rtf::reading
