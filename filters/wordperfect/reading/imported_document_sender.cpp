/*
 * Passes text, codes and progress to `filter_`, flushing the gathered text first so that it keeps
 * its place before the code, status or disabling that follows.
 */
#include "filters/wordperfect/reading/imported_document_sender.h"

namespace wp {

int32_t ImportedDocumentSender::SendCode(TFCODE code, const void* data, flt::CodeArgument number) {
  if (!IsEnabled()) return TFERR_REFUSED;
  Flush();
  if (code != TF_CHARFORMAT) previousCharacter_ = '\0';
  return filter_.Send(code, data, number);
}

void ImportedDocumentSender::ReportProgress(uint32_t percent) {
  if (percent <= percent_) return;
  percent_ = percent;
  Flush();
  filter_.SendStatus(percent);
}

void ImportedDocumentSender::Flush() {
  filter_.SendText(text_);
  previousCharacter_ = GetLastCharacter();
  text_.clear();
}

void ImportedDocumentSender::Disable() {
  // Comes before the count rises, so the text from before the disabled stretch still precedes
  // TF_DISABLE.
  Flush();
  ++disableCount_;
  if (!isSilent_) filter_.Send(TF_DISABLE);
}

void ImportedDocumentSender::Enable() {
  if (disableCount_ == 0) return;
  --disableCount_;
  if (!isSilent_) filter_.Send(TF_ENABLE);
}

}  // namespace wp
