/*
 * Keeps a table of entries for each record class, and decides from them whether jumps and query
 * links lead to a valid target. A record class is the index of its table: the constructor makes
 * the fixed tables, and GetUniqueRCT appends more for object classes and linked infobases. The
 * checks read the counts and flags that were stored earlier, and a name without an entry passes as
 * valid. Documents works separately and maps a record number to the document that contains it.
 */
#include "validate/base/cross_reference_database.h"

#include <algorithm>
#include <utility>

namespace validate {
namespace {

// Each occurrence of a query or command line of at least this length is counted, even if the option
// "DoCounts" is off.
constexpr size_t kAlwaysCounted = 128;

// Removes blanks at the start of a query or command line. If nothing is left, returns a single blank.
std::string_view LongKey(std::string_view name) {
  const size_t start = name.find_first_not_of(' ');
  return start == name.npos ? " " : name.substr(start);
}

Comparison ComparisonOf(uint32_t recordClass) {
  const bool isExact = recordClass == kInfobases || (recordClass >= kQueries && recordClass != kDataObjects);
  return isExact ? Comparison::kExact : Comparison::kAsNames;
}

bool IsNotBad(const VDBDATAITEM* item) {
  return !item || !(item->flags & kBad);
}

}  // namespace

// Returns the record itself if the last document has already got one, otherwise a place that
// stands for that document. If the last of three documents has 40 records before it, 41 stays 41,
// but 40 becomes kFirstDocument + 2.
uint32_t Documents::Locate(uint32_t record) const {
  const bool hasRecord = documents_.empty() || record > documents_.back().recordsBefore;
  return hasRecord ? record : kFirstDocument + static_cast<uint32_t>(documents_.size() - 1);
}

// Returns null if there are fewer than two documents.
const Documents::Document* Documents::Find(uint32_t place) const {
  if (documents_.size() < 2) return nullptr;
  if (!IsRecord(place))
    return place - kFirstDocument < documents_.size() ? &documents_[place - kFirstDocument] : nullptr;
  // Finds the last document with fewer than `place` records before it, which requires ascending
  // values. With 0, 10 and 25, record 10 belongs to the first document and record 11 to the
  // second.
  const auto next = std::ranges::lower_bound(documents_, place, {}, &Document::recordsBefore);
  return next == documents_.begin() ? nullptr : &*std::prev(next);
}

size_t Documents::GetSharedFolderLength() const {
  if (documents_.empty()) return 0;
  std::string_view shared = documents_.front().path;
  for (const Document& document : documents_)
    shared = shared.substr(0, std::ranges::mismatch(shared, document.path).in1 - shared.begin());
  // The common start may end within a name: "/a/book1" and "/a/book2" share "/a/book", which is
  // cut after the last slash and gives 3. Without a slash, npos + 1 wraps around to 0.
  return shared.rfind('/') + 1;
}

BDataTree::BDataTree() {
  while (tables.size() < kFirstAssignedClass) tables.emplace_back(ComparisonOf(tables.size()));
}

// Throws std::out_of_range if the record class has no table.
VDBDATAITEM& BDataTree::Add(std::string_view key, TFRC recordClass, uint32_t flags, uint32_t record) {
  VDBDATAITEM& item = tables.at(recordClass).Get(key);
  const bool isDefinition = (flags & (kDefined | kImplicit)) == kDefined;
  // Must be read before IncCount, because the comparison below detects a new definition by the
  // increase.
  const uint32_t earlierDefinitions = item.defined;
  // With counting off, a repeated reference is skipped once the entry has all of its flags, but
  // explicit definitions are still counted.
  if (data.doCounts || isDefinition || (item.flags & flags) != flags) item.IncCount(flags);
  const bool isNewDefinition = item.defined > earlierDefinitions;
  if (record) item.AddRecord(record, isNewDefinition ? earlierDefinitions : VDBDATAITEM::kMaxRecords);
  return item;
}

// The length is measured without the leading blanks: a key of 130 characters that starts with
// three blanks has 127 left and goes through Add.
void BDataTree::AddLongName(std::string_view key, TFRC recordClass, uint32_t flags, uint32_t record) {
  key = LongKey(key);
  if (key.size() < kAlwaysCounted) {
    Add(key, recordClass, flags, record);
    return;
  }
  VDBDATAITEM& item = tables.at(recordClass).Get(key);
  item.IncCount(flags);
  if (record) item.AddRecord(record);
}

// Unlike Add, accepts a record class without a table and returns null.
VDBDATAITEM* BDataTree::Retrieve(std::string_view key, TFRC recordClass) {
  return recordClass < tables.size() ? tables[recordClass].Find(key) : nullptr;
}

VDBDATAITEM* BDataTree::RetrieveLongN(std::string_view key, TFRC recordClass) {
  return Retrieve(LongKey(key), recordClass);
}

// Moves the contents out, but leaves the key in the table with an empty item.
std::optional<VDBDATAITEM> BDataTree::Remove(std::string_view key, TFRC recordClass) {
  VDBDATAITEM* item = Retrieve(key, recordClass);
  return item ? std::optional(std::exchange(*item, {})) : std::nullopt;
}

void BDataTree::Store(std::string_view key, TFRC recordClass, const VDBDATAITEM& item) {
  tables.at(recordClass).Get(key).Merge(item);
}

TFRC BDataTree::GetUniqueRCT(Comparison nameComparison) {
  tables.emplace_back(nameComparison);
  return static_cast<TFRC>(tables.size() - 1);
}

// In the tables of object classes and infobases, the entries have no counts. Instead, the members `applied`,
// `defined` and `referenced` contain the record classes that belong to the entry.

TFRC ChkLksDataTree::RetrieveObjClass(std::string_view className, TFRC family) {
  const VDBDATAITEM* item = Retrieve(className, family);
  return item ? GetObjClass(*item) : TFRC{};
}

// Class 0 means that none is assigned yet. That works because assigned classes start at
// kFirstAssignedClass.
TFRC ChkLksDataTree::StoreObjClass(std::string_view className, TFRC family) {
  if (const TFRC known = RetrieveObjClass(className, family)) return known;
  const TFRC assigned = GetUniqueRCT(Comparison::kAsNames);
  Store(className, family, {.applied = assigned, .flags = kProvided});
  return assigned;
}

XLinkData ChkLksDataTree::GetXLinkData(const VDBDATAITEM& item) {
  return {TFRC{item.applied}, TFRC{item.defined}, TFRC{item.referenced}};
}

XLinkData ChkLksDataTree::RetrieveXLinkData(std::string_view infobaseName) {
  const VDBDATAITEM* item = Retrieve(infobaseName, kInfobases);
  return item ? GetXLinkData(*item) : XLinkData{};
}

TFRC ChkLksDataTree::StoreXLinkData(std::string_view infobaseName, TFRC linkClass) {
  if (const TFRC known = RetrieveXLinkData(infobaseName).at(linkClass)) return known;
  XLinkData added{};
  added[linkClass] = GetUniqueRCT(linkClass == kOtherQueries ? Comparison::kExact : Comparison::kAsNames);
  // The values are in the order in which GetXLinkData reads them. Just the one for `linkClass` is
  // set, and the other two are 0.
  Store(infobaseName, kInfobases, {added[0], added[1], added[2], kProvided});
  return added[linkClass];
}

// In another infobase, a destination is invalid if it is marked as bad. In the same infobase, it
// is invalid if it has an entry without a definition, for example because it was only referenced.
bool ChkLksDataTree::IsValidJumpDest(std::string_view destination, const LinkTarget& target) {
  if (!target.CanBeChecked()) return true;
  if (!target.IsInSameInfobase())
    return IsNotBad(Retrieve(destination, RetrieveXLinkData(target.name)[kOtherJumps]));
  const VDBDATAITEM* item = Retrieve(destination, kDestinations);
  return !item || item->defined > 0;
}

bool ChkLksDataTree::IsValidQueryLink(std::string_view query, const LinkTarget& target) {
  return !target.CanBeChecked() ||
         IsValidQueryTFRC(
             query, target.IsInSameInfobase() ? kQueries : RetrieveXLinkData(target.name)[kOtherQueries]);
}

// Uses the same shortened key as AddLongName, so leading blanks in a link make no difference.
bool ChkLksDataTree::IsValidQueryTFRC(std::string_view query, TFRC recordClass) {
  return IsNotBad(RetrieveLongN(query, recordClass));
}

}  // namespace validate
