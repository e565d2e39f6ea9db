// The To filter of the validation step. It writes the head of the report, checks the codes as they pass, and
// leaves the database in the validation directory.
#pragma once

#include "validate/base/directory.h"
#include "validate/base/report_writer.h"
#include "validate/checking/recorder.h"

namespace validate {

class ToCheckLks : public flt::CToFilter {
 public:
  // Its options are those of the step that runs.
  explicit ToCheckLks(const flt::FilterStart& start);

  int32_t Open(const std::string& directory) override;
  int32_t WriteCode(const flt::Code& code) override;
  int32_t Close() override;

 private:
  void TakeSource(const flt::Code& code);
  int32_t PassOn(const flt::Code& code);
  int32_t Answer(const flt::Code& code);
  int32_t AnswerForSyntax(const flt::Code& code);

  CFilterWriteLog report_;
  ChkLksDataTree tree_;
  Structure structure_;
  Recorder recorder_;
  std::optional<Directory> directory_;
  uint32_t disabled_ = 0;
  bool isCancelled_ = false;
};

}  // namespace validate
