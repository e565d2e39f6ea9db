/*
 * Renames an item and carries its new name into the infobase's default query. The stored text gets
 * item IDs added and is turned back into names twice, once before and once after the rename. If
 * the two results differ, the query mentions the item, and only then is it written. A failed write
 * takes the rename back.
 */
#include "reader/editing/named_items/item_renaming.h"

#include "platform/code_page.h"
#include "query/conversion/field_references_in_stored_queries.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace reader {
namespace {

constexpr uint32_t kOfInfobase = 0, kEnglish = 0x409;
constexpr char kDefaultQuery[] = "QRY";

std::string ReadDefaultQuery(tagTAV* infobase) {
  uint32_t size = 0;
  if (Tav_GetPropertySizeA(infobase, nullptr, kOfInfobase, kDefaultQuery, &size) != TAV_OK) return {};
  std::string query(size, '\0');
  Tav_ReadPropertyA(infobase, nullptr, kOfInfobase, kDefaultQuery, query.data(), size, nullptr);
  // Going through `c_str` cuts the text at the first null character, so a terminator that is
  // counted in `size` doesn't become part of the query.
  return query.c_str();
}

}  // namespace

int32_t RenameItemAndUpdateDefaultQuery(tagTAV* infobase, const NamedItemKind& kind, const char* oldName,
                                        const char* newName) {
  const std::string typed = ReadDefaultQuery(infobase);
  query::QueryTranslationDispatcher own, english(kEnglish);
  const std::string stored = query::AddItemIds(infobase, own.Encode(typed).text);
  // Keep English keywords, because readers understand only these and the ones in their own language.
  const bool isInOwnLanguage = platform::EqualNoCase(own.Decode(stored).text, typed);
  const auto getQuery = [&] {
    return (isInOwnLanguage ? own : english).Decode(query::UpdateItemNames(infobase, stored)).text;
  };
  // This must run before the rename. Both texts come from the same conversion, so a difference
  // between them comes from the changed names and not from the way the user typed the query.
  const std::string oldQuery = getQuery();
  if (const int32_t code = kind.rename(infobase, oldName, newName); code != TAV_OK) return code;
  const std::string newQuery = getQuery();
  if (newQuery == oldQuery) return TAV_OK;
  const int32_t code = Tav_WritePropertyA(infobase, nullptr, kOfInfobase, kDefaultQuery, newQuery.data(),
                                          static_cast<uint32_t>(newQuery.size()));
  // Another user may be editing the default query. It would no longer find anything.
  if (code != TAV_OK) kind.rename(infobase, newName, oldName);
  return code;
}

}  // namespace reader
