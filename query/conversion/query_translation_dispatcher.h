// Translates and stores queries. The prefix of each query determines the component that does this.
//
//   query::QueryTranslationDispatcher dispatcher(locale);
//   const query::ComponentResult server = dispatcher.Translate(typed);
//   if (server.code != QUERY_OK) Report(query::FindErrorMessage(server.text));
#pragma once

#include <map>
#include <memory>

#include "query/conversion/query_plugin_loader.h"
#include "query/conversion/query_plugin_prefix.h"
#include "query/engine_query_error_and_comment_parser.h"

namespace query {

// Starts each query component when it is first needed, and keeps it running. Therefore, use the same object
// for all queries. The object must not be used by several threads at the same time.
class QueryTranslationDispatcher {
 public:
  explicit QueryTranslationDispatcher(uint32_t locale = 0) : locale_(locale) {}

  // Applies to all later calls. See QueryComponentBinding.
  void SetInfobaseVersion(uint32_t version);

  // Translates a query into server text, the syntax that the engines read. If the query's component doesn't
  // exist, returns the query without its prefix.
  ComponentResult Translate(std::string_view query, const std::string& options = {});
  // Like Translate, but a query without a prefix is a question in plain words.
  ComponentResult TranslateNatural(std::string_view query, const std::string& options = {});
  // Returns the typed query from which a server text was created.
  ComponentResult UnTranslate(std::string_view serverText);

  // Converts queries to and from the form in which they are stored. If a query has a component prefix, the
  // result begins with this prefix, too.
  ComponentResult Encode(std::string_view query);
  ComponentResult Decode(std::string_view storedQuery, const std::string& options = {});

 private:
  const QueryComponentBinding& Find(std::string_view name);

  uint32_t locale_;
  uint32_t infobaseVersion_ = kCurrentInfobaseVersion;
  std::map<std::string, std::unique_ptr<QueryComponentBinding>, std::less<>> started_;
};

}  // namespace query
