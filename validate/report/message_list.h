// The messages about one name, which wait until it is known whether the name is shown.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/messages.h"

namespace validate {

class CFltLogMessageDataList {
 public:
  // Errors are always kept, since they count. Of the others only what this report level shows.
  CFltLogMessageDataList(const flt::Messages& messages, uint32_t level)
      : messages_(&messages), level_(level) {}

  void Add(uint32_t messageId, flt::Inserts inserts = {});
  bool IsSet() const { return !savedMessages_.empty(); }
  bool HasType(FLTLOGTYPE type) const;
  // The gravest first.
  void LogSavedMesList() const;

 private:
  struct CFltLogMessageData {
    FLTLOGTYPE type;
    std::string text;  // with its header, and filled
  };

  const flt::Messages* messages_;
  uint32_t level_;
  std::vector<CFltLogMessageData> savedMessages_;
};

}  // namespace validate
