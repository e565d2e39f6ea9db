// ZrNatQC, the query component for questions in plain words. It doesn't suggest words while the user types,
// and has no labels for the query map.
#include <charconv>

#include "common/ascii_case.h"
#include "query/conversion/query_plugin_prefix.h"
#include "query/engine_query_generator.h"
#include "query/natural_language_query.h"
#include "query/plugins/plugin_entry_points.h"
#include "query/stored_query.h"
#include "query/strings.enu.h"

using namespace query;

const ComponentIdentity query::kThisComponent = {kNaturalComponent, "ZrNatQC.dll", msg::kPlainLanguageQuery,
                                                 msg::kPlainLanguageQueryPurpose};

extern "C" {

int32_t Query_SetComponentOptionsA(tagQUERYCOMPONENT*, const char*) {
  return QUERY_OK;
}

int32_t Query_DecodeQueryA(tagQUERYCOMPONENT* component, const char* stored, uint32_t length,
                           const char* options, char* buffer, uint32_t size) {
  return RunApiCall([&] {
    const auto given = ParseOptions(options);
    const bool isOlder = !given.empty() && common::EqualIgnoringAsciiCase(given.front(), kOlderStoredForm);
    const std::string_view bytes(stored, length);
    return CopyToBuffer(isOlder ? DecodeOlderQuery(bytes) : DecodeQuery(bytes, component->vocabulary), buffer,
                        size);
  });
}

int32_t Query_ClientToServerA(tagQUERYCOMPONENT* component, const char* query, const char* options,
                              char* buffer, uint32_t size) {
  return RunApiCall([&] {
    constexpr std::string_view kMaxHits = "maxhits,";
    uint32_t maxHits = 50;
    std::string text;
    for (const std::string_view option : ParseOptions(options)) {
      if (StartsWithIgnoringCase(option, "select")) text = kSelectedElement;
      if (option.starts_with(kMaxHits))
        std::from_chars(option.data() + kMaxHits.size(), option.data() + option.size(), maxHits);
    }
    TranslateNaturalQuery(text, ToStringView(query), maxHits, component->vocabulary);
    return CopyToBuffer(text, buffer, size);
  });
}
}
