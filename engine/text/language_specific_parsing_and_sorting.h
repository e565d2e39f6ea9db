// Calls the language module of an infobase, which finds words and typed values in a text, and creates sort
// keys and match patterns. A LanguageInfo doesn't change after it has been created, so any number of threads
// can use it at the same time.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "common/shared_library_loader.h"
#include "engine/text/normalized_text.h"
#include "language/language_module_interface.h"

namespace engine {

// Types of field values. Language modules can define further types with higher numbers.
enum FieldType : uint16_t {
  kTextType = 1,
  kLongType = 2,
  kDoubleType = 3,
  kDateType = 4,
  kTimeType = 5,
};

constexpr size_t kMaxKey = 255;  // maximum size of the sort key of a word or phrase, in bytes
constexpr size_t kMaxUserValue = 512;
// Maximum number of characters that the index stores for a word, and for a phrase that is the entire value of
// a field.
constexpr size_t kMaxIndexedWord = 127, kMaxIndexedPhrase = 128;

// A typed value. The type of the field determines which member contains it.
struct FIELDVALUE {
  int32_t integer = 0;  // an integer, or a packed date or time
  double decimal = 0;
  uint32_t decimals = 0;      // digits after the decimal point
  std::vector<uint8_t> text;  // a sort key
  std::vector<uint8_t> user;
};

// Dates are stored as year << 16 | month << 8 | day, and times as hour << 16 | minute << 8 | second, so that
// they can be compared as numbers.
constexpr int32_t PackDate(int32_t year, int32_t month, int32_t day) {
  return static_cast<int32_t>((year & 0x7FFF) << 16 | (month & 0xFF) << 8 | (day & 0xFF));
}
constexpr int32_t PackTime(int32_t hour, int32_t minute, int32_t second) {
  return PackDate(hour, minute, second);
}

// The properties of a language module, and its file.
struct LanguageModule {
  std::string name, file;
  uint32_t locale = 0, codePage = 0;
};

// A text that can be compared with the words in an index. Special characters (tokens) in it stand for the
// wildcards ? and *.
struct MatchPattern {
  std::string text;  // in lower case unless `isCaseSensitive` is set
  bool isCaseSensitive = false;
  std::string minKey, maxKey;  // lowest and highest key that a matching word can have
};

class LanguageInfo {
 public:
  // ---- Modules ----

  // Loads a file, reads the properties of its language module, and unloads it again. Returns nothing if the
  // file can't be loaded or isn't a language module, or if `name` is given and the module has a different
  // name. Never pass a file name that comes from an infobase, because loading a file runs code in it.
  static std::optional<LanguageModule> GetModuleInfoByName(const std::string& file,
                                                           std::string_view name = {});
  // Returns the module that is registered under this name. `GetModuleInfoByName` needs the module's file
  // instead.
  static std::optional<LanguageModule> GetModuleInfoByID(std::string_view name);
  // Returns the names of all modules that are registered in the system-wide settings.
  static std::vector<std::string> EnumerateLanguageModules();

  // ---- Binding ----

  LanguageInfo() = default;  // without a module, only static functions can be called
  // Loads and initializes the language module of an infobase. Uses the first of these modules that can be
  // loaded:
  //
  //   1. the registered module called `name`
  //   2. `file`, which must be the plain file name of a registered module
  //   3. if `name` is empty: the default module in the settings, or the module for the user's language
  //   4. the module for US English
  //
  // Throws msg::kMissingLanguageModule if there is no module at all, or the module's own error if it can't be
  // initialized. The dictionary is initialized only if `name` is given.
  explicit LanguageInfo(const std::string& name, const std::string& file = {});
  // Creates an object that shares the language module of `bound`, but applies a different word rule. `bound`
  // must outlive the new object.
  LanguageInfo(const LanguageInfo& bound, WordRule rule);
  ~LanguageInfo();
  LanguageInfo(const LanguageInfo&) = delete;
  LanguageInfo& operator=(const LanguageInfo&) = delete;

  const std::string& GetFile() const { return module_.file; }  // to be stored in the infobase
  const std::string& GetName() const { return module_.name; }
  uint32_t GetLocale() const { return module_.locale; }
  uint32_t GetCodePage() const { return module_.codePage; }
  bool HasDictionary() const { return terminateDictionary_ != nullptr; }
  WordRule GetWordRule() const { return rule_; }

  // ---- Sort keys ----

  // Compares two keys like memcmp. If one key is the beginning of the other, the shorter one comes first.
  static int Compare(common::Bytes a, common::Bytes b);
  // Writes the sort key of a text and returns its length. If `key` is too small, only the beginning of the
  // text is used.
  size_t MakeSortKey(std::string_view text, bool caseSensitive, std::span<uint8_t> key) const {
    uint32_t length = 0;
    NL_ConvertStringToSortKey(text.data(), static_cast<uint32_t>(text.size()), caseSensitive, key.data(),
                              static_cast<uint32_t>(key.size()), &length);
    return length;
  }
  // Returns a sort key of at most kMaxKey bytes.
  std::vector<uint8_t> MakeSortKey(std::string_view text, bool caseSensitive = false) const;
  std::string MakeTextFromKey(common::Bytes key, bool caseSensitive = false) const;

  // ---- Wildcards ----

  // Users type the wildcards ? and *. In query words and patterns, they are represented by the tokens
  // NL_ANY_CHARACTER and NL_ANY_RUN.
  static bool HasWildcards(std::string_view text);
  static bool HasWildcardTokens(std::string_view text);
  static void TranslateWildcardsToTokens(std::span<char> text);
  static void TranslateTokensToWildcards(std::span<char> text);
  static bool StrMatchWithWildcards(std::string_view pattern, std::string_view text);
  static bool StrMatchWithTokens(std::string_view pattern, std::string_view text);

  // Creates a pattern from a text. Wildcard tokens in the text are always recognized, but ? and * only if
  // `translateWildcards` is set.
  MatchPattern CreateMatchPattern(std::string_view text, bool caseSensitive, bool translateWildcards) const;
  // Reports whether a word from the index matches, given its key. `comparison` is negative if the key comes
  // before the keys of all words that can match, positive if it comes after them, and otherwise 0.
  bool StrMatch(common::Bytes key, const MatchPattern& pattern, int* comparison) const;

  // ---- Words and values ----

  // Works like NL_ParseText, but follows the word rule of the infobase.
  int32_t ParseText(NL_WordProc* proc, void* context, std::string_view text, uint32_t flags, uint32_t* resume,
                    uint32_t* count) const;
  // Returns the text with typographic apostrophes and soft hyphens converted in the same way as in the index.
  std::string NormalizeTypography(std::string_view text) const {
    return std::string(NormalizedText(text, rule_).Get());
  }
  // Returns the words of a text, separated by single blanks, with at most `maxSize` - 1 characters. `flags`
  // has the same meaning as for NL_ParseText. Alternative spellings are left out.
  std::string ParsePhrase(std::string_view text, uint32_t flags, size_t maxSize) const;
  // Returns all spellings under which the index may contain the value of a field. `text` is the entire value,
  // as it is written in a query. The first spelling is the original one. If `text` contains no words, returns
  // a single empty string.
  std::vector<std::string> GetPhraseSpellings(std::string_view text) const;
  // Returns the part of a text that the index stores. If this part contains the wildcard NL_ANY_RUN, returns
  // the whole text. This wildcard can stand for any number of characters, so it is unknown where a matching
  // text would be truncated.
  static std::string_view TruncateToIndexedLength(std::string_view text, size_t maxLength);

  // Finds the first value of a certain type in a text. `start` receives the distance from the beginning of
  // the text to the value, and `length` receives 0 if there is no value. If `type` is kTextType, the values
  // are words, and `flags` can contain NL_BACKWARD to find the last word. In this case, `start` receives the
  // distance from this word to the end of the text. `caseSensitive` affects only the sort key of a word.
  void ParseField(uint16_t type, std::string_view text, uint32_t flags, FIELDVALUE* value, uint32_t* start,
                  uint32_t* length, bool caseSensitive = true) const;
  std::string RenderField(uint16_t type, const FIELDVALUE& value, uint32_t formatIndex) const;
  // Returns the display format with the number `formatIndex`, such as "m/d/yy", or an empty string if there
  // is no such format. `sample` receives an example in this format.
  std::string GetFieldPictureString(uint16_t type, uint32_t formatIndex, std::string* sample = nullptr) const;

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
  // Modules don't have to export these functions. Pointers to missing functions are null.
#define ENGINE_NL_OPTIONAL_FUNCTIONS(F)                                                                    \
  F(NL_ParseUser) F(NL_GetUserPictureString) F(NL_RenderUser) F(NL_CanPrecedeValue) F(NL_IsCurrency)       \
  F(NL_GetFilteredQuery) F(NL_FreeFilteredQuery) F(NL_GetMapOptions)
  // clang-format on

#define ENGINE_NL_MEMBER(name) name##_Func* name = nullptr;
  ENGINE_NL_FUNCTIONS(ENGINE_NL_MEMBER)
  ENGINE_NL_OPTIONAL_FUNCTIONS(ENGINE_NL_MEMBER)

 private:
  // These functions ignore the word rule, so they are private. Use ParseText and ParseField instead.
#define ENGINE_NL_WORD_FUNCTIONS(F) F(NL_ParseText) F(NL_ParseWord)
  ENGINE_NL_WORD_FUNCTIONS(ENGINE_NL_MEMBER)
#undef ENGINE_NL_MEMBER

  WordRule rule_ = WordRule::kOlder;
  LanguageModule module_;
  common::CSharedLibrary library_;
  NL_Terminate_Func* terminate_ = nullptr;
  NL_TerminateDictionary_Func* terminateDictionary_ = nullptr;  // null if the dictionary isn't initialized
};

}  // namespace engine
