// Which text a reader of the infobase does not see, since its format hides it. Documents that can hide
// nothing are written without it: it may be what no longer holds.
#pragma once

#include "filters/framework/reader/content.h"
#include "filters/framework/reader/source.h"

namespace framework::infobase {

class HiddenText {
 public:
  HiddenText(tagTAV* infobase, const tagTAVID& level) : infobase_(infobase), level_(level) {}

  void Take(uint32_t token, uintptr_t a, uintptr_t b);
  // Whether characters are hidden here.
  bool IsHere() const;

 private:
  // Whether a format hides text; none when it does not say.
  using Says = std::optional<bool>;
  struct Open {
    tagTAVID id;
    Says says;
  };

  Says Ask(decltype(&Tav_ReadCharStyleA) read, const tagTAVID* id) const;
  Says AskParagraph(decltype(&Tav_ReadLevelA) read, const tagTAVID& id) const;
  void TakeSpan(std::vector<Open>& open, bool begins, const tagTAVID& id, Says says);

  tagTAV* infobase_;
  const tagTAVID level_;
  Says paragraph_, style_, link_, direct_;
  std::vector<Open> fields_, highlighters_;
};

}  // namespace framework::infobase
