// The chain filter that leaves out the links which the last validation has found bad.
#pragma once

#include <filesystem>

#include "filters/kit/filter.h"
#include "validate/base/data_tree.h"

namespace validate {

class DropLinks : public flt::ChainFilter {
 public:
  explicit DropLinks(const flt::FilterStartInfo& start);
  ~DropLinks() override;
  int32_t WriteCode(const flt::Code& code) override;

 private:
  enum class Link { kNone, kPassed, kDropped };
  // Records, or a text inside or beside them. Each has links of its own.
  struct Text {
    TFCODE opener = TF_NONE;
    Link link = Link::kNone;
  };

  void CheckValidationAge(const std::string& source);
  // Logs a link that is bad.
  bool IsBad(const flt::Code& link);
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
