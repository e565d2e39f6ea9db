// Reports the progress of an import or export to the caller, from 0 at the start to 100 at the end.
#pragma once

#include "common/mul_div.h"
#include "handlers/base/error_messages.h"
#include "handlers/strings.enu.h"
#include "uikit/base/obj.h"

namespace handlers {

class CObjStatus {
 public:
  explicit CObjStatus(ObjProgressProc procedure = nullptr, void* user = nullptr)
      : procedure_(procedure), user_(user) {
    ReportPercent(0);
  }
  ~CObjStatus() { ReportPercent(100); }
  CObjStatus(const CObjStatus&) = delete;
  CObjStatus& operator=(const CObjStatus&) = delete;

  bool HasListener() const { return procedure_ != nullptr; }
  void SetStepCount(int32_t steps) { steps_ = steps; }

  // These functions throw if the user cancels.
  void Post(int32_t percentOfStep) {
    if (!ReportPercent(common::MulDiv(100, step_, steps_) + percentOfStep / steps_))
      Obj_Error(msg::kCancelled);
  }
  void NextStep() {
    ++step_;
    Post(0);
  }

 private:
  bool ReportPercent(int32_t percent) { return !procedure_ || procedure_(user_, percent) != 0; }

  ObjProgressProc procedure_;
  void* user_;
  int32_t steps_ = 1;
  int32_t step_ = 0;
};

}  // namespace handlers
