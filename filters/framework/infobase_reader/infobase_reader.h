// The From filter (import filter) that reads infobases.
#pragma once

#include <memory>
#include <optional>

#include "filters/framework/infobase_reader/record_exporter.h"
#include "filters/kit/entry_point_macros.h"

namespace framework::infobase {

class InfobaseReader : public flt::CFromFilter {
 public:
  // Creates a filter that reads infobases from files.
  explicit InfobaseReader(const flt::FilterStartInfo& start);
  // Creates a filter for an infobase that the caller has opened. The caller passes the tokens of the records
  // to one of the two procedures below. Throws an exception if the user may not export the infobase.
  InfobaseReader(const flt::FilterStartInfo& start, tagTAV* infobase);

  int32_t Parse(const std::string& path) override;
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override;
  int32_t Request(FLTREQUEST request, void* data, uintptr_t number) override;

  // Procedures to which the caller passes tokens. `reader` is the `InfobaseReader`. `FrTavTxrWrite` returns 0
  // or an error. `ProcessManagerToken` returns 1 on success and 0 after an error, as the manager expects from
  // a TXRPROC.
  static int FrTavTxrWrite(void* reader, uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);
  static int ProcessManagerToken(void* reader, uint32_t token, uintptr_t firstArgument,
                                 uintptr_t secondArgument);

 protected:
  // Sends the records of an infobase that has been opened for `Parse`. Returns 0 or an error code, or throws
  // an exception (`flt::Fail`).
  virtual int32_t SendRecords(tagTAV* infobase, const std::string& path);
  // Creates the `RecordExporter` for an infobase. Throws an exception if the user may not export the
  // infobase.
  void Attach(tagTAV* infobase, RecordExporter::Walk recordWalk);

  FilterErrorLogger host_;

 private:
  std::string GetPassPhrase() const;

  ReaderOptions options_;
  std::optional<RecordExporter> reader_;
};

// A filter that reads the list of all words in an infobase. It sends them as a single record with one word
// per line.
class TermsReader : public InfobaseReader {
 public:
  explicit TermsReader(const flt::FilterStartInfo& start) : InfobaseReader(start) {}

  int32_t Request(FLTREQUEST, void*, uintptr_t) override { return TFERR_NOT_HANDLED; }

 private:
  int32_t SendRecords(tagTAV* infobase, const std::string& path) override;
};

ISMYFILE IsInfobase(const flt::FileCall& call);

}  // namespace framework::infobase
