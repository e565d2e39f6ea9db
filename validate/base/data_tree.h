// The validation database: every name that the sources define, apply or link to. One step fills it, the next
// marks what is bad, and DropLinks asks it.
#pragma once

#include <array>
#include <deque>
#include <optional>

#include "filters/kit/blocks.h"
#include "validate/base/name_table.h"
#include "validate/base/record_class.h"
#include "validate/base/whole_data.h"

namespace validate {

// The sources, when there are several. Records are counted over all of them.
class Documents {
 public:
  struct Document {
    std::string path;
    uint32_t recordsBefore;
  };

  void Add(std::string path, uint32_t recordsBefore) {
    documents_.push_back({std::move(path), recordsBefore});
  }
  const std::vector<Document>& GetAll() const { return documents_; }
  // The place of what stands in the last document: the record, or the document when that does not have it.
  uint32_t Locate(uint32_t record) const;
  static bool IsRecord(uint32_t place) { return place < kFirstDocument; }
  // Null when there is only one.
  const Document* Find(uint32_t place) const;
  // The length of the folder that they share, with its slash.
  size_t GetSharedFolderLength() const;

 private:
  static constexpr uint32_t kFirstDocument = 1u << 31;

  std::vector<Document> documents_;
};

class BDataTree {
 public:
  BDataTree();

  // `record` may be any place of Documents; 0 is none. Without "DoCounts" only definitions are counted, and
  // no records kept.
  VDBDATAITEM& Add(std::string_view key, TFRC recordClass, uint32_t flags, uint32_t record = 0);
  // For queries and command lines, whose leading blanks do not count.
  void AddLongName(std::string_view key, TFRC recordClass, uint32_t flags, uint32_t record);
  // Null when there is none.
  VDBDATAITEM* Retrieve(std::string_view key, TFRC recordClass);
  VDBDATAITEM* RetrieveLongN(std::string_view key, TFRC recordClass);
  // What the entry held; none when there was none.
  std::optional<VDBDATAITEM> Remove(std::string_view key, TFRC recordClass);
  // Adds to what the entry holds.
  void Store(std::string_view key, TFRC recordClass, const VDBDATAITEM& item);

  // `visit` gets each NameTable::Entry.
  template <typename Visit>
  void ListAll(TFRC recordClass, Visit visit) {
    if (recordClass < tables.size()) tables[recordClass].ForEach(visit);
  }
  TFRC GetUniqueRCT(Comparison comparison);

  WholeData data;
  Documents documents;
  std::string source;            // the whole path of the first file that was read
  std::string infobase;          // the same, when an infobase was validated
  uint32_t locale = 0;           // of that infobase, in which its queries are written
  std::deque<NameTable> tables;  // by record class
};

// The record classes of what links name in one infobase, by kOtherJumps to kOtherObjects. 0 is none.
using XLinkData = std::array<TFRC, 3>;

// The infobase that a link leads to.
struct LinkTarget {
  template <typename Link>
  explicit LinkTarget(const Link& link) : name(flt::ToStringView(link.locator)), hasId(link.infobaseId) {}
  bool IsOwn() const { return name.empty() && !hasId; }
  // An ID alone does not tell where to look.
  bool CanBeChecked() const { return !name.empty() || !hasId; }

  std::string_view name;
  bool hasId;
};

class ChkLksDataTree : public BDataTree {
 public:
  // The record class of a class of objects; 0 when it has none.
  TFRC RetrieveObjClass(std::string_view className, TFRC family);
  // The same, which is made when it is missing.
  TFRC StoreObjClass(std::string_view className, TFRC family);
  static TFRC GetObjClass(const VDBDATAITEM& item) { return static_cast<TFRC>(item.applied); }

  XLinkData RetrieveXLinkData(std::string_view infobaseName);
  // The record class of one kind of link into an infobase, which is made when it is missing.
  TFRC StoreXLinkData(std::string_view infobaseName, TFRC kind);
  static XLinkData GetXLinkData(const VDBDATAITEM& item);

  // False only for what is known to be bad.
  bool IsValidJumpDest(std::string_view destination, const LinkTarget& target);
  bool IsValidQueryLink(std::string_view query, const LinkTarget& target);
  bool IsValidQueryTFRC(std::string_view query, TFRC recordClass);
};

}  // namespace validate
