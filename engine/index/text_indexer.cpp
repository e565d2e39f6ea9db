#include "engine/index/text_indexer.h"

#include <algorithm>
#include <exception>
#include <thread>
#include <utility>

#include "engine/model/stored_compression_table.h"
#include "engine/storage/encoding/record_length_code.h"

namespace engine {

using storage::TextMode;

namespace {

// Used instead of a record number if the text must be removed from the index.
constexpr uint32_t kRemoved = UINT32_MAX;
constexpr size_t kMaxBytesPerThread = 2 * 1024 * 1024, kMinBytesPerThread = 1024;
// Number of bytes of memory that are needed to process one byte of stored text.
constexpr uint64_t kMemoryPerByte = 16;
constexpr size_t kMinBytesPerWord = 2;  // usually, each word has at least this many bytes of stored text
// Each thread receives texts at least `kMinRounds` times, so that all threads finish at about the same time.
// If there are only a few texts, however, a thread can receive up to `kMinTexts` of them at once.
constexpr uint64_t kMinRounds = 3, kMinTexts = 1000;

std::vector<uint8_t> Unpack(StoredText text, const storage::TextSeed* seed) {
  return storage::UnpackText(text.mode, {text.bytes.begin(), text.bytes.end()}, seed);
}

}  // namespace

// Converts texts to runs (sorted_term_run.h), one batch at a time.
class TextIndexer::Worker {
 public:
  // `otherRules` contains the word rules (`WordRule`) that the infobase itself doesn't use, but that old
  // texts may have been indexed with.
  Worker(ParsedInfobase infobase, const std::vector<std::unique_ptr<const LanguageInfo>>& otherRules)
      : textField_(infobase.textField),
        record_(batch_, infobase.textField),
        old_(batch_, infobase.textField),
        recordParser_(&record_, infobase) {
    // An older program may have indexed the words of all fields as part of the ordinary text. The parsers for
    // old texts must therefore report all of these words, so that they are removed from the index.
    infobase.reportsLeftOutWords = true;
    AddOldParsers(infobase);
    for (const auto& language : otherRules) {
      infobase.language = language.get();
      AddOldParsers(infobase);
    }
  }

  // Takes the new texts. In return, the caller gets the emptied object that contained the previous texts, so
  // that its memory can be reused.
  void SwapTexts(Texts& texts) { std::swap(texts, texts_); }

  void Index(const storage::TextSeed* seed) {
    lengths_.clear();
    words_ = 0;
    batch_.ReserveOccurrences(texts_.bytes.size() / kMinBytesPerWord);
    common::ByteReader bytes(texts_.bytes);
    for (uint32_t i = 0; i < texts_.list.size(); ++i) {
      const Text& text = texts_.list[i];
      const StoredText stored{bytes.ReadBytes(text.size), text.mode};
      if (text.record == kRemoved) {
        Remove(text.level, stored, seed);
        continue;
      }
      batch_.BeginRecord(text.record, texts_.positions.GetPosition(i).Unpack());
      recordParser_.newRecord(text.level);
      recordParser_.writeRecord(Unpack(stored, seed));
      const uint32_t length = recordParser_.closeRecord();
      lengths_.push_back(storage::Log2_53(length));
      words_ += length;
    }
    run_ = batch_.EncodeTerms();
    texts_.list.clear();
    texts_.bytes.clear();
    texts_.positions.Clear();
  }

  void Start(const storage::TextSeed* seed) {
    thread_.Start([this, seed] {
      try {
        Index(seed);
      } catch (...) {
        failure_ = std::current_exception();
      }
    });
  }
  void Wait() {
    thread_.WaitForJobs();
    if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
  }

  std::vector<uint8_t> TakeRun() { return std::exchange(run_, {}); }
  std::vector<uint8_t> TakeLengths() { return std::exchange(lengths_, {}); }
  uint64_t TakeWords() { return std::exchange(words_, 0); }

 private:
  // If a field was deleted, its codes remain in the texts. An old text may have been indexed before or after
  // that, so words that contain such a code must be removed in both forms.
  void AddOldParsers(ParsedInfobase infobase) {
    for (const bool divides : {false, true}) {
      infobase.deletedFieldsDivideWords = divides;
      oldParsers_.push_back(std::make_unique<ParseSif>(&old_, infobase));
    }
  }

  void Remove(const STAVID& level, StoredText text, const storage::TextSeed* seed) {
    old_.AddChangedContainer(textField_);
    if (!IsNone(level)) old_.AddChangedContainer(level);
    if (text.bytes.empty()) return;
    std::vector<uint8_t> bytes;
    try {
      bytes = Unpack(text, seed);
    } catch (const common::DamagedBytes&) {
      return;  // a damaged text must not prevent users from replacing it and saving
    }
    for (const auto& parser : oldParsers_) {
      parser->newRecord(level);
      parser->writeRecord(bytes);
      parser->closeRecord();
    }
  }

  const STAVID textField_;
  TermBatch batch_;
  ParseSingleRecord record_;
  ParseRecordForDelete old_;
  ParseSif recordParser_;
  std::vector<std::unique_ptr<ParseSif>> oldParsers_;

  Texts texts_;
  std::vector<uint8_t> run_, lengths_;
  uint64_t words_ = 0;
  std::exception_ptr failure_;
  // Must be the last member, so that the thread ends before the other members are destroyed.
  common::CThreadPoolThread thread_;
};

TextIndexer::TextIndexer(CInfobase& infobase, CIndexSession& session, uint64_t textCount,
                         uint64_t memoryLimit)
    : infobase_(infobase),
      session_(session),
      processors_(std::max(1u, std::thread::hardware_concurrency())),
      maxTexts_(std::max(textCount / processors_ / kMinRounds, kMinTexts)),
      maxBytes_(
          std::clamp(memoryLimit / kMemoryPerByte / processors_, kMinBytesPerThread, kMaxBytesPerThread)) {
  // The old texts in a shadow may have been indexed when the shadow was based on an earlier edition of its
  // master. That edition may have used a word rule (`WordRule`) that the current edition doesn't use.
  if (!infobase.IsShadow()) return;
  const LanguageInfo& language = infobase.GetLanguageInfo();
  for (const WordRule rule : {WordRule::kOlder, WordRule::kTypographic, WordRule::kWithParts})
    if (rule != language.GetWordRule())
      otherRules_.push_back(std::make_unique<const LanguageInfo>(language, rule));
}
TextIndexer::~TextIndexer() = default;

void TextIndexer::Add(const storage::CTumbler& position, const STAVID& level, StoredText text) {
  Add(session_.AddRecord(position), position, level, text);
}
void TextIndexer::Remove(const STAVID& oldLevel, StoredText oldText) {
  Add(kRemoved, {}, oldLevel, oldText);
}

void TextIndexer::Add(uint32_t record, const storage::CTumbler& position, const STAVID& level,
                      StoredText text) {
  if (text.mode == TextMode::WithSeed && !seed_) seed_ = &GetTextSeed(infobase_);
  if (!workers_.empty()) pending_.bytes.reserve(2 * maxBytes_);
  pending_.list.push_back({text.bytes.size(), text.mode, record, level});
  pending_.bytes.insert(pending_.bytes.end(), text.bytes.begin(), text.bytes.end());
  pending_.positions.Add(position);
  if (pending_.list.size() >= maxTexts_ || pending_.bytes.size() + pending_.list.size() >= maxBytes_)
    StartWorker();
}

// The workers are used in turn. This way, their runs are added in the order of the records.
void TextIndexer::StartWorker() {
  if (!fields_) fields_ = std::make_unique<FieldsForThreads>(infobase_);
  if (workers_.size() < processors_) {
    ParsedInfobase parsedInfobase = GetParsedInfobase(infobase_);
    parsedInfobase.fields = fields_.get();
    workers_.push_back(std::make_unique<Worker>(parsedInfobase, otherRules_));
    next_ = workers_.size() - 1;
  } else {
    next_ = (next_ + 1) % workers_.size();
    CollectResults(*workers_[next_]);
  }
  workers_[next_]->SwapTexts(pending_);
  workers_[next_]->Start(seed_);
}

void TextIndexer::CollectResults(Worker& worker) {
  worker.Wait();
  session_.AddTermRun(worker.TakeRun());
  const std::vector<uint8_t> lengths = worker.TakeLengths();
  lengths_.insert(lengths_.end(), lengths.begin(), lengths.end());
  words_ += worker.TakeWords();
}

void TextIndexer::FinishIndexing() {
  if (workers_.empty()) {  // if there are only a few texts, no threads are needed
    Worker worker(GetParsedInfobase(infobase_), otherRules_);
    worker.SwapTexts(pending_);
    worker.Index(seed_);
    CollectResults(worker);
    return;
  }
  if (!pending_.list.empty()) StartWorker();
  for (size_t i = 0; i < workers_.size(); ++i) CollectResults(*workers_[++next_ % workers_.size()]);
  workers_.clear();
}

}  // namespace engine
