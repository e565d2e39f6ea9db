// Divides many texts into terms. The texts are parsed on as many threads as the computer has processors. Only
// the calling thread reads from the infobase or writes to it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/thread.h"
#include "engine/index/index_session.h"
#include "engine/index/record_term_collectors.h"
#include "engine/model/field_definition_cache.h"
#include "engine/storage/encoding/text_compression.h"

namespace engine {

struct StoredText {
  common::Bytes bytes;  // the indexer copies these bytes
  storage::TextMode mode = storage::TextMode::Plain;
};

class TextIndexer {
 public:
  // `textCount` is the number of texts that will be added or removed. `memoryLimit` is the memory, in bytes,
  // that can be used for all texts that are processed at the same time.
  TextIndexer(CInfobase& infobase, CIndexSession& session, uint64_t textCount, uint64_t memoryLimit);
  ~TextIndexer();  // waits for its threads

  // Adds the text of a record to the index. The records must be added in the order of their positions.
  void Add(const storage::CTumbler& position, const STAVID& level, StoredText text);
  // Removes the old text of a record from the index. The text may be empty. `oldLevel` is the level that the
  // record had. It is zero if the record was not a heading, or if this level no longer exists.
  void Remove(const STAVID& oldLevel, StoredText oldText);
  void FinishIndexing();

  // These functions return the encoded lengths of the added records, in the same order, and the total number
  // of their words. They must be called after `FinishIndexing`.
  const std::vector<uint8_t>& GetLengthCodes() const { return lengths_; }
  uint64_t GetWordCount() const { return words_; }

 private:
  struct Text {
    size_t size;
    storage::TextMode mode;
    uint32_t record;
    STAVID level;
  };
  // The texts that a thread receives at once. The indexer gets the object back later, and reuses its memory.
  struct Texts {
    std::vector<Text> list;
    std::vector<uint8_t> bytes;  // all texts, without separators
    RecordNumberToPositionMap positions;
  };
  class Worker;

  void Add(uint32_t record, const storage::CTumbler& position, const STAVID& level, StoredText text);
  void StartWorker();
  void CollectResults(Worker& worker);

  CInfobase& infobase_;
  CIndexSession& session_;
  const size_t processors_;
  const size_t maxTexts_, maxBytes_;         // maximum that a thread receives at once
  const storage::TextSeed* seed_ = nullptr;  // loaded when a text needs it
  // The word rules (`WordRule`) that the infobase itself doesn't use. They are needed only for a shadow,
  // because its old texts may have been indexed with any of them.
  std::vector<std::unique_ptr<const LanguageInfo>> otherRules_;
  std::unique_ptr<FieldsForThreads> fields_;
  Texts pending_;
  std::vector<std::unique_ptr<Worker>> workers_;
  size_t next_ = 0;  // index of the worker started last; the next one in `workers_` has the oldest texts
  std::vector<uint8_t> lengths_;
  uint64_t words_ = 0;
};

}  // namespace engine
