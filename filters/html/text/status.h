// Tells how far a run has come. Every report may end it, by throwing TFERR_CANCELLED.
#pragma once

#include <string>
#include <utility>

#include "filters/kit/filter.h"

namespace html {

class ImportStatus {
 public:
  explicit ImportStatus(const flt::CFromFilter& reader) : reader_(reader) {}

  // `name`: as the user sees it.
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
    constexpr uint32_t kOverall = 50;  // nobody knows how many documents are still to come
    const tagFLTPOSINFO position{.kind = FLTPOS_TEXT,
                                 .file = document_.c_str(),
                                 .text = text_.c_str(),
                                 .percent = size_ ? static_cast<uint32_t>(position_ * 100 / size_) : 0};
    reader_.SendStatus(kOverall, &position);
  }
  // For a reader that waits. The framework hands only some reports on, too few to keep a window alive.
  void ReportWaiting(std::string text) {
    StatusUpdate(std::move(text));
    if (!reader_.ShouldContinue()) flt::Fail(TFERR_CANCELLED);
  }
  bool IsStopped() const { return isStopped_; }
  // After a cancel, for what is still to be put in order: the writer listens again, and no report ends that.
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
