// Writes records: tokens of the client become stored text on the server.
#pragma once

#include <optional>

#include "common/sif_writer.h"
#include "manager/infobase.h"

namespace manager {

class CPage;

class CWriteRecord : public tagTAVRECORD {
 public:
  CWriteRecord(CInfobase& infobase, CPage* page);

  // Begin a new record behind another one, or a new text for an existing one.
  void Create(const tagTAVID& previousId, const tagTAVID& requestedId, uint32_t* index);
  void Open(const tagTAVID& id);

  // After a failure of the server every token fails the same way, and closing discards the record.
  void WriteTxr(uint32_t token, uintptr_t a, uintptr_t b);
  // Stores the record and gives its ID.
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
  // Runs a step whose failure is the server's and ends the record.
  template <class Step>
  bool TryStep(Step step) noexcept;
  void ThrowFailure();

  CPage* page_;
  tagSRVRECORD* handle_ = nullptr;
  tagTAVID level_ = {};  // of the record being written, as its tokens said
  tagTAVID id_ = {};
  Output output_;
  Records records_;
  common::CWriteSIF sif_;
  std::optional<common::CException> failure_;
};

}  // namespace manager
