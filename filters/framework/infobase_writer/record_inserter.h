// Stores the tokens from the writer as consecutive records in an infobase. Not needed if the writer's caller
// receives the tokens instead.
#pragma once

#include "filters/framework/infobase_writer/record_and_popup_token_output.h"

namespace framework::infobase {

class RecordInserter {
 public:
  RecordInserter(const FilterErrorLogger& host, PendingResult& pendingResult, tagTAV* infobase)
      : host_(host), pendingResult_(pendingResult), infobase_(infobase) {}
  RecordInserter(const RecordInserter&) = delete;
  RecordInserter& operator=(const RecordInserter&) = delete;

  // Creates the first record. Returns the manager's result. If this is an error, the caller must log it.
  int32_t Start() { return Create(nullptr); }
  // A TXRPROC that receives the tokens. `output` points to the `RecordInserter`. The result always tells the
  // writer to continue. Failures are logged and stored in the `PendingResult`, but they end the import only
  // if a whole record is lost.
  static int Write(void* output, uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);
  // Stores the last record, which is still open.
  void Close();

 private:
  int32_t Create(const tagTAVID* requestedId);
  void Break(const tagTAVID* requestedId);
  void WriteToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);

  const FilterErrorLogger& host_;
  PendingResult& pendingResult_;
  tagTAV* infobase_;
  tagTAVRECORD* record_ = nullptr;
  tagTAVID lastId_{};
  // Whether a token other than a link or note has failed. All further tokens of the same record then fail as
  // well, and aren't logged.
  bool hasFailed_ = false;
};

}  // namespace framework::infobase
