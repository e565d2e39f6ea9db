/*
 * Rewrites the item names and IDs inside a stored query and leaves the rest of it alone. Both
 * public functions pass a callback to `ChangeOwn`, which applies it to each name if the query
 * belongs to one of the two built-in components. `AddItemIds` looks up IDs by name while the names
 * are still valid, and `UpdateItemNames` later looks up names by these IDs.
 */
#include "query/conversion/field_references_in_stored_queries.h"

#include "platform/code_page.h"
#include "query/conversion/query_plugin_prefix.h"
#include "query/quoted_literals.h"
#include "query/stored_query.h"

namespace query {
namespace {

// Changes the item names in a stored query. Queries for third-party components remain unchanged, because they
// may be stored in a different form.
template <class Change>
std::string ChangeOwn(std::string_view stored, Change&& change) {
  const SplitQuery split = SplitPrefix(stored);
  const auto isNamed = [&](std::string_view name) { return platform::EqualNoCase(split.component, name); };
  if (!isNamed(kAdvancedComponent) && !isNamed(kNaturalComponent)) return std::string(stored);
  // The prefix is copied exactly as stored. Its length is what remains after subtracting the
  // query, which must therefore be the end of `stored`.
  return std::string(stored.substr(0, stored.size() - split.query.size())) + ChangeNames(split.query, change);
}

int32_t FindId(tagTAV* infobase, ItemKind kind, const char* name, tagTAVID* id) {
  switch (kind) {
    case ItemKind::kLevel:
      return Tav_GetLevelIDA(infobase, name, id);
    case ItemKind::kField:
      return Tav_GetFieldIDA(infobase, name, id);
    case ItemKind::kHighlighter:
      return Tav_GetHighlighterIDA(infobase, name, id);
    case ItemKind::kGroup:
      return Tav_GetGroupIDA(infobase, name, id);
  }
  return TAV_NOT_FOUND;
}

// `name` must have room for TAV_NAME_SIZE characters.
int32_t FindName(tagTAV* infobase, ItemKind kind, const tagTAVID& id, char* name) {
  switch (kind) {
    case ItemKind::kLevel:
      return Tav_GetLevelNameA(infobase, &id, name);
    case ItemKind::kField:
      return Tav_GetFieldNameA(infobase, &id, name);
    case ItemKind::kHighlighter:
      return Tav_GetHighlighterNameA(infobase, &id, name);
    case ItemKind::kGroup:
      return Tav_GetGroupNameA(infobase, &id, name);
  }
  return TAV_NOT_FOUND;
}

}  // namespace

std::string AddItemIds(tagTAV* infobase, std::string_view storedQuery) {
  return ChangeOwn(storedQuery, [&](StoredName& name) {
    const std::string plain = RemoveQueryLiterals(name.typed);
    // Clearing the ID first also removes one that came from another infobase, even if the name
    // isn't looked up afterwards.
    name.id = {};
    if (!infobase || HasWildcards(name.typed) || plain.size() >= TAV_NAME_SIZE) return;
    if (FindId(infobase, name.kind, plain.c_str(), &name.id) != TAV_OK) name.id = {};
  });
}

std::string UpdateItemNames(tagTAV* infobase, std::string_view storedQuery) {
  return ChangeOwn(storedQuery, [&](StoredName& name) {
    char present[TAV_NAME_SIZE] = "";
    // A name that differs only in its quotes or escapes counts as current, so the user's spelling
    // is kept.
    if (!infobase || IsNone(name.id) || FindName(infobase, name.kind, name.id, present) != TAV_OK ||
        RemoveQueryLiterals(name.typed) == present)
      return;
    name.typed = InsertQueryLiterals(present, IsQuoted(name.typed) ? Literal::kQuoted : Literal::kName);
  });
}

}  // namespace query
