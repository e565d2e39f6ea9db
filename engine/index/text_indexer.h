// Breaks many texts into terms, on as many threads as the machine has processors. What is read from the
// infobase and what is written to it stays on the calling thread.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/thread.h"
#include "engine/index/index_session.h"
#include "engine/index/text_terms.h"
#include "engine/model/fields.h"
#include "engine/storage/encoding/text_compression.h"

namespace engine {

struct StoredText {
  common::Bytes bytes;  // the indexer copies them
  storage::TextMode mode = storage::TextMode::Plain;
};

class TextIndexer {
 public:
  // `texts`: how many there will be. `memory`: for all that are being worked on.
  TextIndexer(CInfobase& infobase, CIndexSession& session, uint64_t textCount, uint64_t memoryLimit);
  ~TextIndexer();  // waits for its threads

  // A record that comes into the index; behind all before.
  void Add(const storage::CTumbler& position, const STAVID& level, StoredText text);
  // What a record, which may have had no text, leaves behind. `level`: whose record it no longer is, or none.
  void Remove(const STAVID& level, StoredText text);
  void Finish();

  // Of the records that came in, in their order; after `Finish`.
  const std::vector<uint8_t>& GetLengthCodes() const { return lengths_; }
  uint64_t GetWordCount() const { return words_; }

 private:
  struct Text {
    size_t size;
    storage::TextMode mode;
    uint32_t record;
    STAVID level;
  };
  // What a thread is given at once. Its memory goes round with it.
  struct Texts {
    std::vector<Text> list;
    std::vector<uint8_t> bytes;  // one behind the other
    RecordPositions positions;
  };
  class Worker;

  void Add(uint32_t record, const storage::CTumbler& position, const STAVID& level, StoredText text);
  void StartWorker();
  void CollectResults(Worker& worker);

  CInfobase& infobase_;
  CIndexSession& session_;
  const size_t processors_;
  const size_t maxTexts_, maxBytes_;               // given to a thread at once
  const storage::TextSeed* seed_ = nullptr;        // once a text needs it
  std::unique_ptr<const LanguageInfo> otherRule_;  // by which a shadow's texts may have been indexed
  std::unique_ptr<FieldsForThreads> fields_;
  Texts pending_;
  std::vector<std::unique_ptr<Worker>> workers_;
  size_t next_ = 0;  // the worker that has the oldest work
  std::vector<uint8_t> lengths_;
  uint64_t words_ = 0;
};

}  // namespace engine
