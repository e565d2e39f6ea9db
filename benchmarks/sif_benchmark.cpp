// Measures reading and writing record text, which is necessary whenever a record is shown, copied or merged.
// Compares it with a simple loop over the same bytes.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "common/record_text_parsing_and_serialization.h"

namespace {

using common::Bytes;

struct Target : tagTAVWRITE {
  Target() {
    write = [](tagTAVWRITE* self, const void* bytes, uint32_t count) {
      auto* from = static_cast<const uint8_t*>(bytes);
      auto& text = static_cast<Target*>(self)->text;
      text.insert(text.end(), from, from + count);
      return 1;
    };
  }
  std::vector<uint8_t> text;
};

uintptr_t Word(const void* pointer) {
  return reinterpret_cast<uintptr_t>(pointer);
}

// Creates sentences in fields. Every second sentence is bold, and each paragraph has eight sentences.
std::vector<uint8_t> MakeText() {
  constexpr char kSentence[] = "The tenant shall give notice in writing before the end of the term. ";
  const STAVID field{1234, 0, 99, 0};
  tagTAVCHARA format{};
  format.size = sizeof format;
  format.mask = TAVCHAR_BOLD;
  Target target;
  common::CWriteSIF writer(&target, nullptr, common::SifMode::kStored);
  for (int i = 0; i < 20000; ++i) {
    format.bold = i & 1;
    writer.WriteTxr(TXR_CHARFORMAT, Word(&format));
    writer.WriteTxr(TXR_FIELD, 1, Word(&field));
    writer.WriteTxr(TXR_TEXT, Word(kSentence), sizeof kSentence - 1);
    writer.WriteTxr(TXR_FIELD, 0, Word(&field));
    if (i % 8 == 7) writer.WriteTxr(TXR_END_PARA);
  }
  writer.Finish();
  return std::move(target.text);
}

const std::vector<uint8_t>& Text() {
  static const std::vector<uint8_t> text = MakeText();
  return text;
}

void Count(benchmark::State& state) {
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(Text().size()));
}

void Scan(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(std::count(Text().begin(), Text().end(), uint8_t{4}));
  Count(state);
}

int CountToken(void* tokens, uint32_t, uintptr_t, uintptr_t) {
  return ++*static_cast<size_t*>(tokens) > 0;
}

void Read(benchmark::State& state) {
  size_t tokens = 0;
  for (auto _ : state) common::CReadSIF(CountToken, &tokens, Bytes(Text()));
  Count(state);
}

void Write(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(MakeText());
  Count(state);
}

BENCHMARK(Scan);
BENCHMARK(Read);
BENCHMARK(Write);

}  // namespace
