// Measures word breaking and sort keys, which are needed for every word of a text. Compares them with a
// simple loop over the same bytes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "language/language_module_interface.h"
#include "platform/dynamic_library_loading.h"

namespace {

// A language module that is loaded and initialized on construction. If either fails, the program
// ends, so an existing object is ready for use. The module is never unloaded, which keeps the
// functions from `Find` valid.
class Module {
 public:
  explicit Module(const char* name) : handle_(platform::LoadModule(name)) {
    // This text is printed if the module can't be loaded, because then `NL_Init` isn't called and
    // can't replace it.
    char error[512] = "no such module";
    const auto init = Find<NL_Init_Func>("NL_Init");
    if (!init || init(error, sizeof(error), 0) != NL_OK) {
      fprintf(stderr, "%s: %s\n", name, error);
      exit(1);
    }
  }
  // The caller must choose the type that belongs to the name, because the cast can't check it.
  template <typename Function>
  Function* Find(const char* name) const {
    return handle_ ? reinterpret_cast<Function*>(platform::FindModuleProcedure(handle_, name)) : nullptr;
  }

 private:
  void* handle_;
};

const Module& GetModule(int64_t german) {
  // The first call loads both modules, whichever language is asked for, so both must be present.
  static const Module english("tavenu4"), other("tavdeu4");
  return german ? other : english;
}

// Returns sentences with common words of the language, some capitalized words and numbers. The more common a
// word is, the more often it occurs.
const std::string& GetText(int64_t german) {
  // Each text is made once and kept, because the library calls a benchmark function several times.
  static std::string texts[2];
  std::string& text = texts[german];
  if (!text.empty()) return text;
  const char* word = nullptr;
  GetModule(german).Find<NL_GetDefaultGoWordsTable_Func>("NL_GetDefaultGoWordsTable")(&word, nullptr, 0);
  std::vector<std::string> words;
  // The table holds words that each end with a zero byte, and an empty word marks its end.
  for (; *word; word += strlen(word) + 1) words.push_back(word);
  std::mt19937 random(1);
  const auto toUpper = GetModule(german).Find<NL_ToUpper_Func>("NL_ToUpper");
  // The size is checked only between sentences, so the text ends up slightly larger than 4 MB.
  while (text.size() < 4 << 20) {
    for (size_t length = 5 + random() % 20; length > 0; --length) {
      // The inner number sets a random limit and the outer one picks below it, which favours the
      // start of the table. Of four words, the first is chosen in 52% of cases and the last in 6%.
      std::string next = words[random() % (1 + random() % words.size())];
      // The cast to `uint8_t` keeps characters above 127 from becoming negative numbers.
      if (random() % 8 == 0) next[0] = static_cast<char>(toUpper(static_cast<uint8_t>(next[0])));
      if (random() % 40 == 0) next = std::to_string(random() % 3000);
      if (length > 1) next += random() % 12 ? " " : ", ";
      text += next;
    }
    text += ". ";
  }
  return text;
}

// Uses the size of the whole text for each benchmark, so that their speeds can be compared
// directly.
void Finish(benchmark::State& state) {
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * GetText(state.range(0)).size()));
  state.SetLabel(state.range(0) ? "German" : "English");
}

void PlainScan(benchmark::State& state) {
  const std::string& text = GetText(state.range(0));
  for (auto _ : state) {
    uint32_t sum = 0;
    for (char character : text) {
      sum = sum * 31 + static_cast<uint8_t>(character);
      // Forces the compiler to produce the sum after each byte. Otherwise it could shorten the
      // loop or remove it.
      benchmark::DoNotOptimize(sum);
    }
  }
  Finish(state);
}

// Does nothing, so that only the work of the module is measured.
int32_t IgnoreWord(void*, const char*, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) {
  return 0;
}

void BreakWords(benchmark::State& state) {
  const std::string& text = GetText(state.range(0));
  const auto parse = GetModule(state.range(0)).Find<NL_ParseText_Func>("NL_ParseText");
  for (auto _ : state) parse(IgnoreWord, nullptr, text.data(), text.size(), NL_COMPLETE, nullptr, nullptr);
  Finish(state);
}

// The difference from `BreakWords` is the cost of finding stop words.
void BreakWordsAndFindStopWords(benchmark::State& state) {
  const std::string& text = GetText(state.range(0));
  const auto parse = GetModule(state.range(0)).Find<NL_ParseText_Func>("NL_ParseText");
  for (auto _ : state)
    parse(IgnoreWord, nullptr, text.data(), text.size(), NL_COMPLETE | NL_STOPWORDS, nullptr, nullptr);
  Finish(state);
}

// Measures only the creation of sort keys. The words are found before the measurement starts.
void MakeSortKeys(benchmark::State& state) {
  const std::string& text = GetText(state.range(0));
  // Static, because the callback is a plain function pointer and its lambda can't capture
  // anything. The words of the previous call must therefore be cleared.
  static std::vector<std::string_view> words;
  words.clear();
  auto keepWord = [](void*, const char* word, uint32_t length, uint32_t, uint32_t, uint32_t, uint32_t,
                     uint32_t) -> int32_t {
    words.emplace_back(word, length);
    return 0;
  };
  GetModule(state.range(0))
      .Find<NL_ParseText_Func>("NL_ParseText")(keepWord, nullptr, text.data(), text.size(), NL_COMPLETE,
                                               nullptr, nullptr);
  const auto makeKey =
      GetModule(state.range(0)).Find<NL_ConvertStringToSortKey_Func>("NL_ConvertStringToSortKey");
  const int32_t withCase = static_cast<int32_t>(state.range(1));
  for (auto _ : state)
    for (std::string_view word : words) {
      uint8_t key[255];
      uint32_t length = 0;
      makeKey(word.data(), word.size(), withCase, key, sizeof(key), &length);
      benchmark::DoNotOptimize(key);
    }
  Finish(state);
}

BENCHMARK(PlainScan)->Arg(0)->Arg(1);
BENCHMARK(BreakWords)->Arg(0)->Arg(1);
BENCHMARK(BreakWordsAndFindStopWords)->Arg(0)->Arg(1);
// Runs all four combinations. The first number selects the language, the second is passed on as
// `withCase`.
BENCHMARK(MakeSortKeys)->ArgNames({"german", "case"})->ArgsProduct({{0, 1}, {0, 1}});

}  // namespace
