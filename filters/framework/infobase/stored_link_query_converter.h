// Converts the queries in links. Filters exchange queries in the form in which users type them. Infobases
// store queries in the binary form of a query component, which is a library for one query language.
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/filter_error_logger.h"
#include "filters/framework/infobase/strings.enu.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace framework::infobase {

// Converts the queries in links that lead to a certain infobase. `infobase` is null if this infobase isn't
// open.
class StoredLinkQueryConverter {
 public:
  StoredLinkQueryConverter(const FilterErrorLogger& host, tagTAV* infobase);

  // Returns the stored form of a query. If the infobase is open, checks the query first. If it isn't valid,
  // tries the other installed languages, because the link may come from a document from another country. If
  // one of them fits, it is also used for all later queries. If none fits, converts the query from the syntax
  // of version 3.1.
  //
  // If the query can't be stored, logs an error and returns an empty result.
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

  const FilterErrorLogger& host_;
  tagTAV* infobase_;
  uint32_t locale_;
  uint32_t version_;
  query::QueryTranslationDispatcher*
      components_;  // the query components for the language in which the queries are written
};

}  // namespace framework::infobase
