// Converts the tokens of an infobase's records to filter codes, one record at a time.
#pragma once

#include "filters/framework/reader/content.h"
#include "filters/framework/reader/object_export.h"

namespace framework::infobase {

// After the first error, nothing more is sent, and all functions return this error.
class Reader {
 public:
  struct Walk {
    std::string path;
    uint32_t records = 0;
    bool hasOneOutput = false;  // the output isn't split; it also gets unused objects and groups
  };
  // If `walk` is empty, the caller passes the tokens of any records.
  Reader(const Host& host, tagTAV* infobase, const ReaderOptions& options, const flt::CodeSink& next,
         Walk walk);

  // Checks whether the user may export the infobase with the session's writer. If not, the reader fails with
  // TFERR_SECURITY.
  int32_t CheckPermission();

  // The first call sends the definitions. Later calls discard a record that has begun.
  int32_t BeginOutput();
  // Sends the definitions again, for a further output.
  int32_t ResendDefinitions();
  // Returns 0 or the error.
  int32_t ProcessToken(uint32_t token, uintptr_t a, uintptr_t b);
  // Sends the last record.
  int32_t EndOutput();

  bool HasFailed() const { return error_ != 0; }
  // Reports whether there are tokens of a record that hasn't been sent yet.
  bool HasRecord() const { return record_.HasTokens(); }

  // Returns null if the output may be split, and until the first record has been sent.
  const tagFLTPOSINFO* Position() const {
    return walk_.hasOneOutput && position_.record > 0 ? &position_ : nullptr;
  }
  const tagFLTPOSINFO& Start() const { return position_; }

 private:
  template <class Work>
  int32_t RunAndKeepError(Work work);
  void ReportDefinitionProgress();
  void ReportProgress(const tagFLTPOSINFO& position);
  void SendRecord();
  void SendGroups();

  Source source_;
  ObjectExport objects_;
  const Walk walk_;
  tagFLTPOSINFO position_;
  RecordContent record_{RecordContent::Kind::kRecord};
  IdSet appliedGroups_;
  bool hasSentDefinitions_ = false;
  // The output may be split while a record is being sent. The record then continues in the next output.
  bool isSendingRecord_ = false;
  int32_t error_ = 0;
};

}  // namespace framework::infobase
