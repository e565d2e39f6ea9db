#include "engine/index/text_indexer.h"

#include <algorithm>
#include <exception>
#include <thread>
#include <utility>

#include "engine/model/fields.h"
#include "engine/model/text_seed.h"
#include "engine/storage/pages/length_code.h"

namespace engine {

using storage::TextMode;

namespace {

constexpr uint32_t kGone = UINT32_MAX;  // in place of a record's number: the text leaves the index
constexpr size_t kMostText = 2 * 1024 * 1024, kLeastText = 1024;
constexpr uint64_t kMemoryPerByte = 16;  // of stored text, while it is being worked on

}  // namespace

// Turns texts into a run, one batch after the other.
class TextIndexer::Worker {
 public:
  explicit Worker(const ParsedInfobase& infobase)
      : textField_(infobase.textField),
        record_(batch_, infobase.textField),
        old_(batch_, infobase.textField),
        recordParser_(&record_, infobase),
        oldParser_(&old_, infobase) {}

  void Index(std::vector<Text> texts, const storage::TextSeed* seed) {
    lengths_.clear();
    words_ = 0;
    for (Text& text : texts) {
      if (text.record == kGone) {
        Remove(text, seed);
        continue;
      }
      const std::vector<uint8_t> bytes =
          storage::UnpackText(text.stored.mode, std::move(text.stored.bytes), seed);
      batch_.BeginRecord(text.record, text.position);
      recordParser_.newRecord(text.level);
      recordParser_.writeRecord(bytes);
      const uint32_t length = recordParser_.closeRecord();
      lengths_.push_back(storage::Log2_53(length));
      words_ += length;
    }
    run_ = batch_.Finish();
  }

  void Start(std::vector<Text> texts, const storage::TextSeed* seed) {
    thread_.Start([this, seed, texts = std::make_shared<std::vector<Text>>(std::move(texts))] {
      try {
        Index(std::move(*texts), seed);
      } catch (...) {
        failure_ = std::current_exception();
      }
    });
  }
  void Wait() {
    thread_.Wait();
    if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
  }

  std::vector<uint8_t> TakeRun() { return std::exchange(run_, {}); }
  std::vector<uint8_t> TakeLengths() { return std::exchange(lengths_, {}); }
  uint64_t TakeWords() { return std::exchange(words_, 0); }

 private:
  void Remove(Text& text, const storage::TextSeed* seed) {
    old_.MentionContainer(textField_);
    if (!IsNone(text.level)) old_.MentionContainer(text.level);
    if (text.stored.bytes.empty()) return;
    std::vector<uint8_t> bytes;
    try {
      bytes = storage::UnpackText(text.stored.mode, std::move(text.stored.bytes), seed);
    } catch (const common::DamagedBytes&) {
      return;  // whoever replaces a damaged text must be able to save
    }
    oldParser_.newRecord(text.level);
    oldParser_.writeRecord(bytes);
    oldParser_.closeRecord();
  }

  const STAVID textField_;
  TermBatch batch_;
  ParseSingleRecord record_;
  ParseRecordForDelete old_;
  ParseSif recordParser_, oldParser_;

  std::vector<uint8_t> run_, lengths_;
  uint64_t words_ = 0;
  std::exception_ptr failure_;
  common::CThreadPoolThread thread_;  // ends first
};

TextIndexer::TextIndexer(CInfobase& infobase, CIndexSession& session, uint64_t memory)
    : infobase_(infobase),
      session_(session),
      processors_(std::max(1u, std::thread::hardware_concurrency())),
      mostBytes_(std::clamp(memory / kMemoryPerByte / processors_, kLeastText, kMostText)) {}
TextIndexer::~TextIndexer() = default;

void TextIndexer::Add(const storage::CTumbler& position, const STAVID& level, StoredText text) {
  Add({std::move(text), level, session_.AddRecord(position), position});
}
void TextIndexer::Remove(const STAVID& level, StoredText text) {
  Add({std::move(text), level, kGone, {}});
}

void TextIndexer::Add(Text text) {
  if (text.stored.mode == TextMode::WithSeed && !seed_) seed_ = &GetTextSeed(infobase_);
  waitingBytes_ += text.stored.bytes.size() + 1;
  waiting_.push_back(std::move(text));
  if (waitingBytes_ >= mostBytes_) HandOut();
}

// Work goes round, so that it comes back in the order of the records.
void TextIndexer::HandOut() {
  if (!fields_) fields_ = std::make_unique<KnownFields>(infobase_);
  if (workers_.size() < processors_) {
    ParsedInfobase known = GetParsedInfobase(infobase_);
    known.fields = fields_.get();
    workers_.push_back(std::make_unique<Worker>(known));
    next_ = workers_.size() - 1;
  } else {
    next_ = (next_ + 1) % workers_.size();
    Collect(*workers_[next_]);
  }
  waitingBytes_ = 0;
  workers_[next_]->Start(std::exchange(waiting_, {}), seed_);
}

void TextIndexer::Collect(Worker& worker) {
  worker.Wait();
  session_.AddRun(worker.TakeRun());
  const std::vector<uint8_t> lengths = worker.TakeLengths();
  lengths_.insert(lengths_.end(), lengths.begin(), lengths.end());
  words_ += worker.TakeWords();
}

void TextIndexer::Finish() {
  if (workers_.empty()) {  // little work is done at once, without threads
    Worker worker(GetParsedInfobase(infobase_));
    worker.Index(std::exchange(waiting_, {}), seed_);
    Collect(worker);
    return;
  }
  if (!waiting_.empty()) HandOut();
  for (size_t i = 0; i < workers_.size(); ++i) Collect(*workers_[++next_ % workers_.size()]);
  workers_.clear();
}

}  // namespace engine
