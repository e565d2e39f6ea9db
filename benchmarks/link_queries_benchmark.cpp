// Measures what an import does with each query link: it checks the query and encodes it. There is nothing to
// compare this with; 100,000 links should take less than a second.
#include <benchmark/benchmark.h>

#include "query/conversion/query_translation_dispatcher.h"

static void CheckAndEncode100000(benchmark::State& state) {
  std::vector<std::string> queries;
  for (int i = 0; i < 100000; ++i)
    queries.push_back("[Level Chapter: \"section " + std::to_string(i) +
                      "\"] and [Field Year: > 1990] oak or ash%");
  for (auto _ : state) {
    query::QueryTranslationDispatcher components(0x409);
    for (const std::string& text : queries)
      if (components.Translate(text).code != QUERY_OK || components.Encode(text).code != QUERY_OK)
        return state.SkipWithError("The query component is missing.");
  }
}
BENCHMARK(CheckAndEncode100000)->Unit(benchmark::kMillisecond);
