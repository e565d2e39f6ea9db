// Converts lines with delimited values to tables. The lines can be a whole text file, or a part of a flat
// file that is passed to the chain filter with the code UX.
#pragma once

#include "filters/kit/filter.h"

namespace plain {

struct Delimiter {
  explicit Delimiter(const tagFLTOPTREAD* options);

  char character = '\t';
  size_t minCount = 1;  // number of consecutive blanks that count as a delimiter
  bool mergesRepeated = false;
};

// A long table is divided into several records, so that each of them can be opened and edited quickly. Each
// record contains a table with the same columns.
class FromTableText final : public flt::CFromFilter {
 public:
  static constexpr uint32_t kMode = FLTMODE_STREAM;
  static constexpr uint32_t kMaxRows = 1000;
  explicit FromTableText(const flt::FilterStartInfo& start) : CFromFilter(start), delimiter_(start.options) {}

  int32_t ParseStream(uikit::IZRStream& stream) override;
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override;

 private:
  struct Size {
    uint32_t rows = 1;
    uint32_t columns = 1;
  };
  // Returns the size of each table in the file.
  std::vector<Size> MeasureTables(uikit::IZRStream& stream);

  const Delimiter delimiter_;
  tagFLTPOSINFO position_;
};

class TableTextChain final : public flt::ChainFilter {
 public:
  explicit TableTextChain(const flt::FilterStartInfo& start);
  int32_t WriteCode(const flt::Code& code) override;

 private:
  const Delimiter delimiter_;
  std::string displayName_;
};

}  // namespace plain
