// The sort table begins with two bytes: the tertiary weights of lowercase letters and of capitals. The rest
// of the table consists of entries. Each entry consists of its characters, a NUL, its weights and another
// NUL. A weight has three bytes: primary, secondary and tertiary. An entry without characters ends the table.
#include "language/collation.h"

#include <algorithm>

#include "language/language_table_reading.h"

namespace language {

namespace {

constexpr size_t kMaxCharacters = 3, kMaxWeightBytes = 9;
constexpr uint8_t kOthers = 1;  // begins the last section of a key, which contains the characters without
                                // weights

// Writes a key into a buffer, and remembers if the buffer was too small.
class KeyWriter {
 public:
  explicit KeyWriter(std::span<uint8_t> key) : key_(key) {}
  void Put(uint8_t byte) {
    if (length_ < key_.size()) {
      key_[length_++] = byte;
    } else {
      full_ = true;
    }
  }
  size_t Length() const { return length_; }
  bool Overflowed() const { return full_; }
  void ReverseFrom(size_t start) { std::reverse(key_.begin() + start, key_.begin() + length_); }

 private:
  std::span<uint8_t> key_;
  size_t length_ = 0;
  bool full_ = false;
};

}  // namespace

Collation::Collation(common::Bytes table) {
  common::ByteReader reader(table);
  const uint8_t lowerCase = reader.ReadU8(), upperCase = reader.ReadU8();
  while (!reader.AtEnd()) {
    Entry entry;
    entry.characters = ReadText(reader, kMaxCharacters);
    if (entry.characters.empty()) break;
    const std::string weights = ReadText(reader, kMaxWeightBytes);
    for (size_t i = 0; i + 3 <= weights.size(); i += 3)
      entry.weights.push_back({static_cast<uint8_t>(weights[i]), static_cast<uint8_t>(weights[i + 1]),
                               static_cast<uint8_t>(weights[i + 2])});
    if (entry.weights.empty()) throw common::DamagedBytes();
    entries_.push_back(std::move(entry));
  }

  // Sort the entries, because the first one that matches is used. When text is converted to weights, a
  // sequence of characters is preferred to its first character. When weights are converted back to text,
  // single letters are preferred to ligatures, and later entries in the table to earlier ones.
  for (const Entry& entry : entries_) {
    maxEntryLength_ = std::max(maxEntryLength_, entry.characters.size());
    byFirstCharacter_[static_cast<uint8_t>(entry.characters[0])].push_back(&entry);
    auto& letters = byPrimary_[entry.weights[0].primary];
    letters.insert(letters.begin(), &entry);
  }
  for (auto& entries : byFirstCharacter_)
    std::stable_sort(entries.begin(), entries.end(), [](const Entry* a, const Entry* b) {
      return a->characters.size() > b->characters.size();
    });
  for (auto& letters : byPrimary_)
    std::stable_sort(letters.begin(), letters.end(),
                     [](const Entry* a, const Entry* b) { return a->weights.size() < b->weights.size(); });
  FindWeightRanges();
  FillCharacterTables(lowerCase, upperCase);
}

void Collation::FindWeightRanges() {
  std::array<uint32_t, 256> secondary{}, tertiary{};
  minWeight_ = {255, 255, 255};
  for (const Entry& entry : entries_)
    for (const Weight& weight : entry.weights) {
      ++secondary[weight.secondary];
      ++tertiary[weight.tertiary];
      minWeight_.primary = std::min(minWeight_.primary, weight.primary);
      minWeight_.secondary = std::min(minWeight_.secondary, weight.secondary);
      minWeight_.tertiary = std::min(minWeight_.tertiary, weight.tertiary);
    }
  auto mostFrequent = [](const std::array<uint32_t, 256>& counts) {
    return static_cast<uint8_t>(std::max_element(counts.begin(), counts.end()) - counts.begin());
  };
  defaultWeight_.secondary = mostFrequent(secondary);
  defaultWeight_.tertiary = mostFrequent(tertiary);
}

void Collation::FillCharacterTables(uint8_t lowerCase, uint8_t upperCase) {
  for (size_t code = 0; code < 256; ++code) {
    const char character = static_cast<char>(code);
    const Entry* entry = FindCharacters({&character, 1});
    if (!entry) continue;
    const Weight weight = entry->weights[0];
    auto inOtherCase = [&](uint8_t tertiary) {
      return static_cast<uint8_t>(
          FindEntryByWeight({weight.primary, weight.secondary, tertiary})->characters[0]);
    };
    if (weight.tertiary == lowerCase) {
      case_[code] = kLower;
      upper_[code] = inOtherCase(upperCase);
    } else if (weight.tertiary == upperCase) {
      case_[code] = kUpper;
      lower_[code] = inOtherCase(lowerCase);
    }
    const bool isOnlyEntry = byFirstCharacter_[code].size() == 1 && entry->weights.size() == 1;
    if (entry->weights.size() == 1 && weight.secondary == defaultWeight_.secondary &&
        weight.tertiary == defaultWeight_.tertiary)
      plain_[weight.primary] = static_cast<uint8_t>(code);
    if (isOnlyEntry && weight.secondary == defaultWeight_.secondary)
      fastWeights_[code] = {weight.primary,
                            weight.tertiary == defaultWeight_.tertiary ? uint8_t{0} : uint8_t{kCase}};
  }
}

const Collation::Entry* Collation::FindCharacters(std::string_view text) const {
  for (const Entry* entry : byFirstCharacter_[static_cast<uint8_t>(text[0])])
    if (text.starts_with(entry->characters)) return entry;
  return nullptr;
}

// Returns the letter with this weight. If there is none, returns the first ligature in the table that has
// this primary weight, or the first letter if there is no such ligature. As a result, the capital of "ß" is
// "ß" itself. Returns null if no letter has this primary weight.
const Collation::Entry* Collation::FindEntryByWeight(Weight wanted) const {
  const auto& letters = byPrimary_[wanted.primary];
  if (letters.empty()) return nullptr;
  for (const Entry* letter : letters) {
    const Weight& weight = letter->weights[0];
    if (weight.secondary == wanted.secondary && weight.tertiary == wanted.tertiary) return letter;
  }
  return letters.back();
}

size_t Collation::MakeFullSortKey(std::string_view text, bool withCase, std::span<uint8_t> key) const {
  text = text.substr(0, key.size() * maxEntryLength_);  // the rest can't fit, because each entry needs at
                                                        // least one byte in the key
  size_t length = 0;
  while (!TryFullKey(text, withCase, key, &length)) text.remove_suffix(1);
  return length;
}

bool Collation::TryFullKey(std::string_view text, bool withCase, std::span<uint8_t> key,
                           size_t* length) const {
  constexpr size_t kNotFound = std::string_view::npos;
  size_t firstAccent = kNotFound, lastCase = kNotFound, firstOther = kNotFound, lastOther = 0;
  KeyWriter writer(key);

  for (size_t at = 0; at < text.size() && !writer.Overflowed();) {
    const Entry* entry = FindCharacters(text.substr(at));
    if (!entry) {
      if (firstOther == kNotFound) firstOther = at;
      lastOther = at++;
      continue;
    }
    for (const Weight& weight : entry->weights) {
      writer.Put(weight.primary);
      if (weight.secondary != defaultWeight_.secondary && firstAccent == kNotFound) firstAccent = at;
      if (weight.tertiary != defaultWeight_.tertiary) lastCase = at;
    }
    at += entry->characters.size();
  }

  if (firstAccent != kNotFound) {
    const size_t start = writer.Length();
    for (size_t at = firstAccent; at < text.size() && !writer.Overflowed();) {
      const Entry* entry = FindCharacters(text.substr(at));
      if (entry)
        for (const Weight& weight : entry->weights) writer.Put(weight.secondary);
      at += entry ? entry->characters.size() : 1;
    }
    writer.ReverseFrom(start);
  }

  if (withCase && lastCase != kNotFound) {
    for (size_t at = 0; at <= lastCase && !writer.Overflowed();) {
      const Entry* entry = FindCharacters(text.substr(at));
      if (entry)
        for (const Weight& weight : entry->weights) writer.Put(weight.tertiary);
      at += entry ? entry->characters.size() : 1;
    }
  }

  if (firstOther != kNotFound) {
    writer.Put(kOthers);
    for (size_t at = firstOther; at <= lastOther && !writer.Overflowed();) {
      const Entry* entry = FindCharacters(text.substr(at));
      if (!entry) {
        writer.Put(static_cast<uint8_t>(at + 1));
        writer.Put(static_cast<uint8_t>(text[at]));
      }
      at += entry ? entry->characters.size() : 1;
    }
  }
  *length = writer.Length();
  return !writer.Overflowed();
}

size_t Collation::CountPrimaryWeights(common::Bytes key) const {
  const auto end =
      std::find_if(key.begin(), key.end(), [&](uint8_t byte) { return byte < minWeight_.primary; });
  return static_cast<size_t>(end - key.begin());
}

size_t Collation::RestoreText(common::Bytes sortKey, bool withCase, std::span<char> text) const {
  // Try a simple conversion first, because most keys contain only lowercase letters without accents.
  size_t plain = 0;
  for (; plain < sortKey.size() && plain < text.size() && plain_[sortKey[plain]]; ++plain)
    text[plain] = static_cast<char>(plain_[sortKey[plain]]);
  return plain == sortKey.size() ? plain : RestoreFullKeyText(sortKey, withCase, text);
}

size_t Collation::RestoreFullKeyText(common::Bytes sortKey, bool withCase, std::span<char> text) const {
  auto readSection = [&sortKey](uint8_t minWeight) {
    size_t count = 0;
    while (count < sortKey.size() && sortKey[count] >= minWeight) ++count;
    const common::Bytes run = sortKey.first(count);
    sortKey = sortKey.subspan(count);
    return run;
  };
  const common::Bytes primary = readSection(minWeight_.primary);
  const common::Bytes secondary = readSection(minWeight_.secondary);
  const common::Bytes tertiary = readSection(std::max<uint8_t>(minWeight_.tertiary, kOthers + 1));
  common::Bytes others = !sortKey.empty() && sortKey[0] == kOthers ? sortKey.subspan(1) : common::Bytes();

  size_t length = 0, next = 0;
  while (length < text.size()) {
    if (others.size() >= 2 && others[0] == length + 1) {
      text[length++] = static_cast<char>(others[1]);
      others = others.subspan(2);
      continue;
    }
    if (next >= primary.size()) break;
    const size_t fromEnd = primary.size() - 1 - next;
    const Weight weight = {primary[next],
                           fromEnd < secondary.size() ? secondary[fromEnd] : defaultWeight_.secondary,
                           withCase && next < tertiary.size() ? tertiary[next] : defaultWeight_.tertiary};
    const Entry* letter = FindEntryByWeight(weight);
    if (!letter) {  // only a damaged key contains a weight that no letter has
      ++next;
      continue;
    }
    next += letter->weights.size();
    for (char character : letter->characters)
      if (length < text.size()) text[length++] = character;
  }
  return length;
}

void Collation::CompleteMatchPattern(tagNLMATCHPATTERN* pattern) const {
  pattern->pattern[sizeof(pattern->pattern) - 1] = 0;
  const std::string_view text(pattern->pattern);
  constexpr char kTokens[] = {NL_ANY_CHARACTER, NL_ANY_RUN};
  const std::string_view prefix = text.substr(0, text.find_first_of({kTokens, sizeof(kTokens)}));

  const size_t length = MakeSortKey(prefix, pattern->withCase != 0, pattern->lowKey);
  pattern->lowKeyLength = static_cast<uint32_t>(length);
  const size_t primary = CountPrimaryWeights({pattern->lowKey, length});
  if (primary > 0) {
    std::copy_n(pattern->lowKey, length, pattern->highKey);
    ++pattern->highKey[primary - 1];
    pattern->highKeyLength = pattern->lowKeyLength;
  } else {
    pattern->highKey[0] = 0xFF;
    pattern->highKeyLength = 1;
  }
  if (!pattern->withCase)
    for (char& character : pattern->pattern)
      character = static_cast<char>(ToLower(static_cast<uint8_t>(character)));
}

bool Collation::EqualIgnoringCase(std::string_view a, std::string_view b) const {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](char x, char y) {
    return ToLower(static_cast<uint8_t>(x)) == ToLower(static_cast<uint8_t>(y));
  });
}

}  // namespace language
