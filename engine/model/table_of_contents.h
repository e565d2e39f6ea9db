// Finds headings by their texts, and lists the headings below them.
//
// A contents path specifies a heading. It contains the texts of its ancestors, starting at the top, and the
// text of the heading itself. They are separated by the byte 1. Two texts are treated as equal if they have
// the same words, ignoring case.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/model/infobase.h"

namespace engine {

// Returns the words of the text in lower case, with at most 127 characters in total.
std::string NormalizeHeading(CInfobase& infobase, std::string_view text);
std::string GetNormalizedHeading(CInfobase& infobase, const storage::CTumbler& position);

// Returns the record ID of the heading with this path, or zero if the path is empty. Throws TAV_NOT_FOUND if
// there is no such heading.
STAVID FindHeadingId(CInfobase& infobase, std::string_view path);

// Reports whether the index contains the current texts of all headings.
bool HasIndexedHeadings(CInfobase& infobase);

// `GetHeadingsOfLevel` returns all headings of a level. `GetHeadingsDownToLevel` also includes those of all
// higher levels.
storage::Set GetHeadingsOfLevel(CInfobase& infobase, const STAVID& level);
storage::Set GetHeadingsDownToLevel(CInfobase& infobase, const STAVID& level);
// Returns the headings with this path. The first text in the path belongs to a heading of `firstLevel`.
// The texts can contain wildcards, and an empty text stands for all headings. `lastLevel` receives the level
// of the returned headings.
storage::Set FindHeadingsByPath(CInfobase& infobase, const STAVID& firstLevel, std::string_view path,
                                STAVID* lastLevel = nullptr);

enum class ChildDepth { kChildren, kAll };
// Returns the headings below the one at the position `parent`, or below the root if `parent` is empty.
// `depth` specifies whether only direct children are included. If `filter` is given, includes only headings
// whose ranges contain one of these records.
storage::Set GetHeadingsBelow(CInfobase& infobase, const storage::CTumbler& parent, ChildDepth depth,
                              const storage::Set* filter = nullptr);

}  // namespace engine
