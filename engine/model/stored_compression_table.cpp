#include "engine/model/stored_compression_table.h"

#include <optional>

#include "common/exception.h"
#include "engine/storage/records/record_store.h"

namespace engine {

using storage::CVRTLSession;
using storage::TextSeed;
using storage::VSTREAM_PARTITION;

namespace {

std::vector<uint8_t> MakeSeedText(const LanguageInfo& language) {
  const char* table = nullptr;
  char error[SRV_ERROR_SIZE] = "";
  if (language.NL_GetDefaultGoWordsTable(&table, error, sizeof error) != NL_OK || !table)
    throw common::CException(TAV_FAILED, error);
  std::vector<std::string_view> words;
  for (std::string_view word = table; !word.empty(); word = word.data() + word.size() + 1)
    words.push_back(word);
  std::vector<uint8_t> text = storage::MakeSeedText(words);
  language.NL_ReleaseDefaultGoWordsTable();
  return text;
}

class CachedSeed final : public InfobasePart {
 public:
  explicit CachedSeed(CInfobase& infobase) : infobase_(infobase) {}

  const TextSeed& Get() {
    if (!seed_) {
      storage::CTransaction& base = infobase_.GetBaseTransaction();
      const storage::VHANDLE stored = base.GetStream(kSeedStream);
      std::vector<uint8_t> text = stored.IsNull()
                                      ? MakeSeedText(infobase_.GetLanguageInfo())
                                      : CVRTLSession(base, VSTREAM_PARTITION::kCompression).Read(stored);
      text.resize(TextSeed::kSize);
      seed_.emplace(text);
    }
    return *seed_;
  }

 private:
  CInfobase& infobase_;
  std::optional<TextSeed> seed_;
};

}  // namespace

const TextSeed& GetTextSeed(CInfobase& infobase) {
  return infobase.Get<CachedSeed>().Get();
}

void StoreTextSeed(CInfobase& infobase) {
  storage::CTransaction& file = infobase.GetFileTransaction();
  const CVRTLSession session(file, VSTREAM_PARTITION::kCompression);
  file.SetStream(kSeedStream, session.Alloc(GetTextSeed(infobase).Text()));
}

}  // namespace engine
