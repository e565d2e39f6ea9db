#include "engine/retrieval/term_range.h"

namespace retrieval {

bool TermRange::IsBelow(const TermKey& key) const {
  if (!lower_) return false;
  const TermKey bound = View(lower_->key);
  return lower_->isInclusive ? Less(key, bound) : !Less(bound, key);
}

bool TermRange::IsAbove(const TermKey& key) const {
  if (!upper_) return false;
  const TermKey bound = View(upper_->key);
  return upper_->isInclusive ? Less(bound, key) : !Less(key, bound);
}

bool TermRange::Accepts(const TermKey& key) const {
  return key.index() == View(lowest_).index() && !IsBelow(key) && !IsAbove(key);
}

HitSetPtr TermRange::LookUp(const Evaluation& evaluation, const STAVID& field, storage::Hits want) const {
  return Scan(evaluation, field, View(lower_ ? lower_->key : lowest_), want, [this](const TermKey& key) {
    return IsAbove(key) ? Step::kEnd : IsBelow(key) ? Step::kPass : Step::kTake;
  });
}

bool TermRange::Merge(const TermRange& other) {
  // A decimal number is a small range of its own: a record can hold two of them.
  if (!text.empty() || !other.text.empty()) return false;
  if (item.id != other.item.id || lowest_.index() != other.lowest_.index()) return false;
  const auto tighten = [](std::optional<Bound>& own, const std::optional<Bound>& bound, bool isLower) {
    if (!bound) return;
    const bool isTighter =
        !own || (isLower ? Less(View(own->key), View(bound->key)) : Less(View(bound->key), View(own->key)));
    const bool isWider =
        own && (isLower ? Less(View(bound->key), View(own->key)) : Less(View(own->key), View(bound->key)));
    if (isTighter || (!isWider && !bound->isInclusive)) own = bound;
  };
  tighten(lower_, other.lower_, true);
  tighten(upper_, other.upper_, false);
  return true;
}

void TermRange::Describe(common::ByteWriter& out) const {
  Append(out, View(lowest_));
  for (const auto* bound : {&lower_, &upper_}) {
    out.U8(!*bound ? 0 : (*bound)->isInclusive ? 1 : 2);
    if (*bound) Append(out, View((*bound)->key));
  }
}

std::string TermRange::GetOperand() const {
  if (!text.empty()) return Escape(text);
  std::string shown;
  if (lower_) shown += (lower_->isInclusive ? "[>=]" : "[>]") + Escape(lower_->text, "[");
  if (upper_) shown += (upper_->isInclusive ? "[<=]" : "[<]") + Escape(upper_->text, "[");
  return shown;
}

}  // namespace retrieval
