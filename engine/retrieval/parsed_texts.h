// The texts of many records are read on the calling thread, and expanded and parsed on others.
#pragma once

#include <future>
#include <list>
#include <thread>

#include "engine/retrieval/searched_infobase.h"

namespace retrieval {

// Some of the records, in a row.
struct TextBatch {
  uint32_t first = 0;  // the ordinal of the first one
  std::vector<engine::PackedText> texts;
};

// `parse(infobase, batch)` runs on any thread, and `take` gets its results on this one, in the order of the
// records.
template <class Parse, class Take>
void ParseTexts(SearchedInfobase& infobase, const storage::Set& records, const Parse& parse,
                Take&& useResult) {
  using Found = std::invoke_result_t<const Parse&, const engine::ParsedInfobase&, const TextBatch&>;
  struct Job {
    TextBatch batch;
    std::future<Found> found;  // destroyed before `batch`: waits for the thread that reads it
  };
  constexpr size_t kBatchBytes = 256 * 1024;
  std::shared_ptr<engine::FieldSource> fields;  // once there is work for other threads
  std::list<Job> jobs;
  storage::LongLoop loop;
  for (storage::SetCursor at(records); !at.AtEnd();) {
    TextBatch& batch = jobs.emplace_back().batch;
    batch.first = at.Ordinal();
    for (size_t bytes = 0; bytes < kBatchBytes && !at.AtEnd(); at.Next()) {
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
