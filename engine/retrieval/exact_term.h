// Finds a single word, phrase or value.
#pragma once

#include <sstream>

#include "engine/retrieval/term_node.h"

namespace retrieval {

class ExactTerm final : public TermNode {
 public:
  explicit ExactTerm(OwnedKey key) : key_(std::move(key)) {}

  // A key that holds a value instead of a word leaves `own` null in the fast path, so it never
  // matches a word.
  bool MatchesTerm(const TermKey& key) const override {
    // Called for each word of a text, so the most frequent case must be fast.
    if (const auto* word = std::get_if<std::string_view>(&key)) {
      const auto* own = std::get_if<std::string>(&key_);
      return own && *own == *word;
    }
    // Keys of different types never match, so the types are compared first. Two keys of the same
    // type are equal if neither is less than the other.
    const TermKey own = GetKeyView(key_);
    return key.index() == own.index() && !IsLess(key, own) && !IsLess(own, key);
  }
  // Searches the `field` that the caller passes, while the functions below use `item.id`.
  HitSetPtr LookUpTerm(const Evaluation& evaluation, const STAVID& field,
                       storage::HitData hitsToLoad) const override {
    return evaluation.infobase.GetTerm(field, GetKeyView(key_), hitsToLoad);
  }

 protected:
  std::optional<uint32_t> CountRecords(const Evaluation& evaluation) const override {
    // The count stays unknown for kTexts, and the index isn't asked for one.
    return item.positionSource == PositionSource::kTexts
               ? std::nullopt
               : evaluation.infobase.CountTerm(item.id, GetKeyView(key_));
  }
  bool WasTermRequestedBefore(const Evaluation& evaluation) const override {
    return evaluation.infobase.WasTermRequestedBefore(item.id, GetKeyView(key_), GetHitData());
  }
  HitSetPtr LookUpTermInRecords(const Evaluation& evaluation, const storage::Set& records) const override {
    return evaluation.infobase.GetTermHitsInRecords(item.id, GetKeyView(key_), GetHitData(), records);
  }
  void WriteOwnIdentity(common::ByteWriter& out) const override { Append(out, GetKeyView(key_)); }
  std::optional<std::vector<std::string>> GetWords() const override {
    std::vector<std::string> words;
    std::istringstream all(text);
    for (std::string word; all >> word;) words.push_back(word);
    // A text of exactly the maximum length also loses its last word, because it looks the same as
    // a longer one that was cut. A single word of that length therefore gives an empty list, not
    // nullopt.
    if (text.size() >= engine::kMaxIndexedPhrase) words.pop_back();  // the last word may have been cut off
    return words;
  }

 private:
  const OwnedKey key_;
};

}  // namespace retrieval
