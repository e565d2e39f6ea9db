// The infobase reader as a From filter.
#pragma once

#include <memory>
#include <optional>

#include "filters/framework/reader/reader.h"
#include "filters/kit/entry_points.h"

namespace framework::infobase {

class InfobaseReader : public flt::CFromFilter {
 public:
  // Reads whole infobases by their names.
  explicit InfobaseReader(const flt::FilterStartInfo& start);
  // Is given the tokens of an infobase that its caller has open. Throws when the user may not export that.
  InfobaseReader(const flt::FilterStartInfo& start, tagTAV* infobase);

  int32_t Parse(const std::string& path) override;
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override;
  int32_t Request(FLTREQUEST request, void* data, uintptr_t number) override;

  // The context of both is this. The first answers 0 to go on, or the error; the second as the manager
  // expects.
  static int FrTavTxrWrite(void* reader, uint32_t token, uintptr_t a, uintptr_t b);
  static int ProcessManagerToken(void* reader, uint32_t token, uintptr_t a, uintptr_t b);

 protected:
  // Of an infobase that is open and may be exported. It may `Fail`.
  virtual int32_t SendRecords(tagTAV* infobase, const std::string& path);
  // Makes the reader; throws when the user may not export.
  void Attach(tagTAV* infobase, Reader::Walk walk);

  Host host_;

 private:
  std::string GetPassPhrase() const;

  ReaderOptions options_;
  std::optional<Reader> reader_;
};

// Sends the words of an infobase's index as one record, a line each.
class TermsReader : public InfobaseReader {
 public:
  explicit TermsReader(const flt::FilterStartInfo& start) : InfobaseReader(start) {}

  int32_t Request(FLTREQUEST, void*, uintptr_t) override { return TFERR_NOT_HANDLED; }

 private:
  int32_t SendRecords(tagTAV* infobase, const std::string& path) override;
};

ISMYFILE IsInfobase(const flt::FileCall& call);

}  // namespace framework::infobase
