// Converts the queries in query links. Filters exchange queries as a user would type them, but an infobase
// stores them in the binary form of a query component (a library that implements a query language).
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/host.h"
#include "filters/framework/infobase/strings.enu.h"
#include "query/binding/components.h"

namespace framework::infobase {

// Converts queries that search one infobase. For links to another infobase, which isn't open, `infobase` is
// null.
class LinkQueries {
 public:
  LinkQueries(const Host& host, tagTAV* infobase);

  // Returns the stored form of a query. If the text isn't valid, it may be in another language, for example
  // because a flat file comes from abroad; this language is then used for all further queries, too. If no
  // installed language fits, the query is converted from the syntax of version 3.1. Logs an error and returns
  // an empty result if the query can't be stored.
  std::optional<std::string> EncodeQuery(const char* text);
  // Returns an empty result if the stored form is damaged or its query component is missing.
  std::optional<std::string> DecodeQuery(std::string_view stored);
  // Converts a query from the syntax of version 3.1. If that fails, logs the error and returns the text
  // unchanged.
  std::string ConvertFrom31(const std::string& text) {
    return TranslateQuery(text, msg::kCannotTranslateQuery);
  }

 private:
  bool IsInOtherLanguage(const std::string& text);
  std::string TranslateQuery(const std::string& text, uint32_t failureMessageId);
  const char* GetErrorText(int32_t code);

  const Host& host_;
  tagTAV* infobase_;
  uint32_t locale_;
  uint32_t version_;
  query::Components* components_;  // for the language in which the queries are written
};

}  // namespace framework::infobase
