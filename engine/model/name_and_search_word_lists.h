// Lists named items, and the words and values in the index. name_word_and_heading_enumeration.h describes the
// parameters. If there is nothing to list, these functions throw TAV_END_OF_DATA. If the start text doesn't
// match the pattern, they throw msg::kInvalidData.
#pragma once

#include "engine/model/infobase.h"
#include "engine/model/name_word_and_heading_enumeration.h"

namespace engine {

void ListFields(CInfobase& infobase, uint16_t fieldClass, const ListRequest& request);
void ListResources(CInfobase& infobase, uint16_t kind, std::string_view type, const ListRequest& request);
// Starts with the level whose name has the longest common beginning with the start text. Ignores the pattern.
void ListLevelNames(CInfobase& infobase, const ListRequest& request);

// These functions list what the index contains for a field, a highlighter or a level. Words are in
// alphabetical order, and values in ascending order.
void ListTextTerms(CInfobase& infobase, const STAVID& field, const ListRequest& request);
void ListFieldTerms(CInfobase& infobase, const STAVID& field, const ListRequest& request);

}  // namespace engine
