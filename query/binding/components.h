// The way to have queries translated and stored: each by the component that its prefix names.
//
//   query::Components components(locale);
//   const query::Answer server = components.Translate(typed);
//   if (server.code != QUERY_OK) Report(query::FindErrorMessage(server.text));
#pragma once

#include <map>
#include <memory>

#include "query/binding/binding.h"
#include "query/binding/prefix.h"
#include "query/server_elements.h"

namespace query {

// Keeps the components that it has started, so that whoever has many queries keeps one of these. For one
// thread at a time.
class Components {
 public:
  explicit Components(uint32_t locale = 0) : locale_(locale) {}

  // For all that follows; see QueryComponentBinding.
  void SetInfobaseVersion(uint32_t version);

  // Server text, without a prefix. A query whose component is missing comes back as it is.
  ComponentResult Translate(std::string_view query, const std::string& options = {});
  // The same, where a query without a prefix is plain words.
  ComponentResult TranslateNatural(std::string_view query, const std::string& options = {});
  // The typed text of a server text.
  ComponentResult UnTranslate(std::string_view serverText);

  // The stored bytes of a query, and back. A prefix stays in front.
  ComponentResult Encode(std::string_view query);
  ComponentResult Decode(std::string_view storedQuery, const std::string& options = {});

 private:
  const QueryComponentBinding& Find(std::string_view name);

  uint32_t locale_;
  uint32_t infobaseVersion_ = kCurrentInfobaseVersion;
  std::map<std::string, std::unique_ptr<QueryComponentBinding>, std::less<>> started_;
};

}  // namespace query
