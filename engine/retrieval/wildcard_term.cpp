#include "engine/retrieval/wildcard_term.h"

namespace retrieval {
namespace {

common::Bytes BytesOf(std::string_view key) {
  return {reinterpret_cast<const uint8_t*>(key.data()), key.size()};
}

}  // namespace

bool WildcardTerm::Accepts(const TermKey& key) const {
  const auto* word = std::get_if<std::string_view>(&key);
  int comparison;
  return word && language_.StrMatch(BytesOf(*word), pattern_, &comparison);
}

HitSetPtr WildcardTerm::LookUp(const Evaluation& evaluation, const STAVID& field, storage::Hits want) const {
  if (IsAnyWord()) {
    // Every record of the field. There is nothing by which to rank them.
    if (want.frequencies && !want.offsets) return Share({});
    return Share(storage::CSmartSet(*evaluation.infobase.FieldSetGet(field)));
  }
  return Scan(evaluation, field, std::string_view(pattern_.lowKey), want, [this](const TermKey& key) {
    int comparison;
    if (language_.StrMatch(BytesOf(std::get<std::string_view>(key)), pattern_, &comparison))
      return Step::kTake;
    return comparison > 0 ? Step::kEnd : Step::kPass;
  });
}

void WildcardTerm::Describe(common::ByteWriter& out) const {
  out.Append(std::string_view("*"));
  out.U8(static_cast<uint8_t>(pattern_.withCase));
  out.Append(pattern_.text);
}

}  // namespace retrieval
