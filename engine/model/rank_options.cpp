#include "engine/model/rank_options.h"

#include <charconv>

#include "common/ascii.h"
#include "common/options.h"
#include "engine/storage/items/registry.h"

namespace engine {

namespace {

constexpr char kOptions[] = "Software\\Brixa\\4\\Server\\Ranking";

std::string ReadRankOption(const char* name, const char* standard) {
  if (auto text = common::ReadOption(common::kBothRoots, kOptions, name)) return std::move(*text);
  common::WriteOption(common::kBothRoots, kOptions, name, standard);
  return standard;
}

// What is no number counts as 0.
template <class Number>
Number Parse(const std::string& text) {
  Number number{};
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

}  // namespace

void WriteRankOptions(CInfobase& infobase) {
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  const auto threshold = Parse<uint32_t>(ReadRankOption("PruneHitThreshold", "150000"));
  const auto percent = Parse<double>(ReadRankOption("PrunePercentHits", "80.0000"));
  const bool normalizes = common::EqualIgnoringCase(ReadRankOption("LengthNormalization", "On"), "On");
  common::ByteWriter stored;
  stored.U64(std::bit_cast<uint64_t>(percent));
  storage::RegistryLongSave(work, "PruneHitThreshold", threshold);
  storage::RegistryBinarySave(work, "PrunePercentHits", stored.Get());
  storage::RegistryLongSave(work, "LengthNormalization", normalizes);
}

}  // namespace engine
