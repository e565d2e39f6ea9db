// The headings of an infobase as its readers address them: by their texts, from the top down.
//
// A contents path holds the texts of a heading's ancestors and its own, separated by the byte 1. Texts are
// the same when their words are, whatever their capitals.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/model/infobase.h"

namespace engine {

std::string NormalizeHeading(CInfobase& infobase, std::string_view text);  // at most 127 characters
std::string GetNormalizedHeading(CInfobase& infobase, const storage::CTumbler& position);

// The heading that a path names: the zero ID for an empty one. Throws TAV_NOT_FOUND when there is none.
STAVID FindHeadingId(CInfobase& infobase, std::string_view path);

// Whether the index has the headings' texts as they are now.
bool HasIndexedHeadings(CInfobase& infobase);

// Headings of a level, and of a level and all higher ones.
storage::Set CreateLevelSet(CInfobase& infobase, const STAVID& level);
storage::Set CreateHeadingSet(CInfobase& infobase, const STAVID& level);
// The headings that a path names, its first text being one of the given level. Texts may hold wildcards; an
// empty one stands for every heading. `lastLevel` receives the level of what was found.
storage::Set GetHeadingSet(CInfobase& infobase, const STAVID& level, std::string_view path,
                           STAVID* lastLevel = nullptr);

enum class ChildDepth { kChildren, kAll };
// What stands under the heading at a position, or under none when that is empty. `within`: only what has one
// of these records in its range.
storage::Set CreateChildSet(CInfobase& infobase, const storage::CTumbler& parent, ChildDepth depth,
                            const storage::Set* filter = nullptr);

}  // namespace engine
