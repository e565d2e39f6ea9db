#include "engine/maintenance/compression_table.h"

#include <algorithm>

#include "common/exception.h"
#include "engine/maintenance/compressible_string_finder.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/stored_compression_table.h"
#include "engine/storage/database_items/item_iterator.h"
#include "language/enu/strings.h"
#include "platform/file.h"

namespace engine {

using common::CException;
using storage::CVRTLSession;
using storage::TextSeed;
using storage::VSTREAM_PARTITION;

namespace {

constexpr size_t kStringsSize = 300;
constexpr size_t kTextStart = 4096;  // number of bytes to analyze in each record

// Collects the words whose compression saves the most space, which are those with the highest product of
// count and length. Only a limited number of words is kept in memory.
class FrequentWords {
 public:
  explicit FrequentWords(const storage::LanguageInfo& language) : language_(language) {}

  void Add(const storage::CBTextTerm& term) {
    if (term.count <= minCount_) return;
    std::string word = language_.ConvertSortKeyToString(term.word);
    if (word.size() < 2) return;
    word.resize(std::min(word.size(), kMaxCharacters));
    words_.push_back({term.count, std::move(word)});
    if (words_.size() < kMaxWords) return;
    Sort();
    words_.resize(kKeptWords);
    minCount_ = words_.back().count;
  }

  std::vector<uint8_t> MakeText(size_t size) {
    Sort();
    std::vector<std::string_view> words;
    for (const Word& word : words_) words.push_back(word.text);
    return storage::MakeSeedText(words, size);
  }

 private:
  static constexpr size_t kMaxWords = 4096, kKeptWords = 1024, kMaxCharacters = 27;
  struct Word {
    uint32_t count;
    std::string text;
    uint64_t GetWeight() const { return uint64_t{count} * text.size(); }
  };

  void Sort() {
    std::stable_sort(words_.begin(), words_.end(),
                     [](const Word& a, const Word& b) { return a.GetWeight() > b.GetWeight(); });
  }

  const storage::LanguageInfo& language_;
  std::vector<Word> words_;
  uint32_t minCount_ = 0;
};

std::vector<uint8_t> FindCommonStrings(CInfobase& source) {
  CompressibleStringFinder strings;
  using storage::CBRecord;
  for (const CBRecord& record :
       storage::AllItems<CBRecord>(source.GetFileTransaction(), 1, storage::Listing::kThisLayer)) {
    const std::vector<uint8_t> text = LoadText(source, record);
    if (!strings.Add(common::Bytes(text).first(std::min(text.size(), kTextStart)))) break;
  }
  return strings.TakeMostFrequentStrings(kStringsSize);
}

}  // namespace

std::vector<uint8_t> MakeCompressionTable(CInfobase& source, CompressionTable kind) {
  FrequentWords words(source.GetNameLanguage());
  using storage::CBTextTerm;
  for (const CBTextTerm& term :
       storage::AllItems<CBTextTerm>(source.GetFileTransaction(), 0, storage::Listing::kThisLayer))
    if (term.field != source.GetTagField()) words.Add(term);
  if (kind == CompressionTable::kFromWords) return words.MakeText(TextSeed::kSize);

  std::vector<uint8_t> table = words.MakeText(TextSeed::kSize - kStringsSize);
  const std::vector<uint8_t> strings = FindCommonStrings(source);
  table.insert(table.end(), strings.begin(), strings.end());
  return table;
}

void StoreCompressionTable(CInfobase& copy, common::Bytes table) {
  storage::CTransaction& file = copy.GetFileTransaction();
  file.SetStream(kSeedStream, CVRTLSession(file, VSTREAM_PARTITION::kCompression).Alloc(table));
}

void ExportCompressionFile(CInfobase& infobase, const std::string& path) {
  storage::CTransaction& base = infobase.GetBaseTransaction();
  const storage::VHANDLE stored = base.GetStream(kSeedStream);
  if (stored.IsNull()) CException::Throw(TAV_NOT_FOUND, msg::kMissingGoWords);
  const std::vector<uint8_t> table = CVRTLSession(base, VSTREAM_PARTITION::kCompression).Read(stored);
  if (table.size() < TextSeed::kSize) CException::Throw(TAV_FAILED, msg::kMissingGoWords);

  platform::CFile file;
  if (const int error = file.TryOpen(platform::kOpenReplace, path))
    CException::ThrowSystem(TAV_FAILED, error, msg::kCannotOpen, {path});
  if (!file.WriteAt(0, table.data(), TextSeed::kSize))
    CException::ThrowSystem(TAV_FAILED, file.SystemError(), msg::kDiskMayBeFull, {TextSeed::kSize, path});
}

}  // namespace engine
