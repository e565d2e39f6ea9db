// Turns the tokens of one infobase's records into filter codes, a record at a time.
#pragma once

#include "filters/framework/reader/content.h"
#include "filters/framework/reader/object_export.h"

namespace framework::infobase {

// The first error stays: nothing is sent after it, and it is the result of all that follows.
class Reader {
 public:
  struct Walk {
    std::string path;
    uint32_t records = 0;
    bool hasOneOutput = false;  // it gets all objects and groups, used or not
  };
  // With an empty walk the tokens are any that the caller chooses.
  Reader(const Host& host, tagTAV* infobase, const ReaderOptions& options, const flt::CodeSink& next,
         Walk walk);

  // Stops the reader with TFERR_SECURITY unless the user may export through the session's writer.
  int32_t CheckPermission();

  // The first time the definitions are sent; later a record that has begun is dropped.
  int32_t BeginOutput();
  // For a further output.
  int32_t ResendDefinitions();
  // 0 or the error.
  int32_t ProcessToken(uint32_t token, uintptr_t a, uintptr_t b);
  // Sends the record that has begun.
  int32_t EndOutput();

  bool HasFailed() const { return error_ != 0; }
  bool HasRecord() const { return record_.HasTokens(); }  // that has begun

  // Null until a record of a walk with one output has been sent.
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
  bool isSendingRecord_ = false;  // an output may be split meanwhile, and the record goes on in the next
  int32_t error_ = 0;
};

}  // namespace framework::infobase
