#include "engine/retrieval/wildcard_term.h"

namespace retrieval {
namespace {

common::Bytes BytesOf(std::string_view key) {
  return {reinterpret_cast<const uint8_t*>(key.data()), key.size()};
}

}  // namespace

bool WildcardTerm::MatchesTerm(const TermKey& key) const {
  const auto* word = std::get_if<std::string_view>(&key);
  int comparison;
  return word && language_.StrMatch(BytesOf(*word), pattern_, &comparison);
}

HitSetPtr WildcardTerm::LookUpTerm(const Evaluation& evaluation, const STAVID& field,
                                   storage::HitData hitsToLoad) const {
  if (MatchesEveryWord()) {
    // The pattern "*" matches every record with this field. In ranked queries, however, it finds nothing,
    // because there are no word frequencies by which the records could be ranked.
    if (hitsToLoad.frequencies && !NeedsPositions()) return MakeHitSet({});
    return MakeHitSet(storage::CSmartSet(*evaluation.infobase.FieldSetGet(field)));
  }
  return CombineHitsOfMatchingTerms(
      evaluation, field, std::string_view(pattern_.minKey), hitsToLoad, [this](const TermKey& key) {
        int comparison;
        if (language_.StrMatch(BytesOf(std::get<std::string_view>(key)), pattern_, &comparison))
          return ScanAction::kInclude;
        return comparison > 0 ? ScanAction::kStop : ScanAction::kSkip;
      });
}

void WildcardTerm::WriteOwnIdentity(common::ByteWriter& out) const {
  out.Append(std::string_view("*"));
  out.WriteU8(static_cast<uint8_t>(pattern_.isCaseSensitive));
  out.WriteU8(MatchesEveryWord() && NeedsPositions());  // see LookUpTerm
  out.Append(pattern_.text);
}

}  // namespace retrieval
