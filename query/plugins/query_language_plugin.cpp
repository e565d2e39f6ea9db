// ZrAdvQC, the query component for queries with operators, fields and levels.
#include <algorithm>
#include <cstring>
#include <utility>

#include "common/ascii_case.h"
#include "query/conversion/query_plugin_prefix.h"
#include "query/engine_query_generator.h"
#include "query/plugins/plugin_entry_points.h"
#include "query/query_autocompleter.h"
#include "query/query_part_hit_count_labels.h"
#include "query/scanner.h"
#include "query/stored_query.h"
#include "query/strings.enu.h"

using namespace query;

const ComponentIdentity query::kThisComponent = {kAdvancedComponent, "ZrAdvQC.dll", msg::kAdvancedQuery,
                                                 msg::kAdvancedQueryPurpose};

namespace {

constexpr std::string_view kOlderServer = "server,31";
constexpr size_t kMaxMessage = 272;

bool HasOption(const char* options, std::string_view wanted) {
  return std::ranges::any_of(ParseOptions(options), [&](std::string_view option) {
    return common::EqualIgnoringAsciiCase(option, wanted);
  });
}

QueryAutocompleter GetCompleter(const tagQUERYCOMPONENT& component) {
  return QueryAutocompleter(component.isServerSyntax ? kHeadingPaths : kCurrentSyntax, component.vocabulary);
}

std::string_view GetPrefix(const tagQUERYSTRINGA& query) {
  return ToStringView(query.text).substr(0, query.start);
}

TypedQuery GetTyped(const tagQUERYSTRINGA& query) {
  const std::string_view text = ToStringView(query.text).substr(GetPrefix(query).size(), query.length);
  return {std::string(text), query.caret, query.selection};
}

void FreeNodes(tagQUERYMAPNODEA* node) {
  while (node) {
    FreeNodes(node->firstChild);
    delete std::exchange(node, node->next);
  }
}

std::string GetLabel(const tagQUERYMAPNODEA& node, const tagQUERYCOMPONENT& component) {
  const std::string_view text(node.text, strnlen(node.text, sizeof node.text));
  if (node.kind == QUERYMAP_MESSAGE) return std::string(text.substr(0, kMaxMessage));
  return MakeHitLabel(component.isServerSyntax ? std::string(text) : TranslateMap(text, component.vocabulary),
                      node.hits, component.vocabulary);
}

// Copies a node, the siblings after it, and their children. Each copy is added to the tree immediately, so
// that it can be freed if an error occurs.
void CopyNodes(const tagQUERYMAPNODEA* node, tagQUERYMAPNODEA** link, const tagQUERYCOMPONENT& component) {
  for (tagQUERYMAPNODEA* previous = nullptr; node; node = node->next) {
    tagQUERYMAPNODEA* copy = *link = new tagQUERYMAPNODEA{
        .kind = node->kind, .hits = node->hits, .childCount = node->childCount, .previous = previous};
    CopyToBuffer(GetLabel(*node, component), copy->text, sizeof copy->text);
    CopyNodes(node->firstChild, &copy->firstChild, component);
    previous = copy;
    link = &copy->next;
  }
}

}  // namespace

extern "C" {

int32_t Query_SetComponentOptionsA(tagQUERYCOMPONENT* component, const char* options) {
  return RunApiCall([&] {
    component->isServerSyntax = HasOption(options, kOlderServer);
    return QUERY_OK;
  });
}

int32_t Query_GetIteratorInfoA(tagQUERYCOMPONENT* component, const tagQUERYSTRINGA* query,
                               tagQUERYITERATORINFOA* info) {
  return RunApiCall([&] {
    const ListRequest request = GetCompleter(*component).ChooseList(GetTyped(*query));
    CopyToBuffer(request.name, info->name, sizeof info->name);
    CopyToBuffer(request.mask, info->mask, sizeof info->mask);
    CopyToBuffer(request.position, info->position, sizeof info->position);
    info->kind = request.kind;
    return QUERY_OK;
  });
}

// Always fails. Callers need this function only for lists of the kind QUERYLIST_OWN, which this component
// never requests.
int32_t Query_CreateListIteratorA(tagQUERYCOMPONENT*, const tagQUERYSTRINGA*, tagVLISTBOXITERATOR**, char*,
                                  uint32_t, char*, uint32_t) {
  return QUERY_FAILED;
}

int32_t Query_DestroyListIterator(tagQUERYCOMPONENT*, tagVLISTBOXITERATOR*) {
  return QUERY_FAILED;
}

int32_t Query_TypeaheadA(tagQUERYCOMPONENT* component, const char* entry, int32_t force,
                         const tagQUERYSTRINGA* in, tagQUERYSTRINGA* out) {
  return RunApiCall([&] {
    const QueryAutocompleter completer = GetCompleter(*component);
    const TypedQuery done = force ? completer.ForceBlowIn(GetTyped(*in), ToStringView(entry))
                                  : completer.BlowInString(GetTyped(*in), ToStringView(entry));
    const std::string prefix(GetPrefix(*in));
    // `out` may use the same buffer as `in`, which must remain unchanged if the result doesn't fit.
    if (prefix.size() + done.text.size() >= out->capacity) return int32_t{QUERY_BUFFER_TOO_SMALL};
    out->start = static_cast<uint32_t>(prefix.size());
    out->length = static_cast<uint32_t>(done.text.size());
    out->caret = static_cast<uint32_t>(done.caret);
    out->selection = static_cast<uint32_t>(done.selection);
    return CopyToBuffer(prefix + done.text, out->text, out->capacity);
  });
}

int32_t Query_DecodeQueryA(tagQUERYCOMPONENT* component, const char* stored, uint32_t length,
                           const char* options, char* buffer, uint32_t size) {
  return RunApiCall([&] {
    const std::string_view bytes(stored, length);
    return CopyToBuffer(HasOption(options, kOlderStoredForm) ? DecodeOlderQuery(bytes)
                                                             : DecodeQuery(bytes, component->vocabulary),
                        buffer, size);
  });
}

int32_t Query_ClientToServerA(tagQUERYCOMPONENT* component, const char* query, const char* options,
                              char* buffer, uint32_t size) {
  return RunApiCall([&] {
    if (component->isServerSyntax || HasOption(options, kOlderServer))
      return CopyToBuffer(ToStringView(query), buffer, size);
    std::string text(HasOption(options, "selected") ? kSelectedElement : "");
    const QUERYERROR error = TranslateQuery(text, ToStringView(query), component->vocabulary);
    return CopyToBuffer(text, buffer, size, error ? QUERY_FAILED : QUERY_OK);
  });
}

int32_t Query_TranslateMapA(tagQUERYCOMPONENT* component, const char*, const tagQUERYMAPNODEA* map,
                            tagQUERYMAPNODEA** copy) {
  *copy = nullptr;
  const int32_t result = RunApiCall([&] {
    CopyNodes(map, copy, *component);
    return QUERY_OK;
  });
  if (result != QUERY_OK) FreeNodes(std::exchange(*copy, nullptr));
  return result;
}

int32_t Query_FreeMapA(tagQUERYCOMPONENT*, tagQUERYMAPNODEA* copy) {
  FreeNodes(copy);
  return QUERY_OK;
}
}
