// For tests: a small infobase in memory, which finds the same terms as a real index.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "common/ascii_case.h"
#include "common/unique_id_compression.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/retrieval/text_parsing_query_backend.h"
#include "engine/storage/encoding/record_length_code.h"

namespace retrieval {

// Parses each record as soon as it is added and answers term queries from the result. Fields must
// therefore be added before the records that use them. Headings are kept in a list in record
// order, from which all branches and children are calculated on request.
class MemoryInfobase final : public QueryBackend, private engine::FieldSource {
 public:
  // The last two are levels, not fields. Records without a level are below both.
  static constexpr STAVID kText{1}, kTag{2}, kChapter{100}, kSection{110};

  explicit MemoryInfobase(uint16_t textOptions = engine::kIndexWords | engine::kIndexPositions,
                          const char* language = "tavenu4.dll")
      : language_("", language) {
    AddItem(kText, "\1txt", engine::kSystemFieldClass, engine::kTextType, textOptions);
    AddItem(kTag, "\1tag", engine::kSystemFieldClass, engine::kTextType,
            engine::kIndexWords | engine::kIndexPositions);
  }

  // Replaces an item that has the same ID. Records that were added before aren't parsed again.
  void AddItem(const STAVID& id, const std::string& name, uint16_t itemClass, uint16_t type,
               uint16_t options) {
    items_[id] = {id, name, itemClass, {type, options}};
  }

  // Adds a record after all others. If it has a level, its heading is the text before the first blank.
  void AddRecord(const storage::CTumbler& position, const std::string& text, const STAVID& level = {}) {
    texts_[position] = text;
    // Without a blank, find returns npos and the whole text becomes the heading.
    if (!IsNone(level)) headings_.push_back({position, level, text.substr(0, text.find(' '))});
    const common::Bytes bytes{reinterpret_cast<const uint8_t*>(text.data()), text.size()};
    // The lengths are matched to the records by their order, so each record needs exactly one
    // code, added in the same order.
    lengths_.records.Add(position);
    lengths_.codes.push_back(storage::Log2_53(terms_.Add(GetParserContext(), position, bytes)));
    ++revision;
  }

  static std::string MakeBeginTag(const STAVID& field) { return MakeTag(field, 0); }
  static std::string MakeEndTag(const STAVID& field) { return MakeTag(field, 1); }

  // If `visibleRecords` is empty, GetSecuritySet returns null instead of an empty set.
  storage::Set deletedRecords, visibleRecords;
  STAVID partition{};
  uint64_t revision = 1;
  // Counts the calls of ReadPackedText, so that tests can check how many texts a query has read.
  uint32_t textReadCount = 0;

  // ---- QueryBackend
  engine::ParsedInfobase GetParserContext() override {
    // The context points to members of this object and must not outlive it.
    return {.language = &language_, .fields = this, .textField = kText, .tagField = kTag};
  }
  std::shared_ptr<engine::FieldSource> GetAllFields() override {
    // This pointer shares ownership of nothing. It never deletes the infobase and doesn't keep it
    // alive either.
    return {std::shared_ptr<void>(), static_cast<engine::FieldSource*>(this)};
  }
  std::optional<Item> GetItem(const STAVID& id) override {
    const auto found = items_.find(id);
    return found == items_.end() ? std::nullopt : std::optional(found->second);
  }
  std::optional<Item> FindItem(std::string_view name, uint16_t itemClass) override {
    for (const auto& [id, item] : items_)
      if (item.name == name && item.itemClass == itemClass) return item;
    return {};
  }
  // Only the item's name is converted to lower case here. The pattern is used as it is.
  std::vector<STAVID> FindItems(const engine::MatchPattern& name, uint16_t itemClass) override {
    std::vector<STAVID> found;
    for (const auto& [id, item] : items_)
      if (item.itemClass == itemClass &&
          engine::LanguageInfo::StrMatchWithTokens(name.text, common::ToAsciiLower(item.name)))
        found.push_back(id);
    return found;
  }
  std::optional<STAVID> FindLevel(std::string_view name) override {
    if (name == "Chapter") return kChapter;
    if (name == "Section") return kSection;
    // This is a found level with an empty ID, unlike the result for an unknown name, which has no
    // value at all.
    if (name == "Normal Level") return STAVID{};
    return {};
  }
  std::string GetLevelName(const STAVID& level) override { return level == kChapter ? "Chapter" : "Section"; }
  // A smaller number is a higher level. Records without a level have depth 3, and an unknown level
  // has 0.
  uint32_t GetDepthOfLevel(const STAVID& level) override {
    return level == kChapter ? 1 : level == kSection ? 2 : IsNone(level) ? 3 : 0;
  }
  uint32_t GetMaxLevelDepth() override { return 3; }
  STAVID GetLevelIdAtDepth(uint32_t depth) override {
    return depth == 1 ? kChapter : depth == 2 ? kSection : STAVID{};
  }
  STAVID GetDefaultPartition() override { return partition; }
  // The ID of a heading is its index in `headings_` plus 1, with 7 as the second part. If several
  // headings have the same text, the first is returned.
  std::optional<STAVID> FindHeading(std::string_view path) override {
    for (uint32_t i = 0; i < headings_.size(); ++i)
      if (headings_[i].text == path) return STAVID{i + 1, 7};
    return {};
  }
  bool IsHeading(const STAVID& record) override {
    // A serial number of 0 becomes a huge number when 1 is subtracted, so it fails this test too.
    return record.second == 7 && record.serial - 1 < headings_.size();
  }
  // The branch ends at the next heading of the same or a higher level. With chapters at records 1
  // and 5 and a section at 2, both the first chapter and the section end at 5. The ID must belong
  // to an existing heading, because it isn't checked.
  Branch GetBranch(const STAVID& heading) override {
    const Heading& from = headings_[heading.serial - 1];
    for (const Heading& next : headings_)
      if (from.position < next.position && GetDepthOfLevel(next.level) <= GetDepthOfLevel(from.level))
        return {from.position, next.position};
    return {from.position, storage::CTumbler::AfterAllRecords()};
  }
  // A position without a heading is treated as if its branch reached to the end of the infobase.
  storage::CTumbler GetBranchEnd(const storage::CTumbler& heading) override {
    for (uint32_t i = 0; i < headings_.size(); ++i)
      if (headings_[i].position == heading) return GetBranch({i + 1, 7}).to;
    return storage::CTumbler::AfterAllRecords();
  }
  // Descendants can be included because the first heading in the branch is the same either way.
  // The result is empty if there is none.
  storage::CTumbler FindFirstChild(const storage::CTumbler& record) override {
    const storage::Set below = GetChildren(record, true, nullptr);
    return below.Empty() ? storage::CTumbler() : below.At(0);
  }
  // An empty `heading` stands for the whole infobase. With a filter, only headings whose branch
  // contains at least one of its records are returned.
  storage::Set GetChildren(const storage::CTumbler& heading, bool includeDescendants,
                           const storage::Set* filter) override {
    storage::Set found;
    storage::CTumbler behind;
    for (const Heading& next : headings_) {
      if (!(heading < next.position) || (!heading.Empty() && !(next.position < GetBranchEnd(heading))))
        continue;
      // `behind` is the end of the last child's branch, so headings before it are deeper
      // descendants. With chapters at 1 and 5 and a section at 2, the chapter at 1 sets it to 5
      // and the section is left out.
      if (!includeDescendants && next.position < behind) continue;
      // This is set even if the filter then rejects the heading, so that its descendants aren't
      // returned in its place.
      behind = GetBranchEnd(next.position);
      if (!filter || filter->GetCount(next.position, behind) > 0) found.Add(next.position);
    }
    return found;
  }
  storage::Set GetHeadingsOfLevel(const STAVID& level) override { return FindHeadings(level, "", nullptr); }
  storage::Set GetHeadingsDownToLevel(const STAVID& level) override {
    storage::Set found;
    for (const Heading& heading : headings_)
      if (GetDepthOfLevel(heading.level) <= GetDepthOfLevel(level)) found.Add(heading.position);
    return found;
  }
  // An empty path matches every heading of the level. `lastLevel` is set even if no heading is
  // found.
  storage::Set FindHeadings(const STAVID& level, std::string_view path, STAVID* lastLevel) override {
    storage::Set found;
    for (const Heading& heading : headings_)
      if (heading.level == level && (path.empty() || heading.text == path)) found.Add(heading.position);
    if (lastLevel) *lastLevel = level;
    return found;
  }
  SetPtr GetUniverseSet() override { return FieldSetGet(kText); }
  SetPtr GetDeletedRecords() override { return std::make_shared<const storage::Set>(deletedRecords); }
  // Always empty, because AddRecord indexes each record immediately.
  SetPtr GetUnindexedRecords() override { return std::make_shared<const storage::Set>(); }
  SetPtr GetSecuritySet() override {
    return visibleRecords.Empty() ? nullptr : std::make_shared<const storage::Set>(visibleRecords);
  }
  engine::PackedText ReadPackedText(const storage::CTumbler& record) override {
    ++textReadCount;
    // Throws std::out_of_range if the record was never added.
    const std::string& text = texts_.at(record);
    return {{text.begin(), text.end()}};
  }
  std::shared_ptr<const storage::RecordLengths> GetRecordLengths() override {
    // Returns a copy, which records added later don't change.
    return std::make_shared<const storage::RecordLengths>(std::vector{lengths_});
  }
  storage::SelectedLengths GetSelectedLengths(const storage::Set& records) override {
    return GetRecordLengths()->GetSelectedLengths(records);
  }
  SetPtr FieldSetGet(const STAVID& item) override { return terms_.GetRecordsWithItem(item); }
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) override {
    return terms_.GetTerm(field, key, hitsToLoad);
  }
  std::optional<uint32_t> CountTerm(const STAVID& field, const TermKey& key) override {
    return GetTerm(field, key, {})->GetCount();
  }
  HitSetPtr GetTermHitsInRecords(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad,
                                 const storage::Set& records) override {
    return std::make_shared<const storage::CSmartSet>(Intersect(*GetTerm(field, key, hitsToLoad), records));
  }
  // No requests are remembered here, so each one counts as the first.
  bool WasTermRequestedBefore(const STAVID&, const TermKey&, storage::HitData) override { return false; }
  void ScanTerms(const STAVID& field, const TermKey& firstKey,
                 const std::function<bool(const FoundTerm&)>& visit) override {
    terms_.Scan(field, firstKey, visit);
  }
  storage::CSetCache& GetSetCache() override { return cache_; }
  uint64_t GetRevision() override { return revision; }

 private:
  struct Heading {
    storage::CTumbler position;
    STAVID level;
    std::string text;
  };

  // A tag consists of the byte 16, the kind, the length of the compressed ID and the ID itself.
  // The kind of a begin tag is a zero byte, so tags must be handled as std::string and not as C
  // strings.
  static std::string MakeTag(const STAVID& field, uint8_t kind) {
    uint8_t id[common::kMaxCompressedId];
    const size_t length = common::Srv_CompressID(id, field) - id;
    return std::string{16, static_cast<char>(kind), static_cast<char>(length)} +
           std::string(reinterpret_cast<char*>(id), length);
  }

  std::optional<engine::FieldDefinition> FindField(const STAVID& id) override {
    const std::optional<Item> item = GetItem(id);
    return item ? std::optional(item->definition) : std::nullopt;
  }

  engine::LanguageInfo language_;
  std::map<STAVID, Item> items_;
  std::map<storage::CTumbler, std::string> texts_;
  // The IDs of headings are derived from their index, so entries must not be removed or reordered.
  std::vector<Heading> headings_;
  ParsedTerms terms_;
  storage::StoredLengths lengths_;
  storage::CSetCache cache_;
};

}  // namespace retrieval
