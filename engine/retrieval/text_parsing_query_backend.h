// Searches some records by parsing their current texts, instead of using the index.
#pragma once

#include <map>

#include "engine/retrieval/record_subset_query_backend.h"
#include "engine/retrieval/term_node.h"

namespace retrieval {

// Collects the words and values of texts in memory, in the same way as an index.
class ParsedTerms final : private engine::ParseInfo {
 public:
  // Adds the text of a record. Records must be added in the order of their positions. Returns the length of
  // the record in words.
  uint32_t Add(const engine::ParsedInfobase& infobase, const storage::CTumbler& record, common::Bytes text);

  SetPtr GetRecordsWithItem(const STAVID& item) const;
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) const;
  void Scan(const STAVID& field, const TermKey& firstKey,
            const std::function<bool(const QueryBackend::FoundTerm&)>& visitTerm) const;

 private:
  struct TermPositions {
    std::map<storage::CTumbler, std::vector<uint32_t>> records;
    bool areIndexed = false;  // whether an index would store the positions of this term

    HitSetPtr GetSet(storage::HitData hitsToLoad) const;
  };
  struct IsBefore {
    bool operator()(const OwnedKey& a, const OwnedKey& b) const {
      return a.index() == b.index() ? IsLess(GetKeyView(a), GetKeyView(b)) : a.index() < b.index();
    }
  };
  using Terms = std::map<OwnedKey, TermPositions, IsBefore>;
  struct Found;

  void Field(const STAVID& field, uint32_t word) override;
  void Term(common::Bytes key, const engine::TextPosition& position, uint32_t flags,
            const STAVID* field) override;
  void Long(int32_t value, const engine::TextPosition& position, uint32_t flags,
            const STAVID& field) override;
  void Double(double value, const engine::TextPosition& position, uint32_t flags,
              const STAVID& field) override;
  void AddTerm(const STAVID& field, const OwnedKey& key, const engine::TextPosition& position,
               uint32_t flags);

  STAVID textField_{};
  storage::CTumbler record_;
  std::map<STAVID, storage::Set> recordsByItem_;
  std::map<STAVID, Terms> terms_;
};

class TextParsingQueryBackend final : public RecordSubsetQueryBackend {
 public:
  // The infobase and the set must outlive this object.
  TextParsingQueryBackend(QueryBackend& infobase, const storage::Set& records)
      : RecordSubsetQueryBackend(infobase, records) {
    for (storage::SetCursor at(records); !at.AtEnd(); at.Next())
      terms_.Add(infobase.GetParserContext(), at.Position(), infobase.ReadText(at.Position()));
  }

  SetPtr FieldSetGet(const STAVID& item) override { return terms_.GetRecordsWithItem(item); }
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad) override {
    return terms_.GetTerm(field, key, hitsToLoad);
  }
  HitSetPtr GetTermHitsInRecords(const STAVID& field, const TermKey& key, storage::HitData hitsToLoad,
                                 const storage::Set& records) override {
    return std::make_shared<const storage::CSmartSet>(Intersect(*GetTerm(field, key, hitsToLoad), records));
  }
  void ScanTerms(const STAVID& field, const TermKey& firstKey,
                 const std::function<bool(const FoundTerm&)>& visit) override {
    terms_.Scan(field, firstKey, visit);
  }

 private:
  ParsedTerms terms_;
};

}  // namespace retrieval
