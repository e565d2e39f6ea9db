// Writes records. The client's tokens are converted to record text, which is sent to the server.
#pragma once

#include <optional>

#include "common/record_text_serializer.h"
#include "manager/infobase.h"

namespace manager {

class CPage;

class CWriteRecord : public tagTAVRECORD {
 public:
  CWriteRecord(CInfobase& infobase, CPage* page);

  // `Create` begins a new record after the record `previousId`, and `Open` begins a new text for an existing
  // record.
  void Create(const tagTAVID& previousId, const tagTAVID& requestedId, uint32_t* index);
  void Open(const tagTAVID& id);

  // Writes one token. If the server has reported an error, all further tokens fail with the same error, and
  // closing discards the record.
  void WriteTxr(uint32_t token, uintptr_t a, uintptr_t b);
  // Stores the record and returns its ID.
  static tagTAVID Close(CWriteRecord& writer);
  void Discard();

  CInfobase& infobase;

 private:
  struct Output : tagTAVWRITE {
    CWriteRecord* writer;
  };
  struct Records : tagTAVRECORDFUNC {
    CWriteRecord* writer;
  };

  int WriteSIF(const void* bytes, uint32_t count) noexcept;
  void RecordBreak() noexcept;
  void CloseOnServer(bool keepChanges);
  bool HasPage() const;
  // Runs a step that calls the server. If the step fails, returns false and stores the error, so that nothing
  // more can be written to the record.
  template <class Step>
  bool TryStep(Step step) noexcept;
  void ThrowFailure();

  CPage* page_;
  tagSRVRECORD* handle_ = nullptr;
  tagTAVID level_ = {};  // level of the current record, as specified by its tokens
  tagTAVID id_ = {};
  Output output_;
  Records records_;
  common::CWriteSIF sif_;
  std::optional<common::CException> failure_;
};

}  // namespace manager
