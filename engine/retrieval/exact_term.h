// One word, phrase or value.
#pragma once

#include <sstream>

#include "engine/retrieval/term_node.h"

namespace retrieval {

class ExactTerm final : public TermNode {
 public:
  explicit ExactTerm(OwnedKey key) : key_(std::move(key)) {}

  bool Accepts(const TermKey& key) const override {
    const TermKey own = View(key_);
    return key.index() == own.index() && !Less(key, own) && !Less(own, key);
  }
  HitSetPtr LookUp(const Evaluation& evaluation, const STAVID& field, storage::Hits want) const override {
    return evaluation.infobase.GetTerm(field, View(key_), want);
  }

 protected:
  std::optional<uint32_t> CountRecords(const Evaluation& evaluation) const override {
    return item.places == Places::kTexts ? std::nullopt : evaluation.infobase.CountTerm(item.id, View(key_));
  }
  bool WasAskedFor(const Evaluation& evaluation) const override {
    return evaluation.infobase.WasAskedFor(item.id, View(key_), GetHits());
  }
  HitSetPtr LookUpAmong(const Evaluation& evaluation, const storage::Set& among) const override {
    return evaluation.infobase.GetTermAmong(item.id, View(key_), GetHits(), among);
  }
  void Describe(common::ByteWriter& out) const override { Append(out, View(key_)); }
  std::optional<std::vector<std::string>> GetWords() const override {
    std::vector<std::string> words;
    std::istringstream all(text);
    for (std::string word; all >> word;) words.push_back(word);
    if (text.size() >= engine::kIndexedPhrase) words.pop_back();  // it may have been cut
    return words;
  }

 private:
  const OwnedKey key_;
};

}  // namespace retrieval
