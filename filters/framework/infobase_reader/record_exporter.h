// Converts the tokens of an infobase's records to filter codes, one record at a time.
#pragma once

#include "filters/framework/infobase_reader/embedded_object_exporter.h"
#include "filters/framework/infobase_reader/record_content.h"

namespace framework::infobase {

// After the first error, the reader doesn't send anything else, and all functions return this error.
class RecordExporter {
 public:
  struct Walk {
    std::string path;
    uint32_t records = 0;
    // True if the output isn't split into several files. The output then also contains objects and groups
    // that no record uses.
    bool hasOneOutput = false;
  };
  // `walk` describes the records that will be read. If it is empty, the reader accepts the tokens of any
  // records in any order.
  RecordExporter(const FilterErrorLogger& host, tagTAV* infobase, const ReaderOptions& options,
                 const flt::CodeSink& next, Walk walk);

  // Checks whether the user may export the infobase with the session's writer. If not, the reader fails with
  // TFERR_SECURITY.
  int32_t CheckPermission();

  // Call this before the first record of each output. The first call sends the definitions of levels, styles
  // and so on. Later calls only discard the current record if it is incomplete.
  int32_t BeginOutput();
  // Sends the definitions again when the output continues in another file.
  int32_t ResendDefinitions();
  // Adds a token to the current record. If the token is a record break, sends the record instead. Returns 0
  // or the error.
  int32_t ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);
  // Must be called after the last token. Sends the last record.
  int32_t EndOutput();

  bool HasFailed() const { return error_ != 0; }
  // Reports whether any definitions were left out because they could not be read.
  bool LacksDefinitions() const { return source_.lacksDefinitions; }
  // Reports whether the current record has any tokens that haven't been sent yet.
  bool HasRecord() const { return record_.HasTokens(); }

  // Returns the position of the current record for messages and progress. Returns null if the output may be
  // split, or if no record has been sent yet.
  const tagFLTPOSINFO* GetPosition() const {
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

  InfobaseExportState source_;
  EmbeddedObjectExporter objects_;
  const Walk walk_;
  tagFLTPOSINFO position_;
  RecordContent record_{RecordContent::Kind::kRecord};
  IdSet appliedGroups_;
  bool hasSentDefinitions_ = false;
  // If the output is split while a record is being sent, the rest of the record is written to the next file.
  // So the record must not be discarded.
  bool isSendingRecord_ = false;
  int32_t error_ = 0;
};

}  // namespace framework::infobase
