// The validation database. It contains every name that the sources define, use or link to. The first step of
// a validation collects the names, and the second marks those that are bad. The filter DropLinks reads the
// database to find out which links it must leave out.
#pragma once

#include <array>
#include <deque>
#include <optional>

#include "filters/kit/blocks.h"
#include "validate/base/cross_reference_table.h"
#include "validate/base/reference_target_types.h"
#include "validate/base/whole_data.h"

namespace validate {

// The source documents of a validation. Records are numbered consecutively across all documents.
class Documents {
 public:
  struct Document {
    std::string path;
    uint32_t recordsBefore;
  };

  void Add(std::string path, uint32_t precedingRecordCount) {
    documents_.push_back({std::move(path), precedingRecordCount});
  }
  const std::vector<Document>& GetAll() const { return documents_; }
  // Returns the position of an item that has just been found in the last document. `record` is the number of
  // the current record, or 0 if the item isn't in a record. If the item isn't in a record of this document,
  // the result stands for the document as a whole.
  uint32_t Locate(uint32_t record) const;
  static bool IsRecord(uint32_t place) { return place < kFirstDocument; }
  // Returns the document that contains a position, or null if there is only one document.
  const Document* Find(uint32_t place) const;
  // Returns the length of the path that all documents have in common, including the slash at its end.
  size_t GetSharedFolderLength() const;

 private:
  static constexpr uint32_t kFirstDocument = 1u << 31;

  std::vector<Document> documents_;
};

class BDataTree {
 public:
  BDataTree();

  // Adds a name, or updates its entry. `flags` are values of TFCOUNT. `record` is a position from
  // Documents::Locate, or 0 for none. If the option "DoCounts" is off, only definitions are counted.
  VDBDATAITEM& Add(std::string_view key, TFRC recordClass, uint32_t flags, uint32_t record = 0);
  // Adds a query or a command line. Blanks at its start are ignored.
  void AddLongName(std::string_view key, TFRC recordClass, uint32_t flags, uint32_t record);
  // These functions return null if there is no such name.
  VDBDATAITEM* Retrieve(std::string_view key, TFRC recordClass);
  VDBDATAITEM* RetrieveLongN(std::string_view key, TFRC recordClass);
  // Removes a name and returns its data, or nullopt if there is no such name.
  std::optional<VDBDATAITEM> Remove(std::string_view key, TFRC recordClass);
  // Adds the data to the entry of this name, which is created if necessary.
  void Store(std::string_view key, TFRC recordClass, const VDBDATAITEM& item);

  // Calls `visit` with the CrossReferenceTable::Entry of each name.
  template <typename Visit>
  void ListAll(TFRC recordClass, Visit visit) {
    if (recordClass < tables.size()) tables[recordClass].ForEachName(visit);
  }
  TFRC GetUniqueRCT(Comparison nameComparison);

  WholeData data;
  Documents documents;
  std::string source;    // full path of the first file that was read
  std::string infobase;  // full path of the infobase if an infobase was validated; otherwise empty
  uint32_t locale = 0;   // language of the infobase and its queries
  std::deque<CrossReferenceTable> tables;  // indexed by record class
};

// The record classes (tables of names) for links into one other infobase. They contain the names of
// destinations, queries and objects in that infobase. The index is kOtherJumps, kOtherQueries or
// kOtherObjects. An element is 0 if there are no such links.
using XLinkData = std::array<TFRC, 3>;

// The infobase that a link leads to.
struct LinkTarget {
  template <typename Link>
  explicit LinkTarget(const Link& link) : name(flt::ToStringView(link.locator)), hasId(link.infobaseId) {}
  bool IsInSameInfobase() const { return name.empty() && !hasId; }
  // Returns false if the link contains only the ID of another infobase. An ID isn't enough to find the file.
  bool CanBeChecked() const { return !name.empty() || !hasId; }

  std::string_view name;
  bool hasId;
};

class ChkLksDataTree : public BDataTree {
 public:
  // Returns the record class that contains the names of all objects of an object class, such as "OLE 2".
  // Returns 0 if there is none.
  TFRC RetrieveObjClass(std::string_view className, TFRC family);
  // Like RetrieveObjClass, but creates the record class if necessary.
  TFRC StoreObjClass(std::string_view className, TFRC family);
  static TFRC GetObjClass(const VDBDATAITEM& item) { return static_cast<TFRC>(item.applied); }

  XLinkData RetrieveXLinkData(std::string_view infobaseName);
  // Returns the record class for one kind of link into another infobase, and creates it if necessary.
  // `linkClass` is kOtherJumps, kOtherQueries or kOtherObjects.
  TFRC StoreXLinkData(std::string_view infobaseName, TFRC linkClass);
  static XLinkData GetXLinkData(const VDBDATAITEM& item);

  // These functions return false only if the last validation found that the link is bad. Links that it didn't
  // check are assumed to be valid.
  bool IsValidJumpDest(std::string_view destination, const LinkTarget& target);
  bool IsValidQueryLink(std::string_view query, const LinkTarget& target);
  bool IsValidQueryTFRC(std::string_view query, TFRC recordClass);
};

}  // namespace validate
