// Collects the messages about a name until it is known whether the report will list this name.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/messages.h"

namespace validate {

class CFltLogMessageDataList {
 public:
  // Errors are always kept, because they are counted. Other messages are kept only if the report level
  // displays them.
  CFltLogMessageDataList(const flt::Messages& messages, uint32_t level)
      : messages_(&messages), level_(level) {}

  void Add(uint32_t messageId, flt::Inserts inserts = {});
  bool IsSet() const { return !savedMessages_.empty(); }
  bool HasType(FLTLOGTYPE type) const;
  // Logs the messages, the most serious ones first.
  void LogSavedMesList() const;

 private:
  struct CFltLogMessageData {
    FLTLOGTYPE type;
    std::string text;  // the message including its header, with all placeholders filled in
  };

  const flt::Messages* messages_;
  uint32_t level_;
  std::vector<CFltLogMessageData> savedMessages_;
};

}  // namespace validate
