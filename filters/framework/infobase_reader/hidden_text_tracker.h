// Determines which text in a record is hidden by its format. If the output format doesn't support hidden
// text, such text would become visible there, although it may be outdated. Therefore, the reader omits it.
#pragma once

#include "filters/framework/infobase_reader/infobase_export_state.h"
#include "filters/framework/infobase_reader/record_content.h"

namespace framework::infobase {

class HiddenTextTracker {
 public:
  HiddenTextTracker(tagTAV* infobase, const tagTAVID& level) : infobase_(infobase), level_(level) {}

  void ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);
  // Reports whether text at the current position is hidden.
  bool IsTextHidden() const;

 private:
  // Whether a format hides text, or an empty value if the format doesn't specify this.
  using HiddenState = std::optional<bool>;
  struct Open {
    tagTAVID id;
    HiddenState isHidden;
  };

  HiddenState ReadHiddenState(decltype(&Tav_ReadCharStyleA) read, const tagTAVID* id) const;
  HiddenState ReadParagraphHiddenState(decltype(&Tav_ReadLevelA) read, const tagTAVID& id) const;
  void ProcessSpan(std::vector<Open>& openSpans, bool isBegin, const tagTAVID& id, HiddenState hiddenState);

  tagTAV* infobase_;
  const tagTAVID level_;
  HiddenState paragraph_, style_, link_, direct_;
  std::vector<Open> fields_, highlighters_;
};

}  // namespace framework::infobase
