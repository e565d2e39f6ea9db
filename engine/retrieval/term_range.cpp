/*
 * Selects the terms of one type that lie between two optional bounds. MatchesTerm applies the
 * bound checks to a single key, while LookUpTerm uses them to steer a scan of the index and unite
 * the records it finds. Merge narrows the bounds in place, which also changes the cache identity
 * and the displayed text.
 */
#include "engine/retrieval/term_range.h"

namespace retrieval {

bool TermRange::IsBelowLowerBound(const TermKey& key) const {
  if (!lowerBound_) return false;
  const TermKey bound = GetKeyView(lowerBound_->key);
  // With an exclusive bound of 5, the key 5 is also below the range, because 5 isn't less than
  // itself.
  return lowerBound_->isInclusive ? IsLess(key, bound) : !IsLess(bound, key);
}

bool TermRange::IsAboveUpperBound(const TermKey& key) const {
  if (!upperBound_) return false;
  const TermKey bound = GetKeyView(upperBound_->key);
  return upperBound_->isInclusive ? IsLess(bound, key) : !IsLess(key, bound);
}

bool TermRange::MatchesTerm(const TermKey& key) const {
  // The type is compared first, because IsLess requires keys of the same type.
  return key.index() == GetKeyView(minValue_).index() && !IsBelowLowerBound(key) && !IsAboveUpperBound(key);
}

HitSetPtr TermRange::LookUpTerm(const Evaluation& evaluation, const STAVID& field,
                                storage::HitData hitsToLoad) const {
  return CombineHitsOfMatchingTerms(evaluation, field, GetKeyView(lowerBound_ ? lowerBound_->key : minValue_),
                                    hitsToLoad, [this](const TermKey& key) {
                                      // The scan must deliver keys in ascending order, since the
                                      // first key above the range ends it. An exclusive lower
                                      // bound is itself the starting point, so it has to be
                                      // skipped.
                                      return IsAboveUpperBound(key)   ? ScanAction::kStop
                                             : IsBelowLowerBound(key) ? ScanAction::kSkip
                                                                      : ScanAction::kInclude;
                                    });
}

bool TermRange::Merge(const TermRange& other) {
  // A decimal number in a query is also represented by a small range. Don't combine two of them, because a
  // record can contain both numbers.
  if (!text.empty() || !other.text.empty()) return false;
  if (item.id != other.item.id || minValue_.index() != other.minValue_.index()) return false;
  const auto tighten = [](std::optional<Bound>& own, const std::optional<Bound>& bound, bool isLower) {
    if (!bound) return;
    const bool isTighter = !own || (isLower ? IsLess(GetKeyView(own->key), GetKeyView(bound->key))
                                            : IsLess(GetKeyView(bound->key), GetKeyView(own->key)));
    const bool isWider = own && (isLower ? IsLess(GetKeyView(bound->key), GetKeyView(own->key))
                                         : IsLess(GetKeyView(own->key), GetKeyView(bound->key)));
    // For equal keys the exclusive bound wins: ">=5" merged with ">5" gives ">5". A wider bound is
    // ignored even if it is exclusive, so ">=7" stays when merged with ">5".
    if (isTighter || (!isWider && !bound->isInclusive)) own = bound;
  };
  tighten(lowerBound_, other.lowerBound_, true);
  tighten(upperBound_, other.upperBound_, false);
  return true;
}

void TermRange::WriteOwnIdentity(common::ByteWriter& out) const {
  Append(out, GetKeyView(minValue_));
  for (const auto* bound : {&lowerBound_, &upperBound_}) {
    // A missing bound is written as well. Otherwise a range with only a lower bound would have the
    // same identity as one with only an upper bound at the same key.
    out.WriteU8(!*bound ? 0 : (*bound)->isInclusive ? 1 : 2);
    if (*bound) Append(out, GetKeyView((*bound)->key));
  }
}

std::string TermRange::GetOperandText() const {
  // A range that was written as a single operand is shown that way. Otherwise it is composed of
  // its bounds, such as [>=]5[<]9.
  if (!text.empty()) return Escape(text);
  std::string shown;
  if (lowerBound_) shown += (lowerBound_->isInclusive ? "[>=]" : "[>]") + Escape(lowerBound_->text, "[");
  if (upperBound_) shown += (upperBound_->isInclusive ? "[<=]" : "[<]") + Escape(upperBound_->text, "[");
  return shown;
}

}  // namespace retrieval
