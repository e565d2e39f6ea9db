// Stores tokens as consecutive records of an infobase. The writer uses this class unless its caller receives
// the tokens.
#pragma once

#include "filters/framework/writer/sinks.h"

namespace framework::infobase {

class RecordOutput {
 public:
  RecordOutput(const Host& host, PendingResult& pendingResult, tagTAV* infobase)
      : host_(host), pendingResult_(pendingResult), infobase_(infobase) {}
  RecordOutput(const RecordOutput&) = delete;
  RecordOutput& operator=(const RecordOutput&) = delete;

  // Creates the first record. Returns the manager's result and logs nothing.
  int32_t Start() { return Create(nullptr); }
  // A TXRPROC whose context is the `RecordOutput`. It never asks the writer to stop. Instead, failures are
  // logged and stored in the `PendingResult`, but only a lost record counts as an error.
  static int Write(void* output, uint32_t token, uintptr_t a, uintptr_t b);
  // Stores the record that is open.
  void Close();

 private:
  int32_t Create(const tagTAVID* requestedId);
  void Break(const tagTAVID* requestedId);
  void WriteToken(uint32_t token, uintptr_t a, uintptr_t b);

  const Host& host_;
  PendingResult& pendingResult_;
  tagTAV* infobase_;
  tagTAVRECORD* record_ = nullptr;
  tagTAVID lastId_{};
  // All further tokens of the open record will fail as well, but only the first failure is logged.
  bool hasFailed_ = false;
};

}  // namespace framework::infobase
