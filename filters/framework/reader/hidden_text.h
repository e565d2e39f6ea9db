// Which text a reader of the infobase does not see, since its format hides it. Documents that can hide
// nothing are written without it: it may be what no longer holds.
#pragma once

#include "filters/framework/reader/content.h"
#include "filters/framework/reader/source.h"

namespace framework::infobase {

class HiddenTextTracker {
 public:
  HiddenTextTracker(tagTAV* infobase, const tagTAVID& level) : infobase_(infobase), level_(level) {}

  void ProcessToken(uint32_t token, uintptr_t a, uintptr_t b);
  // Whether characters are hidden here.
  bool IsTextHidden() const;

 private:
  // Whether a format hides text; none when it does not say.
  using HiddenState = std::optional<bool>;
  struct Open {
    tagTAVID id;
    HiddenState isHidden;
  };

  HiddenState ReadHiddenState(decltype(&Tav_ReadCharStyleA) read, const tagTAVID* id) const;
  HiddenState ReadParagraphHiddenState(decltype(&Tav_ReadLevelA) read, const tagTAVID& id) const;
  void ProcessSpan(std::vector<Open>& openSpans, bool isBegin, const tagTAVID& id, HiddenState isHidden);

  tagTAV* infobase_;
  const tagTAVID level_;
  HiddenState paragraph_, style_, link_, direct_;
  std::vector<Open> fields_, highlighters_;
};

}  // namespace framework::infobase
