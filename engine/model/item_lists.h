// The lists of named items and of indexed words and values. All of them run the walk of name_list.h; a list
// without an entry to deliver throws TAV_END_OF_DATA, a start that its pattern does not match
// msg::kInvalidData.
#pragma once

#include "engine/model/infobase.h"
#include "engine/model/name_list.h"

namespace engine {

void ListFields(CInfobase& infobase, uint16_t fieldClass, const ListRequest& request);
void ListResources(CInfobase& infobase, uint16_t kind, std::string_view type, const ListRequest& request);
// Starts at the level whose name has the most in common with the start text. Patterns do not count.
void ListLevelNames(CInfobase& infobase, const ListRequest& request);

// What is indexed of a field, a highlighter or a level: words in the order of the language, values in their
// own order.
void ListTextTerms(CInfobase& infobase, const STAVID& field, const ListRequest& request);
void ListFieldTerms(CInfobase& infobase, const STAVID& field, const ListRequest& request);

}  // namespace engine
