#include "engine/model/ranking_options.h"

#include <bit>
#include <charconv>

#include "common/ascii_case.h"
#include "common/registry_options.h"
#include "engine/storage/database_items/infobase_property_storage.h"

namespace engine {

namespace {

constexpr char kOptions[] = "Software\\Brixa\\4\\Server\\Ranking";

constexpr char kThreshold[] = "PruneHitThreshold";
constexpr char kPercent[] = "PrunePercentHits";
constexpr char kNormalization[] = "LengthNormalization";

std::string ReadRankOption(const char* name, const char* defaultValue) {
  if (auto text = common::ReadOption(common::kBothRoots, kOptions, name)) return std::move(*text);
  common::WriteOption(common::kBothRoots, kOptions, name, defaultValue);
  return defaultValue;
}

// Returns 0 if the text is not a number.
template <class Number>
Number Parse(const std::string& text) {
  Number number{};
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

}  // namespace

RankingOptions ReadRankingOptions(CInfobase& infobase) {
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  RankingOptions options;
  const auto percent = storage::RegistryBinaryRetrieve(work, kPercent);
  if (percent && percent->size() == sizeof(double)) {
    const double stored = std::bit_cast<double>(common::LoadLittleEndian<uint64_t>(percent->data()));
    if (stored >= 0 && stored <= 100) options.prunePercent = stored;
  }
  options.pruneThreshold = storage::RegistryLongRetrieve(work, kThreshold).value_or(options.pruneThreshold);
  options.normalizesLength = storage::RegistryLongRetrieve(work, kNormalization).value_or(1) != 0;
  return options;
}

void WriteRankOptions(CInfobase& infobase) {
  storage::CTransaction& work = infobase.GetWorkingTransaction();
  const auto threshold = Parse<uint32_t>(ReadRankOption(kThreshold, "150000"));
  const auto percent = Parse<double>(ReadRankOption(kPercent, "80.0000"));
  const bool normalizes = common::EqualIgnoringAsciiCase(ReadRankOption(kNormalization, "On"), "On");
  common::ByteWriter stored;
  stored.WriteU64(std::bit_cast<uint64_t>(percent));
  storage::RegistryLongSave(work, kThreshold, threshold);
  storage::RegistryBinarySave(work, kPercent, stored.Get());
  storage::RegistryLongSave(work, kNormalization, normalizes);
}

}  // namespace engine
