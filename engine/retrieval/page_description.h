// The text by which a client says what a page shows:
//
//   [sort,500:[fieldsort,Title,DESC]][include:[hitrecords][heading][kwic,5]][include:[toc,2][heading]]
//
// Each "include" adds records to the page and says what is delivered of them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/retrieval/searched_infobase.h"
#include "engine/retrieval/sort_key.h"

namespace retrieval {

enum IncludedRecords : uint32_t {
  kAllRecords = 0x1,
  kTagged = 0x2,
  kNotTagged = 0x4,
  kHitRecords = 0x8,
  kHitParts = 0x10,         // all records of each partition with hits
  kHitPartHeadings = 0x20,  // the first record of each
  kHitToc = 0x40,           // headings with hits below them
  kToc = 0x80,
  kReconcileNeeded = 0x100,
  kReconciled = 0x200,
  kTocTagged = 0x400,  // records in the selected branches of the contents
};

// What is delivered of a record.
enum class PageDatum {
  kWeight,
  kHitCount,
  kBranch,
  kTag,
  kReconcileNeeded,
  kReconciled,
  kFullHeading,
  kHeading,
  kFullText,
  kField,
  kKeyWords,
  kTocTag,
};

struct DataItem {
  PageDatum datum;
  STAVID field{};             // kField
  uint32_t contextWords = 0;  // kKeyWords: on each side of a hit
};

struct IncludeClause {
  uint32_t records = 0;  // IncludedRecords
  uint32_t depth = 0;    // of kToc and kHitToc
  bool isHighlighted = false;
  std::vector<DataItem> items;

  bool Includes(uint32_t recordKinds) const { return records & recordKinds; }
  bool Delivers(PageDatum datum) const;
};

struct PageDescription {
  std::string text;  // as it was given
  std::vector<IncludeClause> includes;
  bool isSorted = false;  // in the order of the results, or by the fields
  bool hasRelevance = false;
  uint32_t sortCount = 1000;
  std::vector<SortField> sortFields;
  bool hasPartition = false;

  bool Includes(uint32_t recordKinds) const;  // some clause does
  bool NeedsHits() const;                     // which records it shows depends on the query
  bool ShowsHits() const;                     // what it delivers does
};

// An empty text stands for the whole infobase with hits highlighted. Throws TAV_FAILED with what is wrong and
// where.
PageDescription ParsePageDescription(SearchedInfobase& infobase, std::string_view text);

}  // namespace retrieval
