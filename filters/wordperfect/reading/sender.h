// A reader's way to the receiver. It gathers text into runs, and holds back all that stands in a disabled
// stretch. A negative answer is thrown, which ends the parse.
#pragma once

#include <string>

#include "filters/kit/filter.h"

namespace wp {

class Sender {
 public:
  explicit Sender(const flt::CFromFilter& filter) : filter_(filter) {}

  void Text(std::string_view text) {
    if (IsEnabled()) text_ += text;
  }
  void Text(char character) { Text({&character, 1}); }
  // What is held back counts as refused.
  int32_t Send(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {});
  // Only a change is told.
  void ReportProgress(uint32_t percent);
  void Flush();

  void Disable();
  // Nothing happens when nothing is disabled.
  void Enable();
  uint32_t DisabledCount() const { return disableCount_; }
  bool IsEnabled() const { return disableCount_ == 0 && !isSilent_; }
  // The codes of a style's definition are no part of the text; not even their disabling is told.
  void SetSilent(bool on) { isSilent_ = on; }

 private:
  const flt::CFromFilter& filter_;
  std::string text_;
  uint32_t disableCount_ = 0, percent_ = 0;
  bool isSilent_ = false;
};

}  // namespace wp
