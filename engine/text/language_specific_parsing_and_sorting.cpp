/*
 * Chooses a language module, loads it, and carries calls between the engine and the functions that
 * the module exports. The constructor tries a chain of candidates, loads the one it finds, binds
 * the exported functions to the object's pointers and then initializes the module; the destructor
 * shuts it down before the library is unloaded. For word parsing, text first goes through
 * NormalizedText with the object's word rule, and the positions found are converted back to the
 * original text. Callbacks gather the results in structures on the caller's stack. Patterns are
 * checked against a key range first, and by text only within it.
 */
#include "engine/text/language_specific_parsing_and_sorting.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "common/exception.h"
#include "common/locale.h"
#include "common/registry_options.h"
#include "language/enu/strings.h"
#include "platform/clock.h"
#include "platform/dynamic_library_loading.h"

namespace engine {
namespace {

// The values below this key map the name of a module to its file name. The default setting lies
// among them but holds only a file name, so code that lists modules has to skip it.
constexpr char kModulesPath[] = "Software\\Brixa\\4\\Server\\LanguageModules";
constexpr char kDefaultModule[] = "Default";  // setting that contains the file name of the default module
// The placeholder is filled in for a locale, which leads to names such as TAVDEU4.DLL for 0x0407.
constexpr char kModulePattern[] = "TAV%s4.DLL";
constexpr char kFallbackModule[] = "TAVENU4.DLL";
constexpr size_t kTextSize = 512;

// Reports whether a file is registered as a language module in the settings. Any other file that an infobase
// specifies must not even be opened.
bool IsRegisteredFile(const std::string& file) {
  // Only a plain file name may pass, so a name like "./tavdeu4.so" is refused before it is
  // compared with anything. An empty name is refused too.
  if (file.empty() || file.find_first_of("/\\") != std::string::npos || file.find("..") != std::string::npos)
    return false;
  std::string name, registered;
  // Both sides are converted to the platform's form of a module file name, so the two spellings
  // needn't be identical. The loop doesn't skip the default setting, so the file named there
  // counts as registered as well.
  for (common::CRegistryIterator i(common::kBothRoots, kModulesPath); i.GetName(&name, &registered); ++i)
    if (platform::MakeModuleFileName(registered) == platform::MakeModuleFileName(file)) return true;
  return false;
}

// Walks from the given locale through its fallbacks until a module can be read. Without a locale,
// or when the chain ends, the result is empty and the caller goes on to its last resort.
std::optional<LanguageModule> FindForLocale(std::optional<uint32_t> locale) {
  for (; locale; locale = common::FindFallbackLocale(*locale, true)) {
    const std::string file = common::GetLocaleFileName(kModulePattern, *locale);
    // `continue` still runs the loop's step, so a locale without a file name leads to its fallback
    // instead of ending the search.
    if (file.empty()) continue;
    if (auto found = LanguageInfo::GetModuleInfoByName(file)) return found;
  }
  return std::nullopt;
}

// Each step runs only if the earlier ones found nothing. With the unknown name "Klingon" and no
// file, the lookup by name fails, the empty file isn't registered, the settings and the locale are
// skipped because a name was given, and the fallback module is used.
std::optional<LanguageModule> FindModule(const std::string& name, const std::string& file) {
  std::optional<LanguageModule> found;
  if (!name.empty()) found = LanguageInfo::GetModuleInfoByID(name);
  // The name is passed along, so a registered file that contains a different module than the
  // requested one is rejected. An empty name accepts whatever module the file contains.
  if (!found && IsRegisteredFile(file)) found = LanguageInfo::GetModuleInfoByName(file, name);
  if (!found && name.empty()) {
    // This file name comes from the local settings and not from an infobase, so it isn't checked
    // with IsRegisteredFile.
    if (auto chosen = common::ReadOption(common::kBothRoots, kModulesPath, kDefaultModule))
      found = LanguageInfo::GetModuleInfoByName(*chosen);
    if (!found) found = FindForLocale(common::GetLanguageID());
  }
  if (!found) found = LanguageInfo::GetModuleInfoByName(kFallbackModule);
  return found;
}

common::Bytes AsBytes(std::string_view key) {
  return {reinterpret_cast<const uint8_t*>(key.data()), key.size()};
}

// Undoes PackDate and PackTime together with the next two functions. March 4, 1999 is packed as
// 1999 << 16 | 3 << 8 | 4 = 131007236, from which they return 1999, 3 and 4. The mask has 15 bits
// because packing keeps the sign bit clear.
constexpr int32_t High(int32_t packed) {
  return packed >> 16 & 0x7FFF;
}
constexpr int32_t Middle(int32_t packed) {
  return packed >> 8 & 0xFF;
}
constexpr int32_t Low(int32_t packed) {
  return packed & 0xFF;
}

// Exchanges both characters in a single pass, so a character that has just been written is never
// replaced again. The length stays the same.
void Replace(std::span<char> text, char one, char other, char byOne, char byOther) {
  for (char& character : text)
    character = character == one ? byOne : character == other ? byOther : character;
}

// Reports whether a text matches a pattern with the given wildcards. After a mismatch, lets the last `anyRun`
// match one more character, and tries again.
bool Matches(std::string_view pattern, std::string_view text, char anyCharacter, char anyRun) {
  // `p` and `t` are the positions in pattern and text. `behindRun` is the pattern position after
  // the last run wildcard, and `runEnd` is where the text matched by that wildcard currently ends.
  // For "*a?" and "aab", the first try uses up the pattern after "aa"; the run then takes over the
  // first "a", and the second try matches "ab".
  size_t p = 0, t = 0;
  size_t behindRun = std::string_view::npos, runEnd = 0;
  while (t < text.size()) {
    // The run wildcard is tested before literal characters. Otherwise the same character in the
    // text would be matched literally and the wildcard would lose its meaning.
    if (p < pattern.size() && pattern[p] == anyRun) {
      behindRun = ++p;
      runEnd = t;
      if (behindRun == pattern.size()) return true;
    } else if (p < pattern.size() && (pattern[p] == text[t] || pattern[p] == anyCharacter)) {
      ++p;
      ++t;
    } else if (behindRun != std::string_view::npos) {
      p = behindRun;
      // `runEnd` grows with each retry, so the loop must end. Going back to the last run is
      // enough, because a longer match for an earlier run would only leave less text for the rest
      // of the pattern.
      t = ++runEnd;
    } else {
      return false;
    }
  }
  // The text is used up, so what remains of the pattern may consist only of runs, which can match
  // nothing. "ab**" therefore matches "ab", while "?" doesn't match an empty text.
  return pattern.find_first_not_of(anyRun, p) == std::string_view::npos;
}

}  // namespace

std::optional<LanguageModule> LanguageInfo::GetModuleInfoByName(const std::string& file,
                                                                std::string_view name) {
  common::CSharedLibrary library;
  try {
    // A file that can't be loaded is an ordinary outcome here. It becomes an empty result so that
    // FindModule can try its next candidate. The local library object ends with this function, so
    // the constructor has to load the chosen file again.
    library = common::CSharedLibrary(file);
  } catch (const common::CException&) {
    return std::nullopt;
  }
  const auto getInfo = library.TryFindProcedure<NL_GetModuleInfo_Func>("NL_GetModuleInfo");
  if (!getInfo) return std::nullopt;
  // Holds 128 characters and a terminator. It starts out empty, so the name is a valid string even
  // if the module writes nothing.
  char ownName[129] = "";
  LanguageModule module{.file = file};
  getInfo(ownName, sizeof(ownName), &module.locale, &module.codePage);
  module.name = ownName;
  if (!name.empty() && name != module.name) return std::nullopt;
  return module;
}

std::optional<LanguageModule> LanguageInfo::GetModuleInfoByID(std::string_view name) {
  if (name.empty()) return std::nullopt;
  const auto file = common::ReadOption(common::kBothRoots, kModulesPath, name);
  // The name is checked against the module's own name as well, so a setting that points to the
  // file of another module yields nothing.
  return file ? GetModuleInfoByName(*file, name) : std::nullopt;
}

std::vector<std::string> LanguageInfo::EnumerateLanguageModules() {
  std::vector<std::string> names;
  std::string name;
  // Reads only the machine's settings, whereas the lookups by name and by file search both roots.
  // A module registered elsewhere can thus be bound without being listed here.
  for (common::CRegistryIterator i(common::kMachineRoot, kModulesPath); i.GetName(&name); ++i)
    if (name != kDefaultModule) names.push_back(name);
  return names;
}

LanguageInfo::LanguageInfo(const std::string& name, const std::string& file) {
  const auto found = FindModule(name, file);
  if (!found)
    common::CException::Throw(TAV_FAILED, msg::kMissingLanguageModule, {name.empty() ? file : name});
  module_ = *found;
  // From here on the library stays loaded as long as the object lives, because the bound pointers
  // lead into it.
  library_ = common::CSharedLibrary(module_.file);
#define ENGINE_NL_BIND(function) function = library_.FindProcedure<function##_Func>(#function);
#define ENGINE_NL_TRY_TO_BIND(function) function = library_.TryFindProcedure<function##_Func>(#function);
  // The lists in the header declare, bind and copy the pointers, so a function added there is
  // handled in all three places. Optional functions may end up null and must be tested before each
  // call.
  ENGINE_NL_FUNCTIONS(ENGINE_NL_BIND)
  ENGINE_NL_WORD_FUNCTIONS(ENGINE_NL_BIND)
  ENGINE_NL_OPTIONAL_FUNCTIONS(ENGINE_NL_TRY_TO_BIND)
#undef ENGINE_NL_BIND
#undef ENGINE_NL_TRY_TO_BIND
  terminate_ = library_.FindProcedure<NL_Terminate_Func>("NL_Terminate");

  char error[kTextSize] = "";
  // Throwing from the constructor means that the destructor doesn't run, so NL_Terminate isn't
  // called for a module whose initialization failed. The member `library_` is still destroyed.
  if (library_.FindProcedure<NL_Init_Func>("NL_Init")(error, sizeof(error), 0) != NL_OK)
    throw common::CException(TAV_FAILED, error);
  if (name.empty()) return;
  const auto start = library_.TryFindProcedure<NL_InitDictionary_Func>("NL_InitDictionary");
  const auto stop = library_.TryFindProcedure<NL_TerminateDictionary_Func>("NL_TerminateDictionary");
  // The pointer is stored only after the dictionary has started, and only if it can also be
  // stopped. It thus serves as the flag for HasDictionary and tells the destructor what to end. A
  // dictionary that doesn't start isn't an error.
  if (start && stop && start("", error, sizeof(error)) == NL_OK) terminateDictionary_ = stop;
}

// Copies the function pointers but leaves `library_` unloaded and `terminate_` null. The pointers
// lead into the library of `bound`, which is why that object has to live longer. The copied
// `terminateDictionary_` only keeps HasDictionary correct.
LanguageInfo::LanguageInfo(const LanguageInfo& bound, WordRule rule)
    : rule_(rule), module_(bound.module_), terminateDictionary_(bound.terminateDictionary_) {
#define ENGINE_NL_TAKE_OVER(name) name = bound.name;
  ENGINE_NL_FUNCTIONS(ENGINE_NL_TAKE_OVER)
  ENGINE_NL_WORD_FUNCTIONS(ENGINE_NL_TAKE_OVER)
  ENGINE_NL_OPTIONAL_FUNCTIONS(ENGINE_NL_TAKE_OVER)
#undef ENGINE_NL_TAKE_OVER
}

LanguageInfo::~LanguageInfo() {
  // Objects without a module and objects that share one end here, so the module is shut down once,
  // by the object that loaded it. For that object, the dictionary ends before the module, and the
  // library is unloaded only after this body has finished.
  if (!library_.IsLoaded()) return;
  if (terminateDictionary_) terminateDictionary_();
  terminate_();
}

int LanguageInfo::Compare(common::Bytes a, common::Bytes b) {
  const size_t common = std::min(a.size(), b.size());
  // memcmp must not receive null pointers even for a length of 0, and an empty key may have one,
  // so the call is skipped. For "ab" and "abc" the two common bytes are equal, and the lengths
  // decide: -1.
  if (const int order = common ? memcmp(a.data(), b.data(), common) : 0) return order;
  return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

std::vector<uint8_t> LanguageInfo::MakeSortKey(std::string_view text, bool caseSensitive) const {
  uint8_t key[kMaxKey];
  // The array turns into a span of kMaxKey bytes, which selects the overload that writes into a
  // buffer and returns the length used.
  return {key, key + MakeSortKey(text, caseSensitive, key)};
}

std::string LanguageInfo::MakeTextFromKey(common::Bytes key, bool caseSensitive) const {
  char text[kMaxKey + 1];
  const uint32_t length = NL_ConvertSortKeyToString(key.data(), static_cast<uint32_t>(key.size()),
                                                    caseSensitive, text, sizeof(text));
  return {text, length};
}

bool LanguageInfo::HasWildcards(std::string_view text) {
  return text.find_first_of("?*") != std::string_view::npos;
}
bool LanguageInfo::HasWildcardTokens(std::string_view text) {
  return text.find(NL_ANY_CHARACTER) != std::string_view::npos ||
         text.find(NL_ANY_RUN) != std::string_view::npos;
}
void LanguageInfo::TranslateWildcardsToTokens(std::span<char> text) {
  Replace(text, '?', '*', NL_ANY_CHARACTER, NL_ANY_RUN);
}
void LanguageInfo::TranslateTokensToWildcards(std::span<char> text) {
  Replace(text, NL_ANY_CHARACTER, NL_ANY_RUN, '?', '*');
}
bool LanguageInfo::StrMatchWithWildcards(std::string_view pattern, std::string_view text) {
  return Matches(pattern, text, '?', '*');
}
bool LanguageInfo::StrMatchWithTokens(std::string_view pattern, std::string_view text) {
  return Matches(pattern, text, NL_ANY_CHARACTER, NL_ANY_RUN);
}

MatchPattern LanguageInfo::CreateMatchPattern(std::string_view text, bool caseSensitive,
                                              bool translateWildcards) const {
  // The string keeps the whole text for the final comparison, while only its beginning goes to the
  // module for the key range. Wildcards must be translated first, because the module and StrMatch
  // look for tokens.
  MatchPattern pattern{.text = std::string(text), .isCaseSensitive = caseSensitive};
  if (translateWildcards) TranslateWildcardsToTokens(pattern.text);
  tagNLMATCHPATTERN beginning{};  // the first 49 characters are enough to find the lowest and highest key
  constexpr size_t kMaxPatternLength = 49;
  // `copy` appends no terminator. For shorter texts, the zeros from the initialization end the
  // string.
  pattern.text.copy(beginning.pattern, kMaxPatternLength);
  beginning.withCase = caseSensitive;
  NL_CreateMatchPattern(&beginning);
  pattern.minKey.assign(beginning.lowKey, beginning.lowKey + beginning.lowKeyLength);
  pattern.maxKey.assign(beginning.highKey, beginning.highKey + beginning.highKeyLength);
  // Lower case is needed because StrMatch compares this text character by character with a word
  // restored from a key that ignores case.
  if (!caseSensitive) NL_StrToLower(pattern.text.data());
  return pattern;
}

// A key below the range leaves a negative result and skips the other tests; one above it leaves a
// positive result. A result of 0 with a return value of false means that the key lies within the
// range but its text differs, as with "rang" for "r*n", so later keys can still match.
bool LanguageInfo::StrMatch(common::Bytes key, const MatchPattern& pattern, int* comparison) const {
  *comparison = std::min(0, Compare(key, AsBytes(pattern.minKey)));
  if (*comparison == 0) *comparison = std::max(0, Compare(key, AsBytes(pattern.maxKey)));
  return *comparison == 0 && StrMatchWithTokens(pattern.text, MakeTextFromKey(key, pattern.isCaseSensitive));
}

int32_t LanguageInfo::ParseText(NL_WordProc* proc, void* context, std::string_view text, uint32_t flags,
                                uint32_t* resume, uint32_t* count) const {
  const NormalizedText plain(text, rule_);
  const auto size = static_cast<uint32_t>(plain.Get().size());
  // With equal lengths, positions in the normalized text are used as positions in the source, so
  // the caller's callback can be passed on directly.
  if (plain.HasSameLength())
    return NL_ParseText(proc, context, plain.Get().data(), size, flags, resume, count);

  struct Walk {
    NL_WordProc* proc;
    void* context;
    const NormalizedText& plain;
  } walk{proc, context, plain};
  // A lambda without captures converts to the plain function pointer that the module expects, so
  // everything it needs comes through `data`. It converts only the position and the length in the
  // source; the word itself stays in its normalized form. The callback's result is returned
  // unchanged, so the caller can still stop the parsing.
  const auto forwardWord = [](void* data, const char* word, uint32_t length, uint32_t start,
                              uint32_t sourceLength, uint32_t number, uint32_t span,
                              uint32_t wordFlags) -> int32_t {
    const Walk& walk = *static_cast<Walk*>(data);
    const TextRange source = walk.plain.GetSourceRange({start, sourceLength});
    return walk.proc(walk.context, word, length, static_cast<uint32_t>(source.start),
                     static_cast<uint32_t>(source.length), number, span, wordFlags);
  };
  const int32_t result = NL_ParseText(forwardWord, &walk, plain.Get().data(), size, flags, resume, count);
  *resume = static_cast<uint32_t>(plain.GetSourceOffset(*resume));
  return result;
}

std::string LanguageInfo::ParsePhrase(std::string_view text, uint32_t flags, size_t maxSize) const {
  struct Phrase {
    std::string words;
    size_t capacity;
    // One character of `maxSize` is set aside, and the test for 0 keeps the unsigned subtraction
    // from wrapping around.
    uint32_t next = 0;  // number of the next word; words with lower numbers are alternative spellings
  } phrase{{}, maxSize > 0 ? maxSize - 1 : 0};
  phrase.words.reserve(std::min(text.size() + 1, phrase.capacity));  // prevents exceptions in the callback
  auto append = [](void* context, const char* word, uint32_t length, uint32_t, uint32_t, uint32_t number,
                   uint32_t, uint32_t) -> int32_t {
    auto& [words, capacity, next] = *static_cast<Phrase*>(context);
    if (number < next) return 0;
    next = number + 1;
    const size_t blank = words.empty() ? 0 : 1;
    // A blank is added only if at least one character can follow it. With `maxSize` 7 the capacity
    // is 6: after "The" and a blank, two characters are left, which gives "The qu". With `maxSize`
    // 5 the capacity is 4, so the result remains "The" without a trailing blank.
    if (words.size() + blank >= capacity) return 1;
    words.append(blank, ' ').append(word, std::min<size_t>(length, capacity - words.size()));
    return 0;
  };
  uint32_t resume = 0, count = 0;
  // The result is ignored because stopping at a full buffer is a normal end.
  ParseText(append, &phrase, text, flags | NL_COMPLETE, &resume, &count);
  return std::move(phrase.words);
}

std::vector<std::string> LanguageInfo::GetPhraseSpellings(std::string_view text) const {
  struct Phrases {
    // `found` starts with one empty phrase, so the first word has something to be appended to. If
    // no word arrives, that phrase is the result.
    std::vector<std::string> before, found{""};  // phrases without and with the current word
    uint32_t words = 0;
  } phrases;
  const auto append = [](void* context, const char* word, uint32_t length, uint32_t, uint32_t,
                         uint32_t number, uint32_t, uint32_t) -> int32_t {
    constexpr size_t kMaxSpellings = 256;
    auto& [before, found, words] = *static_cast<Phrases*>(context);
    try {
      // A new word number makes the finished phrases the basis for the next word. A repeated
      // number is another spelling, which is appended to the same basis. If the first and third of
      // three words have two spellings each, `found` grows to 2, 2 and 4 phrases.
      if (number >= words) {
        before = std::exchange(found, {});
        // The limit applies only to additional spellings, so no phrase lacks a word. With two
        // spellings per word, eight words give 256 phrases; the ninth word is appended to all of
        // them in its first spelling only.
        words = number + 1;
      } else if (found.size() + before.size() > kMaxSpellings) {
        return NL_OK;
      }
      for (const std::string& phrase : before) {
        found.push_back(phrase.empty() ? phrase : phrase + ' ');
        found.back() += TruncateToIndexedLength({word, length}, kMaxIndexedWord);
      }
      return NL_OK;
    } catch (const std::bad_alloc&) {  // exceptions must not pass through the module
      return NL_OUT_OF_MEMORY;
    }
  };
  uint32_t resume = 0, count = 0;
  // The callback reports a lack of memory as a return value, and here, outside the module, it
  // becomes an exception again.
  if (ParseText(append, &phrases, text, NL_COMPLETE | NL_QUERY, &resume, &count) != NL_OK)
    throw std::bad_alloc();
  for (std::string& phrase : phrases.found) {
    // The words were already shortened one by one; now the limit for the entire phrase applies.
    // The cut can fall directly behind a blank, which is then removed.
    phrase.resize(TruncateToIndexedLength(phrase, kMaxIndexedPhrase).size());
    if (phrase.ends_with(' ')) phrase.pop_back();
  }
  return std::move(phrases.found);
}

std::string_view LanguageInfo::TruncateToIndexedLength(std::string_view text, size_t maxLength) {
  const std::string_view indexed = text.substr(0, maxLength);
  // Only the part that would be kept is searched. With a limit of 127, a run at position 5 keeps a
  // text of 130 characters whole, whereas a run at position 129 is cut off with the rest.
  return indexed.find(NL_ANY_RUN) == indexed.npos ? indexed : text;
}

void LanguageInfo::ParseField(uint16_t type, std::string_view text, uint32_t flags, FIELDVALUE* value,
                              uint32_t* start, uint32_t* length, bool caseSensitive) const {
  const uint32_t size = static_cast<uint32_t>(text.size());
  int32_t high = 0, middle = 0, low = 0;
  *value = {};
  *start = *length = 0;
  switch (type) {
    case kTextType: {
      const bool backward = flags & NL_BACKWARD;
      const NormalizedText plain(text, rule_);
      const std::string_view words = plain.Get();
      // Without this test, searching backward in an empty text would form a pointer before its
      // beginning.
      if (words.empty()) return;
      const auto count = static_cast<uint32_t>(words.size());
      NL_ParseWord(words.data() + (backward ? count - 1 : 0), count, flags, start, length);
      if (*length == 0) return;
      // When searching backward, the module gets a pointer to the last character and counts from
      // the end. In "one two." it reports start 1 and length 3, so the word begins at 8 - 1 - 3 =
      // 4. After the conversion to the source, the distance from the end is calculated again with
      // the size of the original text.
      const size_t from = backward ? count - *start - *length : *start;
      value->text = MakeSortKey(words.substr(from, *length), caseSensitive);
      const TextRange source = plain.GetSourceRange({from, *length});
      *start = static_cast<uint32_t>(backward ? size - source.start - source.length : source.start);
      *length = static_cast<uint32_t>(source.length);
      return;
    }
    case kLongType:
      return NL_ParseLong(text.data(), size, flags, &value->integer, start, length);
    case kDoubleType:
      return NL_ParseDouble(text.data(), size, flags, &value->decimal, start, length, &value->decimals);
    case kDateType:
      // The module passes dates as month, day and year, but they are packed with the year first.
      // Times already have the order in which they are packed.
      NL_ParseDate(text.data(), size, flags, &middle, &low, &high, start, length);
      value->integer = PackDate(high, middle, low);
      return;
    case kTimeType:
      NL_ParseTime(text.data(), size, flags, &high, &middle, &low, start, length);
      value->integer = PackTime(high, middle, low);
      return;
  }

  struct Found {
    FIELDVALUE* value;
    uint32_t *start, *length;
  } found{value, start, length};
  // Reserving the maximum size here means that `assign` in the callback needs no new memory, so it
  // can't throw an exception through the module.
  value->user.reserve(kMaxUserValue);
  auto take = [](void* context, const void* bytes, uint32_t count, uint32_t at, uint32_t matched) -> int32_t {
    const Found& found = *static_cast<Found*>(context);
    const uint8_t* first = static_cast<const uint8_t*>(bytes);
    found.value->user.assign(first, first + std::min<size_t>(count, kMaxUserValue));
    *found.start = at;
    *found.length = matched;
    return 1;  // stop after the first value
  };
  uint32_t consumed = 0;
  // 1 is the value that `take` returns, so any other result means that it stored nothing. A
  // missing function is treated in the same way: for a text of 8 characters, `start` becomes 8 and
  // `length` 0.
  if (!NL_ParseUser || NL_ParseUser(take, &found, type, text.data(), size, flags, &consumed) != 1) {
    *start = size;
    *length = 0;
  }
}

std::string LanguageInfo::RenderField(uint16_t type, const FIELDVALUE& value, uint32_t formatIndex) const {
  // Starts out empty, so a user-defined type yields an empty string if the module has no function
  // to render it.
  char text[kTextSize] = "";
  switch (type) {
    case kTextType:
      // Words have no display formats, so `formatIndex` is ignored.
      return MakeTextFromKey(value.text, true);
    case kLongType:
      NL_RenderLong(value.integer, formatIndex, text, sizeof(text));
      break;
    case kDoubleType:
      NL_RenderDouble(value.decimal, formatIndex, text, sizeof(text));
      break;
    case kDateType:
      NL_RenderDate(Middle(value.integer), Low(value.integer), High(value.integer), formatIndex, text,
                    sizeof(text));
      break;
    case kTimeType:
      NL_RenderTime(High(value.integer), Middle(value.integer), Low(value.integer), formatIndex, text,
                    sizeof(text));
      break;
    default:
      if (NL_RenderUser)
        NL_RenderUser(type, value.user.data(), static_cast<uint32_t>(value.user.size()), formatIndex, text,
                      sizeof(text));
  }
  return text;
}

std::string LanguageInfo::GetFieldPictureString(uint16_t type, uint32_t formatIndex,
                                                std::string* sample) const {
  char text[kTextSize] = "";
  FIELDVALUE example;
  switch (type) {
    case kTextType:
      break;
    case kLongType:
      NL_GetLongPictureString(formatIndex, text, sizeof(text), &example.integer);
      break;
    case kDoubleType:
      NL_GetDoublePictureString(formatIndex, text, sizeof(text), &example.decimal);
      break;
    case kDateType: {
      // The module supplies sample values for numbers and its own types, but dates and times use
      // the current clock.
      const platform::SYSDATE today = platform::GetDate();
      NL_GetDatePictureString(formatIndex, text, sizeof(text));
      example.integer = PackDate(static_cast<int32_t>(today.year), static_cast<int32_t>(today.month),
                                 static_cast<int32_t>(today.day));
      break;
    }
    case kTimeType: {
      const platform::SYSTIME now = platform::GetTime();
      NL_GetTimePictureString(formatIndex, text, sizeof(text));
      example.integer = PackTime(static_cast<int32_t>(now.hour), static_cast<int32_t>(now.minute),
                                 static_cast<int32_t>(now.second));
      break;
    }
    default:
      if (NL_GetUserPictureString) {
        uint32_t length = 0;
        // The vector gets its full size before the call so that the module can write into it, and
        // is then cut to the reported length, which is capped at the size of the buffer.
        example.user.resize(kMaxUserValue);
        NL_GetUserPictureString(type, formatIndex, text, sizeof(text), example.user.data(), kMaxUserValue,
                                &length);
        example.user.resize(std::min<size_t>(length, kMaxUserValue));
      }
  }
  // An empty picture means that there is no such format, so nothing is rendered. The sample is
  // cleared even then, which keeps a value from an earlier call from remaining in the caller's
  // string.
  if (sample) *sample = *text ? RenderField(type, example, formatIndex) : std::string();
  return text;
}

}  // namespace engine
