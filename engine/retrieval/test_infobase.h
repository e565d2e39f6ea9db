// For tests: an infobase of a few records in memory, indexed as the index does it.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "common/ascii.h"
#include "common/compressed_id.h"
#include "engine/model/fields.h"
#include "engine/retrieval/searched_infobase.h"
#include "engine/storage/encoding/length_code.h"

namespace retrieval {

class MemoryInfobase final : public SearchedInfobase, private engine::FieldSource, private engine::ParseInfo {
 public:
  static constexpr STAVID kText{1}, kTag{2}, kChapter{100}, kSection{110};

  explicit MemoryInfobase(uint16_t textOptions = engine::kIndexWords | engine::kIndexPositions,
                          const char* language = "tavenu4.dll")
      : language_("", language) {
    AddItem(kText, "\1txt", engine::kSystemFieldClass, engine::kTextType, textOptions);
    AddItem(kTag, "\1tag", engine::kSystemFieldClass, engine::kTextType,
            engine::kIndexWords | engine::kIndexPositions);
  }

  void AddItem(const STAVID& id, const std::string& name, uint16_t itemClass, uint16_t type,
               uint16_t options) {
    items_[id] = {id, name, itemClass, {type, options}};
  }

  // Behind all others. A heading is the text before the first blank.
  void AddRecord(const storage::CTumbler& position, const std::string& text, const STAVID& level = {}) {
    texts_[position] = text;
    if (!IsNone(level)) headings_.push_back({position, level, text.substr(0, text.find(' '))});
    current_ = position;
    engine::ParseSif parser(this, GetParsed());
    parser.newRecord();
    parser.writeRecord({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    lengths_.records.Add(position);
    lengths_.codes.push_back(storage::Log2_53(parser.closeRecord()));
    ++revision;
  }

  static std::string Begin(const STAVID& field) { return Mark(field, 0); }
  static std::string End(const STAVID& field) { return Mark(field, 1); }

  storage::Set gone, visible;
  STAVID partition{};
  uint64_t revision = 1;
  uint32_t textsRead = 0;

  // ---- SearchedInfobase
  engine::ParsedInfobase GetParsed() override {
    return {.language = &language_, .fields = this, .textField = kText, .tagField = kTag};
  }
  std::shared_ptr<engine::FieldSource> GetAllFields() override {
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
  std::vector<STAVID> FindItems(const engine::MatchPattern& name, uint16_t itemClass) override {
    std::vector<STAVID> found;
    for (const auto& [id, item] : items_)
      if (item.itemClass == itemClass &&
          engine::LanguageInfo::StrMatchWithTokens(name.text, common::AsciiLower(item.name)))
        found.push_back(id);
    return found;
  }
  std::optional<STAVID> FindLevel(std::string_view name) override {
    if (name == "Chapter") return kChapter;
    if (name == "Section") return kSection;
    if (name == "Normal Level") return STAVID{};
    return {};
  }
  std::string GetLevelName(const STAVID& level) override { return level == kChapter ? "Chapter" : "Section"; }
  uint32_t GetDepthOfLevel(const STAVID& level) override {
    return level == kChapter ? 1 : level == kSection ? 2 : IsNone(level) ? 3 : 0;
  }
  uint32_t GetMaxLevelDepth() override { return 3; }
  STAVID GetLevelIdAtDepth(uint32_t depth) override {
    return depth == 1 ? kChapter : depth == 2 ? kSection : STAVID{};
  }
  STAVID GetDefaultPartition() override { return partition; }
  std::optional<STAVID> FindHeading(std::string_view path) override {
    for (uint32_t i = 0; i < headings_.size(); ++i)
      if (headings_[i].text == path) return STAVID{i + 1, 7};
    return {};
  }
  bool IsHeading(const STAVID& record) override {
    return record.second == 7 && record.serial - 1 < headings_.size();
  }
  Branch GetBranch(const STAVID& heading) override {
    const Heading& from = headings_[heading.serial - 1];
    for (const Heading& next : headings_)
      if (from.position < next.position && GetDepthOfLevel(next.level) <= GetDepthOfLevel(from.level))
        return {from.position, next.position};
    return {from.position, storage::CTumbler::End()};
  }
  storage::CTumbler GetRangeEnd(const storage::CTumbler& heading) override {
    for (uint32_t i = 0; i < headings_.size(); ++i)
      if (headings_[i].position == heading) return GetBranch({i + 1, 7}).to;
    return storage::CTumbler::End();
  }
  storage::CTumbler FindFirstChild(const storage::CTumbler& record) override {
    const storage::Set below = GetChildren(record, true, nullptr);
    return below.Empty() ? storage::CTumbler() : below.At(0);
  }
  storage::Set GetChildren(const storage::CTumbler& heading, bool all, const storage::Set* within) override {
    storage::Set found;
    storage::CTumbler behind;
    for (const Heading& next : headings_) {
      if (!(heading < next.position) || (!heading.Empty() && !(next.position < GetRangeEnd(heading))))
        continue;
      if (!all && next.position < behind) continue;
      behind = GetRangeEnd(next.position);
      if (!within || within->GetCount(next.position, behind) > 0) found.Add(next.position);
    }
    return found;
  }
  storage::Set GetLevelSet(const STAVID& level) override { return FindHeadings(level, "", nullptr); }
  storage::Set GetHeadingSet(const STAVID& level) override {
    storage::Set found;
    for (const Heading& heading : headings_)
      if (GetDepthOfLevel(heading.level) <= GetDepthOfLevel(level)) found.Add(heading.position);
    return found;
  }
  storage::Set FindHeadings(const STAVID& level, std::string_view path, STAVID* lastLevel) override {
    storage::Set found;
    for (const Heading& heading : headings_)
      if (heading.level == level && (path.empty() || heading.text == path)) found.Add(heading.position);
    if (lastLevel) *lastLevel = level;
    return found;
  }
  SetPtr GetUniverseSet() override { return FieldSetGet(kText); }
  SetPtr GetGoneSet() override { return std::make_shared<const storage::Set>(gone); }
  SetPtr GetUnindexedSet() override { return std::make_shared<const storage::Set>(); }
  SetPtr GetSecuritySet() override {
    return visible.Empty() ? nullptr : std::make_shared<const storage::Set>(visible);
  }
  engine::PackedText ReadPackedText(const storage::CTumbler& record) override {
    ++textsRead;
    const std::string& text = texts_.at(record);
    return {{text.begin(), text.end()}};
  }
  std::shared_ptr<const storage::RecordLengths> GetRecordLengths() override {
    return std::make_shared<const storage::RecordLengths>(std::vector{lengths_});
  }
  storage::SomeLengths GetSomeLengths(const storage::Set& records) override {
    return GetRecordLengths()->GetSome(records);
  }
  SetPtr FieldSetGet(const STAVID& item) override {
    return std::make_shared<const storage::Set>(fieldSets_[item]);
  }
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::Hits want) override {
    return terms_[field][Own(key)].GetSet(want);
  }
  std::optional<uint32_t> CountTerm(const STAVID& field, const TermKey& key) override {
    return static_cast<uint32_t>(terms_[field][Own(key)].records.size());
  }
  HitSetPtr GetTermAmong(const STAVID& field, const TermKey& key, storage::Hits want,
                         const storage::Set& among) override {
    return std::make_shared<const storage::CSmartSet>(Within(*GetTerm(field, key, want), among));
  }
  bool WasAskedFor(const STAVID&, const TermKey&, storage::Hits) override { return false; }
  void ScanTerms(const STAVID& field, const TermKey& from,
                 const std::function<bool(const FoundTerm&)>& visit) override {
    auto& terms = terms_[field];
    for (auto term = terms.lower_bound(Own(from)); term != terms.end(); ++term) {
      if (term->first.index() != from.index()) break;
      if (!visit(Found(*term))) break;
    }
  }
  storage::CSetCache& GetSetCache() override { return cache_; }
  uint64_t GetRevision() override { return revision; }

 private:
  using Key = std::variant<std::string, int32_t, double, std::vector<uint8_t>>;
  struct Heading {
    storage::CTumbler position;
    STAVID level;
    std::string text;
  };
  struct Hits {
    std::map<storage::CTumbler, std::vector<uint32_t>> records;  // positions, as far as they are kept
    bool hasPositions = false;

    HitSetPtr GetSet(storage::Hits want) const {
      want.offsets &= hasPositions;
      storage::Set members;
      storage::CFreqSet frequencies;
      storage::COffsetSet offsets;
      for (const auto& [record, found] : records) {
        members.Add(record);
        frequencies.Append(static_cast<uint32_t>(found.size()));
        if (want.offsets) offsets.Append(found);
      }
      return std::make_shared<const storage::CSmartSet>(
          members, want, want.frequencies ? frequencies : storage::CFreqSet(), offsets);
    }
  };
  using Terms = std::map<Key, Hits>;
  struct Found final : FoundTerm {
    explicit Found(const Terms::value_type& term) : term(term) {}
    TermKey GetKey() const override {
      return std::visit([](const auto& value) { return TermKey(value); }, term.first);
    }
    HitSetPtr GetSet(storage::Hits want) const override { return term.second.GetSet(want); }
    const Terms::value_type& term;
  };

  static Key Own(const TermKey& key) {
    if (const auto* text = std::get_if<std::string_view>(&key)) return std::string(*text);
    if (const auto* bytes = std::get_if<common::Bytes>(&key))
      return std::vector<uint8_t>(bytes->begin(), bytes->end());
    if (const auto* number = std::get_if<int32_t>(&key)) return *number;
    return std::get<double>(key);
  }
  static std::string Mark(const STAVID& field, uint8_t kind) {
    uint8_t id[common::kMaxCompressedId];
    const size_t length = common::Srv_CompressID(id, field) - id;
    return std::string{16, static_cast<char>(kind), static_cast<char>(length)} +
           std::string(reinterpret_cast<char*>(id), length);
  }

  std::optional<engine::FieldDefinition> FindField(const STAVID& id) override {
    const std::optional<Item> item = GetItem(id);
    return item ? std::optional(item->definition) : std::nullopt;
  }
  void Field(const STAVID& field, uint32_t) override { fieldSets_[field].Add(current_); }
  void Add(const STAVID& field, const Key& key, const engine::TextPlace& place, uint32_t flags) {
    Hits& hits = terms_[field][key];
    hits.hasPositions |= (flags & engine::kHasPosition) != 0;
    hits.records[current_].push_back(place.word);
  }
  void Term(common::Bytes key, const engine::TextPlace& place, uint32_t flags, const STAVID* field) override {
    if (flags & engine::kFieldHasTags) return;  // such words are only counted
    Add(field ? *field : kText, std::string(key.begin(), key.end()), place, flags);
  }
  void Long(int32_t value, const engine::TextPlace& place, uint32_t flags, const STAVID& field) override {
    Add(field, value, place, flags);
  }
  void Double(double value, const engine::TextPlace& place, uint32_t flags, const STAVID& field) override {
    Add(field, value, place, flags);
  }

  engine::LanguageInfo language_;
  std::map<STAVID, Item> items_;
  std::map<storage::CTumbler, std::string> texts_;
  std::vector<Heading> headings_;
  storage::CTumbler current_;
  std::map<STAVID, storage::Set> fieldSets_;
  std::map<STAVID, Terms> terms_;
  storage::StoredLengths lengths_;
  storage::CSetCache cache_;
};

}  // namespace retrieval
