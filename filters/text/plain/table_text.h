// Lines of values with a delimiter between them, as tables: a whole file of them, or those that a flat file
// hands to the chain filter with its code UX.
#pragma once

#include "filters/kit/filter.h"

namespace plain {

struct Delimiter {
  explicit Delimiter(const tagFLTOPTREAD* options);

  char character = '\t';
  size_t minCount = 1;  // of blanks in a row
  bool mergesRepeated = false;
};

// A long table becomes several records, each with a table of the same columns, so that each opens and changes
// at once.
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
  // Of each table in the file.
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
