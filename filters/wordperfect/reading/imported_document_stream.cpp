/*
 * Keeps text, codes and progress in order on their way to `filter_` by flushing the gathered
 * characters before anything that must follow them.
 */
#include "filters/wordperfect/reading/imported_document_stream.h"

namespace wp {

int32_t ImportedDocumentStream::SendCode(TFCODE code, const void* data, flt::CodeArgument number) {
  if (!IsEnabled()) return TFERR_REFUSED;
  Flush();
  if (code != TF_CHARFORMAT) previousCharacter_ = '\0';
  return filter_.Send(code, data, number);
}

void ImportedDocumentStream::ReportProgress(uint32_t percent) {
  if (percent <= percent_) return;
  percent_ = percent;
  Flush();
  filter_.SendStatus(percent);
}

void ImportedDocumentStream::Flush() {
  filter_.SendText(text_);
  // Must precede `clear`, because `GetLastCharacter` reads the end of `text_`; with no text, it
  // keeps the old value.
  previousCharacter_ = GetLastCharacter();
  text_.clear();
}

void ImportedDocumentStream::Disable() {
  Flush();
  ++disableCount_;
  if (!isSilent_) filter_.Send(TF_DISABLE);
}

void ImportedDocumentStream::Enable() {
  if (disableCount_ == 0) return;
  --disableCount_;
  if (!isSilent_) filter_.Send(TF_ENABLE);
}

}  // namespace wp
