// Converts the queries of links. Filters exchange queries in the form in which users type them. Infobases
// store queries in the binary form of a query component, which is a library for one query language.
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/host.h"
#include "filters/framework/infobase/strings.enu.h"
#include "query/binding/components.h"

namespace framework::infobase {

// Converts the queries of links to one infobase. `infobase` is null if this infobase isn't open.
class LinkQueries {
 public:
  LinkQueries(const Host& host, tagTAV* infobase);

  // Returns the stored form of a query. If the infobase is open, checks the query first. A query that isn't
  // valid may be written in another language, for example if a flat file comes from another country. In this
  // case, the language is also used for all further queries. If no installed language fits, the query is
  // converted from the syntax of version 3.1. Logs an error and returns an empty result if the query can't be
  // stored.
  std::optional<std::string> EncodeQuery(const char* text);
  // Returns the query as text. Returns an empty result if the stored form is damaged or its query component
  // isn't installed.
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
  query::Components* components_;  // the components for the language of the queries
};

}  // namespace framework::infobase
