// The language module of an infobase: words, sort keys, match patterns and typed values as the engine uses
// them. Built once, then only read, by any number of threads.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/bytes.h"
#include "common/shared_library.h"
#include "engine/text/plain_text.h"
#include "language/nl.h"

namespace engine {

// Types of field values; greater numbers are types that a language module defines itself.
enum FieldType : uint16_t {
  kTextType = 1,
  kLongType = 2,
  kDoubleType = 3,
  kDateType = 4,
  kTimeType = 5,
};

constexpr size_t kMaxKey = 255;  // bytes of a word's or phrase's sort key
constexpr size_t kMaxUserValue = 512;
// Characters that the index keeps of a word, and of a text that is the whole value of a field.
constexpr size_t kMaxIndexedWord = 127, kMaxIndexedPhrase = 128;

// A typed value. Which member counts depends on the type of the field.
struct FIELDVALUE {
  int32_t integer = 0;  // a whole number, or a packed date or time
  double decimal = 0;
  uint32_t decimals = 0;      // digits behind the point
  std::vector<uint8_t> text;  // a sort key
  std::vector<uint8_t> user;
};

// A date as year << 16 | month << 8 | day, a time as hour << 16 | minute << 8 | second: they compare as
// numbers.
constexpr int32_t PackDate(int32_t year, int32_t month, int32_t day) {
  return static_cast<int32_t>((year & 0x7FFF) << 16 | (month & 0xFF) << 8 | (day & 0xFF));
}
constexpr int32_t PackTime(int32_t hour, int32_t minute, int32_t second) {
  return PackDate(hour, minute, second);
}

// What a module says of itself, and the file that it is in.
struct LanguageModule {
  std::string name, file;
  uint32_t locale = 0, codePage = 0;
};

// A text with wildcard tokens, for comparing it with the words of an index.
struct MatchPattern {
  std::string text;  // in lower case unless `withCase`
  bool isCaseSensitive = false;
  std::string minKey, maxKey;  // between which the keys of all words lie that can match
};

class LanguageInfo {
 public:
  // ---- Modules ----

  // Loads a file for as long as it takes to ask. None when it can't be loaded, is no language module, or has
  // another name than the one given. Never call this with a file name that an infobase gives.
  static std::optional<LanguageModule> GetModuleInfoByName(const std::string& file,
                                                           std::string_view name = {});
  // The registered module of this name.
  static std::optional<LanguageModule> GetModuleInfoByID(std::string_view name);
  // The names of the modules that the installation has registered.
  static std::vector<std::string> EnumerateLanguageModules();

  // ---- Binding ----

  LanguageInfo() = default;  // without a module: nothing but the static functions may be called
  // Binds and starts the module that an infobase names, by its name or else by its file, which counts only
  // when it is the bare name of a registered module's file. Without a name the user's language decides. The
  // last resort is US English. Throws msg::kMissingLanguageModule when there is no module at all, or the
  // module's own error. Only a module asked for by name has its dictionary started.
  explicit LanguageInfo(const std::string& name, const std::string& file = {});
  // The same module, which stays bound by the other one, for an infobase whose words follow this rule.
  LanguageInfo(const LanguageInfo& bound, WordRule rule);
  ~LanguageInfo();
  LanguageInfo(const LanguageInfo&) = delete;
  LanguageInfo& operator=(const LanguageInfo&) = delete;

  const std::string& GetFile() const { return module_.file; }  // to be remembered in the infobase
  const std::string& GetName() const { return module_.name; }
  uint32_t GetLocale() const { return module_.locale; }
  uint32_t GetCodePage() const { return module_.codePage; }
  bool HasDictionary() const { return terminateDictionary_ != nullptr; }
  WordRule GetWordRule() const { return rule_; }

  // ---- Sort keys ----

  // Negative, 0 or positive: bytes first, then the shorter key before the longer.
  static int Compare(common::Bytes a, common::Bytes b);
  // The length of the key; it is the key of the longest beginning of the text whose key fits.
  size_t MakeSortKey(std::string_view text, bool caseSensitive, std::span<uint8_t> key) const {
    uint32_t length = 0;
    NL_ConvertStringToSortKey(text.data(), static_cast<uint32_t>(text.size()), caseSensitive, key.data(),
                              static_cast<uint32_t>(key.size()), &length);
    return length;
  }
  std::vector<uint8_t> MakeSortKey(std::string_view text,
                                   bool caseSensitive = false) const;  // at most kMaxKey bytes
  std::string MakeTextFromKey(common::Bytes key, bool caseSensitive = false) const;

  // ---- Wildcards ----

  // "?" and "*" in texts that people write; in query words and patterns NL_ANY_CHARACTER and NL_ANY_RUN.
  static bool HasWildcards(std::string_view text);
  static bool HasWildcardTokens(std::string_view text);
  static void TranslateWildcardsToTokens(std::span<char> text);
  static void TranslateTokensToWildcards(std::span<char> text);
  static bool StrMatchWithWildcards(std::string_view pattern, std::string_view text);
  static bool StrMatchWithTokens(std::string_view pattern, std::string_view text);

  // "?" and "*" are wildcards when asked, tokens always.
  MatchPattern CreateMatchPattern(std::string_view text, bool caseSensitive, bool translateWildcards) const;
  // Whether an index word matches. `comparison` says where its key lies: negative before all words that can
  // match, positive behind them, else 0.
  bool StrMatch(common::Bytes key, const MatchPattern& pattern, int* comparison) const;

  // ---- Words and values ----

  // As NL_ParseText, by the rule of the infobase.
  int32_t ParseText(NL_WordProc* proc, void* context, std::string_view text, uint32_t flags, uint32_t* resume,
                    uint32_t* count) const;
  // The signs of a text as the index has them in words.
  std::string NormalizeTypography(std::string_view text) const {
    return std::string(PlainText(text, rule_).Get());
  }
  // The words of a text, separated by single blanks, at most `size` - 1 characters. `flags` as for
  // NL_ParseText; spelling equivalents are left out.
  std::string ParsePhrase(std::string_view text, uint32_t flags, size_t maxSize) const;
  // Under which texts the index may have the words of a query text as the whole value of a field: first as
  // they are written, then in their other spellings. Without words it is one empty text.
  std::vector<std::string> GetPhraseSpellings(std::string_view text) const;
  // What the index keeps of a text. A pattern that has a run of any length there stays whole, for nobody
  // knows where it reaches the limit.
  static std::string_view TruncateToIndexed(std::string_view text, size_t limit);

  // Finds a value of a type. `start` is how far it stands from the beginning of the text (with NL_BACKWARD,
  // for words alone, from its end), `length` is 0 when there is none. `withCase` is for the sort key of a
  // word.
  void ParseField(uint16_t type, std::string_view text, uint32_t flags, FIELDVALUE* value, uint32_t* start,
                  uint32_t* length, bool caseSensitive = true) const;
  std::string RenderField(uint16_t type, const FIELDVALUE& value, uint32_t picture) const;
  // The picture with this number, empty behind the last one, and a value shown with it.
  std::string GetFieldPictureString(uint16_t type, uint32_t picture, std::string* sample = nullptr) const;

  // ---- The module's own functions ----
  // clang-format off
#define ENGINE_NL_FUNCTIONS(F)                                                                             \
  F(NL_ParseDate) F(NL_ParseTime) F(NL_ParseLong) F(NL_ParseDouble)                                        \
  F(NL_GetDatePictureString) F(NL_GetTimePictureString) F(NL_GetLongPictureString)                         \
  F(NL_GetDoublePictureString) F(NL_RenderDate) F(NL_RenderTime) F(NL_RenderLong) F(NL_RenderDouble)       \
  F(NL_ConvertStringToSortKey) F(NL_ConvertSortKeyToString) F(NL_CreateMatchPattern)                       \
  F(NL_IsAlpha) F(NL_IsLower) F(NL_IsSpace) F(NL_IsUpper)                                                  \
  F(NL_ToUpper) F(NL_ToLower) F(NL_StrToUpper) F(NL_StrToLower)                                            \
  F(NL_GetDefaultGoWordsTable) F(NL_ReleaseDefaultGoWordsTable)
  // A module may do without these; they are null then.
#define ENGINE_NL_OPTIONAL_FUNCTIONS(F)                                                                    \
  F(NL_ParseUser) F(NL_GetUserPictureString) F(NL_RenderUser)                                              \
  F(NL_GetFilteredQuery) F(NL_FreeFilteredQuery) F(NL_GetMapOptions)
  // clang-format on

#define ENGINE_NL_MEMBER(name) name##_Func* name = nullptr;
  ENGINE_NL_FUNCTIONS(ENGINE_NL_MEMBER)
  ENGINE_NL_OPTIONAL_FUNCTIONS(ENGINE_NL_MEMBER)

 private:
  // These know nothing of the rule.
#define ENGINE_NL_WORD_FUNCTIONS(F) F(NL_ParseText) F(NL_ParseWord)
  ENGINE_NL_WORD_FUNCTIONS(ENGINE_NL_MEMBER)
#undef ENGINE_NL_MEMBER

  WordRule rule_ = WordRule::kOlder;
  LanguageModule module_;
  common::CSharedLibrary library_;
  NL_Terminate_Func* terminate_ = nullptr;
  NL_TerminateDictionary_Func* terminateDictionary_ = nullptr;  // null: the dictionary was not started
};

}  // namespace engine
