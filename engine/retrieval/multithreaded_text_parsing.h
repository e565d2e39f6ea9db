// Parses the texts of many records. They are read on the calling thread, and decompressed and parsed on other
// threads.
#pragma once

#include <future>
#include <list>
#include <thread>

#include "engine/retrieval/query_backend.h"

namespace retrieval {

// The texts of several consecutive records.
struct TextBatch {
  uint32_t first = 0;  // ordinal of the first record
  std::vector<engine::PackedText> texts;
};

// Calls `parse(infobase, batch)` on any thread, and passes each result to `useResult` on the calling thread,
// in the order of the records. `searchedWordCount` is the number of words that `parse` searches for in each
// text. If there are many such words, the batches are smaller, because a large batch could take seconds.
// During this time, the query can't be canceled. The results of a large batch could also take gigabytes.
template <class Parse, class Take>
void ParseTexts(QueryBackend& infobase, const storage::Set& records, size_t searchedWordCount,
                const Parse& parse, Take&& useResult) {
  using Found = std::invoke_result_t<const Parse&, const engine::ParsedInfobase&, const TextBatch&>;
  struct Job {
    TextBatch batch;
    // Must come after `batch`, so that it is destroyed first. The destructor waits for the thread that reads
    // the batch.
    std::future<Found> found;
  };
  constexpr size_t kMaxBatchBytes = 256 * 1024, kFewWords = 10;
  const size_t batchBytes = kMaxBatchBytes / (searchedWordCount / kFewWords + 1) + 1;
  std::shared_ptr<engine::FieldSource> fields;  // created only if other threads are needed
  std::list<Job> jobs;
  storage::LongLoop loop;
  for (storage::SetCursor at(records); !at.AtEnd();) {
    TextBatch& batch = jobs.emplace_back().batch;
    batch.first = at.Ordinal();
    for (size_t bytes = 0; bytes < batchBytes && !at.AtEnd(); at.Next()) {
      loop.CountStep();
      bytes += sizeof(engine::PackedText) +
               batch.texts.emplace_back(infobase.ReadPackedText(at.Position())).bytes.size();
    }
    engine::ParsedInfobase parsed = infobase.GetParserContext();
    if (jobs.size() == 1 && at.AtEnd()) return useResult(parse(parsed, batch));
    if (!fields) fields = infobase.GetAllFields();
    parsed.fields = fields.get();
    jobs.back().found = std::async([&parse, &batch, parsed] { return parse(parsed, batch); });
    for (; jobs.size() > (at.AtEnd() ? 0 : std::thread::hardware_concurrency()); jobs.pop_front())
      useResult(jobs.front().found.get());
  }
}

}  // namespace retrieval
