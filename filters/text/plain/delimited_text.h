// Converts lines with delimited values, such as "a,b,c", to tables. The reader converts a whole text file.
// The chain filter is for flat files, which are text files with markup. It converts the parts that are marked
// with the code UX.
#pragma once

#include "filters/kit/filter.h"

namespace plain {

struct Delimiter {
  explicit Delimiter(const tagFLTOPTREAD* options);

  char character = '\t';
  size_t minCount = 1;  // if the delimiter is a blank: how many consecutive blanks are needed to separate two
                        // cells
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
