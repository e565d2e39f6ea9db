// A chain filter, which changes codes on their way from the reader to the writer. This one removes links that
// the last validation found to be bad.
#pragma once

#include <filesystem>

#include "filters/kit/filter.h"
#include "validate/base/cross_reference_database.h"

namespace validate {

class BadLinkRemover : public flt::ChainFilter {
 public:
  explicit BadLinkRemover(const flt::FilterStartInfo& start);
  ~BadLinkRemover() override;
  int32_t WriteCode(const flt::Code& code) override;

 private:
  enum class Link { kNone, kPassed, kDropped };
  // A text that can contain links: the text of the records, or a nested text such as a popup or a header.
  struct Text {
    TFCODE opener = TF_NONE;
    Link link = Link::kNone;
  };

  void CheckValidationAge(const std::string& source);
  // Returns whether a link is bad, and logs it if so.
  bool IsBadLink(const flt::Code& link);
  int32_t BeginLink(const flt::Code& link);
  int32_t ForwardNesting(const flt::Code& code);

  ChkLksDataTree tree_;
  const bool dropsText_;
  std::vector<Text> texts_{1};
  uint32_t disableCount_ = 0, droppedCount_ = 0;
  std::filesystem::file_time_type validationTime_;
  bool isOutdated_ = false;
};

}  // namespace validate
