// The queries of links: typed text in the code stream, a component's stored form in the infobase.
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/host.h"
#include "filters/framework/infobase/strings.enu.h"
#include "query/binding/components.h"

namespace framework::infobase {

// The queries that are asked of one infobase, or with null of some other that is not at hand.
class LinkQueries {
 public:
  LinkQueries(const Host& host, tagTAV* infobase);

  // One for the infobase that is not valid is taken to be in another language, as a flat file from elsewhere
  // may be with all its further queries, or else of version 3.1. None, and logged, when it can't be stored.
  std::optional<std::string> EncodeQuery(const char* text);
  // None when the stored form is damaged, or its component is missing.
  std::optional<std::string> DecodeQuery(std::string_view stored);
  // From the syntax of version 3.1; as it is, and logged, when that fails.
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
  query::Components* components_;  // for the language of the queries
};

}  // namespace framework::infobase
