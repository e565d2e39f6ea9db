// Some records by what stands in their texts now, whatever the index knows of them.
#pragma once

#include <map>

#include "engine/retrieval/some_records.h"
#include "engine/retrieval/term_node.h"

namespace retrieval {

// The words and values of texts, as an index would tell them.
class ParsedTerms final : private engine::ParseInfo {
 public:
  // Adds the text of a record that lies behind all that were added before. Returns its length in words.
  uint32_t Add(const engine::ParsedInfobase& infobase, const storage::CTumbler& record, common::Bytes text);

  SetPtr GetHolders(const STAVID& item) const;
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::Hits want) const;
  void Scan(const STAVID& field, const TermKey& from,
            const std::function<bool(const SearchedInfobase::FoundTerm&)>& visit) const;

 private:
  struct Places {
    std::map<storage::CTumbler, std::vector<uint32_t>> records;
    bool areKept = false;  // the index would have them too

    HitSetPtr GetSet(storage::Hits want) const;
  };
  struct IsBefore {
    bool operator()(const OwnedKey& a, const OwnedKey& b) const {
      return a.index() == b.index() ? Less(View(a), View(b)) : a.index() < b.index();
    }
  };
  using Terms = std::map<OwnedKey, Places, IsBefore>;
  struct Found;

  void Field(const STAVID& field, uint32_t word) override;
  void Term(common::Bytes key, const engine::TextPlace& place, uint32_t flags, const STAVID* field) override;
  void Long(int32_t value, const engine::TextPlace& place, uint32_t flags, const STAVID& field) override;
  void Double(double value, const engine::TextPlace& place, uint32_t flags, const STAVID& field) override;
  void Take(const STAVID& field, const OwnedKey& key, const engine::TextPlace& place, uint32_t flags);

  STAVID textField_{};
  storage::CTumbler record_;
  std::map<STAVID, storage::Set> holders_;
  std::map<STAVID, Terms> terms_;
};

class RewrittenRecords final : public SomeRecords {
 public:
  // Both outlive this.
  RewrittenRecords(SearchedInfobase& infobase, const storage::Set& records) : SomeRecords(infobase, records) {
    for (storage::SetCursor at(records); !at.AtEnd(); at.Next())
      terms_.Add(infobase.GetParsed(), at.Position(), infobase.ReadText(at.Position()));
  }

  SetPtr FieldSetGet(const STAVID& item) override { return terms_.GetHolders(item); }
  HitSetPtr GetTerm(const STAVID& field, const TermKey& key, storage::Hits want) override {
    return terms_.GetTerm(field, key, want);
  }
  HitSetPtr GetTermAmong(const STAVID& field, const TermKey& key, storage::Hits want,
                         const storage::Set& among) override {
    return std::make_shared<const storage::CSmartSet>(Within(*GetTerm(field, key, want), among));
  }
  void ScanTerms(const STAVID& field, const TermKey& from,
                 const std::function<bool(const FoundTerm&)>& visit) override {
    terms_.Scan(field, from, visit);
  }

 private:
  ParsedTerms terms_;
};

}  // namespace retrieval
