// Reports the progress of an import. If the user has canceled, the next report throws TFERR_CANCELLED.
#pragma once

#include <string>
#include <utility>

#include "filters/kit/filter.h"

namespace html {

class ImportProgressReporter {
 public:
  explicit ImportProgressReporter(const flt::CFromFilter& reader) : reader_(reader) {}

  // `name` is the name of the document as shown to the user.
  void BeginDocument(std::string name) {
    document_ = std::move(name);
    SetPosition(0, 0);
  }
  const std::string& GetDocument() const { return document_; }
  void SetPosition(size_t position, size_t size) { position_ = position, size_ = size; }

  void StatusUpdate(std::string text) {
    text_ = std::move(text);
    StatusUpdate();
  }
  void StatusUpdate() const {
    if (isStopped_) return;
    // Percent; always the same, because the number of documents isn't known in advance.
    constexpr uint32_t kOverall = 50;
    const tagFLTPOSINFO position{.kind = FLTPOS_TEXT,
                                 .file = document_.c_str(),
                                 .text = text_.c_str(),
                                 .percent = size_ ? static_cast<uint32_t>(position_ * 100 / size_) : 0};
    reader_.SendStatus(kOverall, &position);
  }
  // Reports progress while the import is waiting, and checks whether the user has canceled. `StatusUpdate`
  // alone isn't enough: the framework forwards only some of its reports, too few to keep a window responsive.
  void ReportWaiting(std::string text) {
    StatusUpdate(std::move(text));
    if (!reader_.ShouldContinue()) flt::Fail(TFERR_CANCELLED);
  }
  bool IsStopped() const { return isStopped_; }
  // Call this after the user has canceled, in order to complete the output. The writer then accepts codes
  // again, and no more progress is reported, so that nothing can cancel this work.
  void ResumeAfterCancel() {
    if (!std::exchange(isStopped_, true)) reader_.Send(TF_ENABLE);
  }

 private:
  const flt::CFromFilter& reader_;
  std::string document_, text_;
  size_t position_ = 0, size_ = 0;
  bool isStopped_ = false;
};

}  // namespace html
