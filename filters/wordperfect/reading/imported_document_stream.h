// Sends the codes that result from reading a document. Their receiver is another filter or the framework.
// Consecutive characters are sent as one code. While the stream is disabled, it sends nothing. A negative
// answer from the receiver is thrown as an error, which ends the import.
#pragma once

#include <string>

#include "filters/kit/filter.h"

namespace wp {

class ImportedDocumentStream {
 public:
  explicit ImportedDocumentStream(const flt::CFromFilter& filter) : filter_(filter) {}

  void Text(std::string_view text) {
    if (IsEnabled()) text_ += text;
  }
  void Text(char character) { Text({&character, 1}); }
  // Returns the last character of the current line of text, or '\0' if there is none.
  char GetLastCharacter() const { return text_.empty() ? previousCharacter_ : text_.back(); }
  // Returns TFERR_REFUSED while the stream is disabled.
  int32_t SendCode(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {});
  // Does nothing unless the percentage has increased.
  void ReportProgress(uint32_t percent);
  void Flush();

  void Disable();
  // Undoes one call to `Disable`. The stream remains disabled until all calls have been undone. Does nothing
  // if the stream isn't disabled.
  void Enable();
  uint32_t DisabledCount() const { return disableCount_; }
  bool IsEnabled() const { return disableCount_ == 0 && !isSilent_; }
  // Turns off all output while a style's definition is read, because its codes aren't part of the text. In
  // this state, the receiver isn't even notified when the stream is disabled or enabled.
  void SetSilent(bool on) { isSilent_ = on; }

 private:
  const flt::CFromFilter& filter_;
  std::string text_;
  char previousCharacter_ = '\0';  // the character before `text_`; 0 if it isn't in the same line of text
  uint32_t disableCount_ = 0, percent_ = 0;
  bool isSilent_ = false;
};

}  // namespace wp
