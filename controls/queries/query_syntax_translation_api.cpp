// Exported functions that translate queries or convert them for storage.
#include <cstring>

#include "controls/base/library_startup.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries.h"
#include "controls/queries/localized_keywords.h"
#include "controls/queries/query_tree_diagram.h"
#include "controls/queries/strings.enu.h"
#include "query/conversion/field_references_in_stored_queries.h"
#include "query/conversion/legacy_query_syntax_converter.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace controls {
namespace {

// Copies the result to the buffer. If the buffer is too small, it gets an empty string, because an incomplete
// query would find something else.
int32_t CopyResult(const query::ComponentResult& result, char* buffer, uint32_t size) {
  // The terminating zero needs a place too: a text of 4 characters fits only if `size` is at least
  // 5. With a size of 0, nothing is written.
  if (result.text.size() >= size) {
    if (size > 0) *buffer = '\0';
    return Ctl_SetError(QUERY_BUFFER_TOO_SMALL, msg::kQueryTooLong);
  }
  buffer[result.text.copy(buffer, size)] = '\0';
  if (result.code == QUERY_OK) return QUERY_OK;
  // When a translation fails, its text carries the message and has already been copied to the
  // buffer. A failure without a message is reported as a missing component.
  const std::string_view message = query::FindErrorMessage(result.text);
  return message.empty() ? Ctl_SetError(result.code, msg::kMissingQueryComponent)
                         : Ctl_SetErrorText(result.code, message);
}

// Each call gets a new dispatcher, so no infobase version is carried over from an earlier one.
// Without an infobase, no version is set.
query::QueryTranslationDispatcher MakeComponents(tagTAV* infobase = nullptr) {
  query::QueryTranslationDispatcher components(GetLibraryLocale());
  if (infobase) components.SetInfobaseVersion(Tav_GetInfobaseVersion(infobase));
  return components;
}

std::string AddSelectedOption(const std::string& options, int32_t selected) {
  return selected ? options + query::kSelectedOption : options;
}

}  // namespace
}  // namespace controls

using namespace controls;

int32_t Query_StripQuerySyntaxA(const char* query, char* name, uint32_t size, const char** rest) {
  const query::SplitQuery split = query::SplitPrefix(query);
  // This is set before `name` is tested, so a caller can pass a null `name` to get just the query
  // after the prefix. The pointer leads into the caller's own string and is valid only as long as
  // that is.
  if (rest) *rest = split.query.data();
  if (!name) return QUERY_OK;
  // A long name is cut off, and the return value tells so. With a size of 8, a name of 8
  // characters is stored as 7 and reported as too long.
  if (size > 0) name[split.component.copy(name, size - 1)] = '\0';
  return split.component.size() < size ? QUERY_OK : QUERY_PREFIX_TOO_LONG;
}

int32_t Query_InsertQuerySyntaxA(char* query, uint32_t* length, uint32_t capacity, const char* name) {
  return Guarded([&]() -> int32_t {
    const std::string prefix = query::MakePrefix(name);
    // Nothing has been changed yet at this point, so a failed call leaves the query and its length
    // as they were.
    if (*length + prefix.size() > capacity) return Ctl_SetError(QUERY_PREFIX_TOO_LONG, msg::kQueryTooLong);
    // The query has to move before the prefix is written over its old start, and the two ranges
    // may overlap. Just `*length` characters move, so a terminating zero is kept only if the
    // caller has counted it.
    memmove(query + prefix.size(), query, *length);
    *length += static_cast<uint32_t>(prefix.copy(query, prefix.size()));
    return QUERY_OK;
  });
}

int32_t Query_TranslateA(const char* query, char* buffer, uint32_t size, int32_t selected) {
  return Query_TranslateExA(query, "", buffer, size, selected);
}

int32_t Query_TranslateExA(const char* query, const char* options, char* buffer, uint32_t size,
                           int32_t selected) {
  return Guarded([&] {
    // `options` may be null, which means the same as an empty string.
    return CopyResult(MakeComponents().Translate(query, AddSelectedOption(options ? options : "", selected)),
                      buffer, size);
  });
}

int32_t Query_TranslateNaturalA(const char* query, uint32_t maxHits, char* buffer, uint32_t size,
                                int32_t selected) {
  return Guarded([&] {
    const std::string options = AddSelectedOption(query::MakeMaxHitsOption(maxHits), selected);
    return CopyResult(MakeComponents().TranslateNatural(query, options), buffer, size);
  });
}

// There is no return value, so a buffer that is too small shows only in the empty string and the
// error set by `CopyResult`.
void Query_UnTranslateA(const char* serverText, char* buffer, uint32_t size) {
  Guarded([&] { return CopyResult(MakeComponents().UnTranslate(serverText), buffer, size); });
}

int32_t Query_EncodeA(tagTAV* infobase, const char* query, char* buffer, uint32_t* size) {
  return Guarded([&] {
    query::ComponentResult stored = MakeComponents(infobase).Encode(query);
    // The IDs are added only after success, because the text of a failed result isn't a query.
    if (stored.code == QUERY_OK) stored.text = query::AddItemIds(infobase, stored.text);
    const int32_t result = CopyResult(stored, buffer, *size);
    // `size` is the capacity on entry and the length without the terminating zero on return. A
    // query of 10 characters needs 11 and returns 10. After a failure it is unchanged.
    if (result == QUERY_OK) *size = static_cast<uint32_t>(stored.text.size());
    return result;
  });
}

int32_t Query_DecodeA(tagTAV* infobase, const char* stored, uint32_t length, char* buffer, uint32_t size,
                      int32_t isOlderForm) {
  return Guarded([&] {
    query::QueryTranslationDispatcher components = MakeComponents(infobase);
    // The length is given separately, so the stored query needs no terminating zero.
    const std::string_view given(stored, length);
    // Only the current form has its item names updated from the infobase before decoding. The
    // older form is decoded as it is, with an option that announces it.
    return CopyResult(isOlderForm ? components.Decode(given, query::kOlderStoredOption)
                                  : components.Decode(query::UpdateItemNames(infobase, given)),
                      buffer, size);
  });
}

int32_t Query_Translate31To4A(tagTAV* infobase, const char* query, char* buffer, uint32_t size) {
  return Guarded([&]() -> int32_t {
    const query::LocalizedKeywords vocabulary = GetLibraryKeywords();
    const query::ComponentResult current = query::QueryText_Translate31To4(infobase, query, vocabulary);
    if (current.code == QUERY_OK && CopyResult(current, buffer, size) == QUERY_OK) return QUERY_OK;
    // The conversion worked but the result didn't fit. `CopyResult` has already set the error
    // text, so only the code is exchanged for one of the converter's own.
    if (current.code == QUERY_OK) return query::kOlderQueryTooLong;
    if (current.code >= query::kOlderQueryTooLong)
      return Ctl_SetErrorText(current.code, vocabulary.Message(static_cast<query::QUERYERROR>(current.code)));
    // Codes below `kOlderQueryTooLong` come from the engine, so the vocabulary has no message for
    // them.
    Ctl_SetManagerError(current.code);
    return current.code;
  });
}

int32_t Query_FindFaultA(tagTAVBINDER* binder, char* buffer, uint32_t size) {
  // The fault is passed on as an ordinary text with `QUERY_OK`, so finding one doesn't make the
  // call fail.
  return Guarded([&] { return CopyResult({QUERY_OK, FindQueryFault(binder)}, buffer, size); });
}
