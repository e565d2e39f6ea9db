// Stores a stream of tokens as records, one behind the other, for whoever does not take the tokens himself.
#pragma once

#include "filters/framework/writer/sinks.h"

namespace framework::infobase {

class RecordOutput {
 public:
  RecordOutput(const Host& host, PendingResult& trouble, tagTAV* infobase)
      : host_(host), pendingResult_(trouble), infobase_(infobase) {}
  RecordOutput(const RecordOutput&) = delete;
  RecordOutput& operator=(const RecordOutput&) = delete;

  // Makes the first record. Gives the manager's result, and logs nothing.
  int32_t Start() { return Create(nullptr); }
  // A TXRPROC whose context is this. It never says stop: what fails is logged and noted as trouble, a lost
  // record as an error.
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
  bool hasFailed_ = false;  // the open record fails with every token, which is said once
};

}  // namespace framework::infobase
