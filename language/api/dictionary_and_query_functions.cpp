// Exported functions for queries and the dictionary. Each module contains its own copy of this code, and
// therefore has its own dictionary.
#include <cstdlib>
#include <cstring>
#include <mutex>

#include "common/exception.h"
#include "common/locale.h"
#include "language/dictionary/dictionary.h"
#include "language/dictionary/german_plurals.h"
#include "language/dictionary/query_word_expander.h"
#include "language/enu/strings.h"
#include "language/language_module.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"

using language::Dictionary;
using language::LanguageModule;

namespace {

constexpr uint32_t kGerman = 0x07;  // language part of the locales in all German-speaking countries

// Protects startCount. It's held during the whole start and stop, so that the counter, the
// dictionary and the chained module change together.
std::mutex startMutex;
uint32_t startCount = 0;  // successful calls to NL_InitDictionary that haven't been followed by a call to
                          // NL_TerminateDictionary yet

// Runs `work` and returns its result, or `failed` if there was an exception. Exceptions must not leave the
// module.
template <typename Result, typename Work>
Result RunSafely(Result failed, Work work) {
  try {
    return work();
  } catch (const std::exception&) {
    return failed;
  }
}

// The table contains the words one after another, each with a terminating zero, and ends with an
// empty word. In "a\0the\0\0", the search for "the" skips two bytes and finds it. The result is
// false if there's no table or the end is reached. The comparison is case-sensitive.
bool IsCommonWord(const std::string& word) {
  const char* common = LanguageModule::Get().GetLanguageRules().commonWords.Table();
  while (common && *common && common != word) common += strlen(common) + 1;
  return common && *common;
}

// Returns the dictionary of this module. Its files are next to the module, in a folder with the name of the
// locale. Never destroyed, because other threads may still use it while the process exits.
Dictionary& GetDictionary() {
  // The initialization runs once, even if several threads come here at the same time. If it throws
  // an exception, the next call tries again.
  static Dictionary* const dictionary = [] {
    // The address of a function from this module leads to the module's own path and not to that of
    // the program that loaded it.
    const std::string module = platform::GetModulePathAt(reinterpret_cast<const void*>(&Dict_InitDictionary));
    const std::string folder = platform::GetDir(module);
    const uint32_t locale = LanguageModule::Get().GetInfo().localeId;
    language::DictionaryRules rules{.findPlurals = {}, .isCommon = IsCommonWord};
    // The lower ten bits of a locale are the language and the others the country. For Austria,
    // 0x0C07 & 0x3FF is 0x07. For other languages, findPlurals remains empty.
    if ((locale & 0x3FF) == kGerman) {
      rules.findPlurals = [](const std::string& word) {
        return language::GuessGermanPlurals(word, LanguageModule::Get().GetLanguageRules().collation);
      };
    }
    return new Dictionary(folder + "/" + common::GetLocaleCode(locale), std::move(rules));
  }();
  return *dictionary;
}

// Treats a null pointer from the caller like an empty text, because a std::string can't be created
// from null.
std::string ToString(const char* text) {
  return text ? text : "";
}

// Locks startMutex, so code that already holds it, such as NL_InitDictionary, mustn't call this.
bool IsStarted() {
  const std::lock_guard lock(startMutex);
  return startCount > 0;
}

}  // namespace

int32_t Dict_InitDictionary(const char* userDictionary, char* errorText, uint32_t errorTextSize) {
  // The braces make Result an int32_t, whatever type the constant has. The other functions do the
  // same.
  return RunSafely(int32_t{NL_DICTIONARY_NOT_READY}, [&] {
    const int32_t result = GetDictionary().Start(ToString(userDictionary));
    common::CopyErrorText(result == NL_OK ? "" : LanguageModule::Get().GetText(msg::kDictionaryFailed),
                          errorText, errorTextSize);
    return result;
  });
}

void Dict_TerminateDictionary() {
  GetDictionary().Stop();
}

int32_t Dict_CheckWord(const char* word) {
  // After an exception, the word counts as unknown.
  return RunSafely(0, [&] { return int{GetDictionary().IsKnownWord(ToString(word))}; });
}

int32_t Dict_AddWord(const char* word) {
  return RunSafely(int32_t{NL_DICTIONARY_REFUSED}, [&] { return GetDictionary().AddWord(ToString(word)); });
}

int32_t Dict_RemoveWord(const char* word) {
  return RunSafely(int32_t{NL_DICTIONARY_REFUSED},
                   [&] { return GetDictionary().RemoveWord(ToString(word)); });
}

int32_t Dict_AddAssociation(const char* word, const char* text, uint32_t type) {
  return RunSafely(int32_t{NL_DICTIONARY_REFUSED},
                   [&] { return GetDictionary().AddAssociation(ToString(word), ToString(text), type); });
}

int32_t Dict_RemoveAssociation(const char* word, const char* text) {
  return RunSafely(int32_t{NL_DICTIONARY_REFUSED},
                   [&] { return GetDictionary().RemoveAssociation(ToString(word), ToString(text)); });
}

void Dict_PostponeSaving() {
  GetDictionary().PostponeSaving();
}

int32_t Dict_SaveAssociations() {
  return RunSafely(int32_t{NL_DICTIONARY_REFUSED}, [] { return GetDictionary().SaveAssociations(); });
}

void Dict_GetSuggestions(const char* word, void* context, NL_SuggestionProc* proc) {
  // The callback ends the loop by returning 0. The text belongs to the list of suggestions, so the
  // callback has to copy what it wants to keep. The 0 that the lambda returns has no meaning;
  // RunSafely just needs a result.
  RunSafely(0, [&] {
    for (const std::string& suggestion : GetDictionary().Suggest(ToString(word))) {
      if (proc(context, suggestion.c_str()) == 0) break;
    }
    return 0;
  });
}

void Dict_GetAssociations(const char* word, void* context, NL_AssociationProc* proc) {
  // Works like Dict_GetSuggestions, but also passes the type of each association.
  RunSafely(0, [&] {
    for (const language::Association& association : GetDictionary().GetAssociations(ToString(word))) {
      if (proc(context, association.text.c_str(), association.type) == 0) break;
    }
    return 0;
  });
}

// The following functions can also be called before NL_InitDictionary. In this case, they behave as if there
// were no dictionary.

int32_t NL_InitDictionary(const char* userDictionary, char* errorText, uint32_t errorTextSize) {
  // A successful call holds one reference to the chained module and one start of the dictionary
  // until NL_TerminateDictionary releases both. A failed call holds neither.
  return RunSafely(int32_t{NL_DICTIONARY_NOT_READY}, [&]() -> int32_t {
    const std::lock_guard lock(startMutex);
    if (!LanguageModule::Get().AcquireChainedModule()) {
      common::CopyErrorText(LanguageModule::Get().GetText(language::kNoChainedModule), errorText,
                            errorTextSize);
      return NL_NOT_FOUND;
    }
    const int32_t result = Dict_InitDictionary(userDictionary, errorText, errorTextSize);
    if (result == NL_OK) {
      ++startCount;
    } else {
      // Undoes AcquireChainedModule, because the caller won't call NL_TerminateDictionary after a
      // failure.
      LanguageModule::Get().ReleaseChainedModule();
    }
    return result;
  });
}

void NL_TerminateDictionary() {
  const std::lock_guard lock(startMutex);
  // Ignores surplus calls. After two successful starts, the count goes from 2 to 1 to 0, and a
  // third call changes nothing.
  if (startCount == 0) return;
  --startCount;
  // Releases in the reverse order of NL_InitDictionary, so the chained module stays until the
  // dictionary has been stopped.
  Dict_TerminateDictionary();
  LanguageModule::Get().ReleaseChainedModule();
}

int32_t NL_CheckWord(const char* word) {
  // Without a dictionary, every word counts as known, so that a caller doesn't report correct
  // words as errors.
  return IsStarted() ? Dict_CheckWord(word) : 1;
}
int32_t NL_AddWord(const char* word) {
  return IsStarted() ? Dict_AddWord(word) : NL_DICTIONARY_NOT_READY;
}
int32_t NL_RemoveWord(const char* word) {
  return IsStarted() ? Dict_RemoveWord(word) : NL_DICTIONARY_NOT_READY;
}
int32_t NL_AddAssociation(const char* word, const char* text, uint32_t type) {
  return IsStarted() ? Dict_AddAssociation(word, text, type) : NL_DICTIONARY_NOT_READY;
}
int32_t NL_RemoveAssociation(const char* word, const char* text) {
  return IsStarted() ? Dict_RemoveAssociation(word, text) : NL_DICTIONARY_NOT_READY;
}
void NL_GetSuggestions(const char* word, void* context, NL_SuggestionProc* proc) {
  // Without a dictionary, there are no suggestions and the callback isn't called.
  if (IsStarted()) Dict_GetSuggestions(word, context, proc);
}
void NL_GetAssociations(const char* word, void* context, NL_AssociationProc* proc) {
  // If the dictionary isn't ready, the result is only the word itself.
  Dict_GetAssociations(word, context, proc);
}

// On success, the caller owns `*filtered` and must pass it to NL_FreeFilteredQuery. It's set to
// null first, so it's also defined after an error or exception. `filtered` itself mustn't be null.
int32_t NL_GetFilteredQuery(const char* query, char** filtered, char* errorText, uint32_t errorTextSize) {
  *filtered = nullptr;
  return RunSafely(int32_t{NL_FILTER_FAILED}, [&]() -> int32_t {
    language::QueryWordExpander filter(LanguageModule::Get().GetLanguageRules(), GetDictionary());
    if (!filter.Run(ToString(query))) {
      // The message contains the place in the query where the error starts.
      const std::string text =
          LanguageModule::Get().GetText(filter.GetErrorMessageId(), {filter.GetErrorStart()});
      common::CopyErrorText(text, errorText, errorTextSize);
      return NL_FILTER_FAILED;
    }
    *filtered = strdup(filter.GetResult().c_str());
    // strdup returns null if there isn't enough memory for the copy. This is reported as a query
    // that is too large.
    if (*filtered) return NL_OK;
    common::CopyErrorText(LanguageModule::Get().GetText(common::GetQueryErrorMessage(common::kQueryTooLarge)),
                          errorText, errorTextSize);
    return NL_FILTER_FAILED;
  });
}

// The text comes from strdup in this module and must be released here, because the caller may use
// another C runtime with its own heap. Null is allowed.
void NL_FreeFilteredQuery(char* filtered) {
  free(filtered);
}

// Passes `value` through unchanged and returns whether the name is a filter operator. A null name
// isn't one. Both output pointers must be valid.
int32_t NL_GetMapOptions(const char* name, uint32_t value, uint32_t* valueOut, uint32_t* options) {
  const bool isFilterOperator = name && language::IsFilterOperator(name);
  *valueOut = value;
  *options = isFilterOperator ? 10 : 7;
  return isFilterOperator;
}
