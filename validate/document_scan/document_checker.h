// The writer of the validation step. It writes the beginning of the report, checks the codes that it
// receives, and saves the database in the validation directory.
#pragma once

#include "validate/base/report_writer.h"
#include "validate/base/validation_results_folder.h"
#include "validate/document_scan/cross_reference_collector.h"

namespace validate {

class ToCheckLks : public flt::CToFilter {
 public:
  // Uses the options of the current build step, not those in `start`.
  explicit ToCheckLks(const flt::FilterStartInfo& start);

  int32_t Open(const std::string& directory) override;
  int32_t WriteCode(const flt::Code& code) override;
  int32_t Close() override;

 private:
  void ProcessSource(const flt::Code& code);
  int32_t ForwardCode(const flt::Code& code);
  int32_t CheckCode(const flt::Code& code);
  int32_t CheckSyntaxOnly(const flt::Code& code);

  CFilterWriteLog report_;
  ChkLksDataTree tree_;
  StructureChecker structure_;
  CrossReferenceCollector recorder_;
  std::optional<ValidationResultsFolder> directory_;
  uint32_t disableCount_ = 0;
  bool isCancelled_ = false;
};

}  // namespace validate
