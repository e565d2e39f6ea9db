// Measures the parser for record text, which is used for indexing, hits and sorting. Compares it with a
// simple loop over the same bytes, and with the minimum that any parser must do: finding the words and
// creating their sort keys.
#include <benchmark/benchmark.h>

#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "engine/text/word_and_value_parser.h"

namespace {

using engine::LanguageInfo;

const LanguageInfo& Language() {
  static const LanguageInfo language("", "tavenu4.dll");
  return language;
}

constexpr STAVID kTextField{1}, kTagField{2}, kLevel{7};

// Creates records with about 400 characters. They consist of common words, of which the most common ones
// occur most often. Some words are formatted. If `withFields` is true, every third sentence is in a field.
std::vector<std::string> MakeRecords(bool withFields) {
  const char* word = nullptr;
  Language().NL_GetDefaultGoWordsTable(&word, nullptr, 0);
  std::vector<std::string> words;
  for (; *word; word += strlen(word) + 1) words.push_back(word);
  std::mt19937 random(1);
  const std::string begin = {16, 0, 2, 2, 100}, end = {16, 1, 2, 2, 100};
  std::vector<std::string> records(10000);
  for (std::string& record : records) {
    record = "\x09";
    while (record.size() < 400) {
      const bool inField = withFields && random() % 3 == 0;
      if (inField) record += begin;
      for (size_t length = 5 + random() % 20; length > 0; --length) {
        std::string next = words[random() % (1 + random() % words.size())];
        if (random() % 40 == 0) next = std::to_string(random() % 3000);
        if (random() % 30 == 0) next = "\x0E\x01" + next + "\x0E\x02";
        record += next + (length == 1 ? "." : random() % 12 ? " " : ", ");
      }
      if (inField) record += end;
      record += " \x0A";
    }
    record += "\x04";
  }
  return records;
}
const std::vector<std::string>& Records(int64_t withFields) {
  static const std::vector<std::string> records[] = {MakeRecords(false), MakeRecords(true)};
  return records[withFields];
}

void Finish(benchmark::State& state) {
  size_t size = 0;
  for (const std::string& record : Records(state.range(0))) size += record.size();
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * size));
  state.SetLabel(state.range(0) ? "with fields" : "plain");
}

void PlainScan(benchmark::State& state) {
  for (auto _ : state) {
    uint32_t sum = 0;
    for (const std::string& record : Records(state.range(0)))
      for (char character : record) {
        sum = sum * 31 + static_cast<uint8_t>(character);
        benchmark::DoNotOptimize(sum);
      }
  }
  Finish(state);
}

void WordsAndKeysAlone(benchmark::State& state) {
  auto makeKey = [](void*, const char* word, uint32_t length, uint32_t, uint32_t, uint32_t, uint32_t,
                    uint32_t) -> int32_t {
    uint8_t key[engine::kMaxKey];
    benchmark::DoNotOptimize(Language().MakeSortKey({word, length}, false, key));
    benchmark::DoNotOptimize(key);
    return 0;
  };
  uint32_t resume = 0, count = 0;
  for (auto _ : state)
    for (const std::string& record : Records(state.range(0)))
      Language().ParseText(makeKey, nullptr, record, NL_COMPLETE, &resume, &count);
  Finish(state);
}

class Count : public engine::ParseInfo {
 public:
  void Term(common::Bytes key, const engine::TextPosition&, uint32_t, const STAVID*) override {
    sum += key.size();
  }
  size_t sum = 0;
};

class Fields : public engine::FieldSource {
 public:
  std::optional<engine::FieldDefinition> FindField(const STAVID&) override {
    return engine::FieldDefinition{engine::kTextType, engine::kIndexWords | engine::kIndexInOuterField};
  }
};

void ParseRecords(benchmark::State& state) {
  Count count;
  Fields fields;
  engine::ParseSif parser(&count, {&Language(), &fields, kTextField, kTagField, true});
  for (auto _ : state)
    for (const std::string& record : Records(state.range(0))) {
      parser.newRecord(kLevel);
      parser.writeRecord({reinterpret_cast<const uint8_t*>(record.data()), record.size()});
      benchmark::DoNotOptimize(parser.closeRecord());
    }
  Finish(state);
}

BENCHMARK(PlainScan)->Arg(0);
BENCHMARK(WordsAndKeysAlone)->Arg(0)->Arg(1);
BENCHMARK(ParseRecords)->Arg(0)->Arg(1);

}  // namespace
