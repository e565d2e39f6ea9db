// Exported functions of a language module. Each module contains its own copy of this code.
#include "language/language_module_interface.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "language/enu/strings.h"
#include "language/language_module.h"
#include "platform/dynamic_library_loading.h"

using language::LanguageModule;
using language::LanguageRules;

namespace {

const LanguageRules& GetLanguage() {
  return LanguageModule::Get().GetLanguageRules();
}

// Shortens the text if necessary and always adds the terminating zero. With a buffer of 4 bytes,
// "Monday" becomes "Mon". Without a buffer, nothing happens.
void CopyText(std::string_view text, char* buffer, uint32_t size) {
  if (!buffer || size == 0) return;
  const size_t count = std::min<size_t>(text.size(), size - 1);
  *std::copy_n(text.data(), count, buffer) = 0;
}

// Lets callers pass null for results they don't need. T is deduced from both arguments, so the
// value must have exactly the type of the output; this is the reason for the casts and for 0u in
// the calls.
template <typename T>
void SetOutput(T* output, T value) {
  if (output) *output = value;
}

void SetPosition(const language::ValueSpan& position, uint32_t* start, uint32_t* matched) {
  SetOutput(start, static_cast<uint32_t>(position.start));
  SetOutput(matched, static_cast<uint32_t>(position.length));
}

// Runs `work` and ignores exceptions, because they must not leave the module. If there isn't enough memory,
// the results therefore remain empty.
template <typename Work>
void CatchExceptions(Work work) {
  try {
    work();
  } catch (const std::exception&) {
  }
}

// There's no form for an unknown picture number. This results in an empty text instead of an
// access through null.
std::string_view GetPicture(const language::Form* form) {
  return form ? form->picture : std::string_view();
}

}  // namespace

int32_t NL_Init(char* errorText, uint32_t errorTextSize, uintptr_t) {
  // This value remains if an exception prevents Start from returning a result.
  int32_t result = NL_OUT_OF_MEMORY;
  CopyText("", errorText, errorTextSize);
  CatchExceptions([&] {
    std::string text;
    result = LanguageModule::Get().Start(&text);
    CopyText(text, errorText, errorTextSize);
  });
  return result;
}

void NL_Terminate() {
  LanguageModule::Get().Stop();
}

void NL_GetModuleInfo(char* name, uint32_t nameSize, uint32_t* localeId, uint32_t* codePage) {
  const language::ModuleInfo& info = LanguageModule::Get().GetInfo();
  CopyText(info.name, name, nameSize);
  SetOutput(localeId, info.localeId);
  SetOutput(codePage, info.codePage);
}

// There are no user-defined types in this module, so there's nothing to enumerate. The other
// functions for them return empty results.
void NL_EnumUserTypes(void*, void*) {}

int32_t NL_ParseText(NL_WordProc* proc, void* context, const char* text, uint32_t length, uint32_t flags,
                     uint32_t* resume, uint32_t* count) {
  // The results go to local variables first, so the caller may pass null for `resume` and `count`.
  uint32_t resumeAt = 0, words = 0;
  const int32_t result = GetLanguage().ParseText(proc, context, {text, length}, flags, &resumeAt, &words);
  SetOutput(resume, resumeAt);
  SetOutput(count, words);
  return result;
}

// Finds the next word, or with NL_BACKWARD the previous one. In this case, `text` points to the
// last character, and `length` counts from there towards the beginning.
void NL_ParseWord(const char* text, uint32_t length, uint32_t flags, uint32_t* wordStart,
                  uint32_t* wordLength) {
  const bool complete = flags & NL_COMPLETE;
  const language::WordBreaker& breaker = GetLanguage().GetWordBreaker(flags);
  language::WordBreaker::Word word;
  if (flags & NL_BACKWARD) {
    word = breaker.Last({text + 1 - length, length}, complete);
    // Converts the start into the distance between the end of the word and the end of the text,
    // because the caller counts backward. With a length of 10 and a word of 3 characters at
    // position 5, the result is 2.
    word.start = length - word.start - word.length;
  } else {
    if (!language::WordIterator(breaker, {text, length}, complete).Next(&word)) word.length = 0;
  }
  // If there's no word, complete text counts as passed entirely. Otherwise, the position stays at
  // 0, because a word could still emerge when more text follows.
  if (word.length == 0) word.start = complete ? length : 0;
  SetOutput(wordStart, static_cast<uint32_t>(word.start));
  SetOutput(wordLength, static_cast<uint32_t>(word.length));
}

int32_t NL_IsAlpha(uint8_t character) {
  return GetLanguage().textBreaker.IsLetter(character);
}
int32_t NL_IsUpper(uint8_t character) {
  return GetLanguage().collation.IsUpper(character);
}
int32_t NL_IsLower(uint8_t character) {
  return GetLanguage().collation.IsLower(character);
}
int32_t NL_IsSpace(uint8_t character) {
  return language::IsBlank(character);
}
uint8_t NL_ToUpper(uint8_t character) {
  return GetLanguage().collation.ToUpper(character);
}
uint8_t NL_ToLower(uint8_t character) {
  return GetLanguage().collation.ToLower(character);
}
// Changes the text in place. Each byte is replaced by exactly one byte, so the length stays the
// same. The text must end with a zero and mustn't be null.
void NL_StrToUpper(char* text) {
  for (; *text; ++text) *text = static_cast<char>(NL_ToUpper(static_cast<uint8_t>(*text)));
}
void NL_StrToLower(char* text) {
  for (; *text; ++text) *text = static_cast<char>(NL_ToLower(static_cast<uint8_t>(*text)));
}

int32_t NL_GetDefaultGoWordsTable(const char** table, char* errorText, uint32_t errorTextSize) {
  *table = GetLanguage().commonWords.Table();
  if (*table) return NL_OK;
  // Getting the message can fail as well. The caller then still receives NL_NOT_FOUND, just
  // without a new error text.
  CatchExceptions(
      [&] { CopyText(LanguageModule::Get().GetText(msg::kMissingGoWords), errorText, errorTextSize); });
  return NL_NOT_FOUND;
}
// There's nothing to release, because NL_GetDefaultGoWordsTable only passes on a pointer from the
// language rules and allocates nothing.
void NL_ReleaseDefaultGoWordsTable() {}

void NL_ConvertStringToSortKey(const char* text, uint32_t length, int32_t withCase, uint8_t* key,
                               uint32_t keySize, uint32_t* keyLength) {
  *keyLength = static_cast<uint32_t>(
      GetLanguage().collation.MakeSortKey({text, length}, withCase != 0, {key, keySize}));
}
uint32_t NL_ConvertSortKeyToString(const uint8_t* key, uint32_t keyLength, int32_t withCase, char* text,
                                   uint32_t textSize) {
  // Without this check, textSize - 1 would wrap around to 4294967295 and allow writing far beyond
  // the buffer.
  if (textSize == 0) return 0;
  // One byte is reserved for the terminating zero, which the returned length doesn't include.
  const size_t length =
      GetLanguage().collation.RestoreText({key, keyLength}, withCase != 0, {text, textSize - 1});
  text[length] = 0;
  return static_cast<uint32_t>(length);
}
// Completes the pattern in the caller's structure. The result is always 0.
int32_t NL_CreateMatchPattern(tagNLMATCHPATTERN* pattern) {
  GetLanguage().collation.CompleteMatchPattern(pattern);
  return 0;
}

void NL_ParseDate(const char* text, uint32_t length, uint32_t flags, int32_t* month, int32_t* day,
                  int32_t* year, uint32_t* start, uint32_t* matched) {
  // Like the other functions that read values, this one fills local variables and copies them
  // after CatchExceptions. The outputs are therefore set even if reading throws an exception, and
  // each of them may be null.
  language::Date date;
  language::ValueSpan position;
  CatchExceptions([&] {
    const LanguageRules& language = GetLanguage();
    position = language.dates.Read({text, length}, flags, language.textBreaker, language.collation, &date);
  });
  SetOutput(month, date.month);
  SetOutput(day, date.day);
  SetOutput(year, date.year);
  SetPosition(position, start, matched);
}

void NL_ParseTime(const char* text, uint32_t length, uint32_t flags, int32_t* hour, int32_t* minute,
                  int32_t* second, uint32_t* start, uint32_t* matched) {
  language::Time time;
  language::ValueSpan position;
  CatchExceptions([&] {
    const LanguageRules& language = GetLanguage();
    position = language.times.Read({text, length}, flags, language.textBreaker, language.collation, &time);
  });
  SetOutput(hour, time.hour);
  SetOutput(minute, time.minute);
  SetOutput(second, time.second);
  SetPosition(position, start, matched);
}

void NL_ParseLong(const char* text, uint32_t length, uint32_t flags, int32_t* value, uint32_t* start,
                  uint32_t* matched) {
  // The reader stores its result as a double, also for whole numbers. If it stores none, the
  // caller gets NL_NO_LONG. The number of decimals is required for the call but isn't passed on.
  double number = NL_NO_LONG;
  uint32_t decimals = 0;
  language::ValueSpan position;
  CatchExceptions([&] {
    const LanguageRules& language = GetLanguage();
    position = language.wholeNumbers.Read({text, length}, flags, language.textBreaker, language.collation,
                                          &number, &decimals);
  });
  SetOutput(value, static_cast<int32_t>(number));
  SetPosition(position, start, matched);
}

void NL_ParseDouble(const char* text, uint32_t length, uint32_t flags, double* value, uint32_t* start,
                    uint32_t* matched, uint32_t* decimals) {
  // The lowest double stands for "no number". Zero wouldn't work, because it's a valid value.
  double number = std::numeric_limits<double>::lowest();
  uint32_t digits = 0;
  language::ValueSpan position;
  CatchExceptions([&] {
    const LanguageRules& language = GetLanguage();
    position = language.decimalNumbers.Read({text, length}, flags, language.textBreaker, language.collation,
                                            &number, &digits);
  });
  SetOutput(value, number);
  SetOutput(decimals, digits);
  SetPosition(position, start, matched);
}

// Reports the whole text as consumed and never calls the callback, because there are no
// user-defined types.
int32_t NL_ParseUser(NL_UserValueProc*, void*, int32_t, const char*, uint32_t length, uint32_t,
                     uint32_t* consumed) {
  SetOutput(consumed, length);
  return 0;
}

int32_t NL_CanPrecedeValue(const char* text, uint32_t length, int32_t canBePlace) {
  return GetLanguage().CanPrecedeValue({text, length}, canBePlace != 0);
}

int32_t NL_IsCurrency(const char* text, uint32_t length) {
  return GetLanguage().IsCurrency({text, length});
}

void NL_RenderDate(int32_t month, int32_t day, int32_t year, uint32_t picture, char* text,
                   uint32_t textSize) {
  // Empties the buffer first, so that it contains a valid text even if Write throws an exception.
  // The other functions that render values do the same.
  CopyText("", text, textSize);
  CatchExceptions([&] {
    const LanguageRules& language = GetLanguage();
    CopyText(language.dates.Write({month, day, year}, picture, language.collation), text, textSize);
  });
}
void NL_RenderTime(int32_t hour, int32_t minute, int32_t second, uint32_t picture, char* text,
                   uint32_t textSize) {
  CopyText("", text, textSize);
  CatchExceptions([&] {
    CopyText(GetLanguage().times.Write({hour, minute, second}, picture), text, textSize);
  });
}
void NL_RenderLong(int32_t value, uint32_t picture, char* text, uint32_t textSize) {
  CopyText("", text, textSize);
  CatchExceptions([&] { CopyText(GetLanguage().wholeNumbers.Write(value, picture), text, textSize); });
}
void NL_RenderDouble(double value, uint32_t picture, char* text, uint32_t textSize) {
  CopyText("", text, textSize);
  CatchExceptions([&] { CopyText(GetLanguage().decimalNumbers.Write(value, picture), text, textSize); });
}
void NL_RenderUser(int32_t, const void*, uint32_t, uint32_t, char* text, uint32_t textSize) {
  CopyText("", text, textSize);
}

void NL_GetDatePictureString(uint32_t picture, char* text, uint32_t textSize) {
  // The text is empty if there's no form with this number.
  CopyText(GetPicture(GetLanguage().dates.Forms().GetForm(picture)), text, textSize);
}
void NL_GetTimePictureString(uint32_t picture, char* text, uint32_t textSize) {
  CopyText(GetPicture(GetLanguage().times.Forms().GetForm(picture)), text, textSize);
}
void NL_GetLongPictureString(uint32_t picture, char* text, uint32_t textSize, int32_t* example) {
  const language::Form* form = GetLanguage().wholeNumbers.Forms().GetForm(picture);
  CopyText(GetPicture(form), text, textSize);
  // The check for an empty picture also covers a missing form, so `form` is only accessed if it
  // exists.
  SetOutput(example, GetPicture(form).empty() ? NL_NO_LONG : form->example);
}
void NL_GetDoublePictureString(uint32_t picture, char* text, uint32_t textSize, double* example) {
  constexpr double kSomeDecimals = 0.125;
  const language::Form* form = GetLanguage().decimalNumbers.Forms().GetForm(picture);
  CopyText(GetPicture(form), text, textSize);
  // Adds decimals to the whole example of the form, so that the effect of the picture on them is
  // visible. For example, 1234 becomes 1234.125. The fraction 0.125 has an exact binary
  // representation.
  SetOutput(example,
            GetPicture(form).empty() ? std::numeric_limits<double>::lowest() : form->example + kSomeDecimals);
}
void NL_GetUserPictureString(int32_t, uint32_t, char* text, uint32_t textSize, void* example,
                             uint32_t exampleSize, uint32_t* exampleLength) {
  CopyText("", text, textSize);
  // Clears only the first byte, which is enough for an empty text. The length 0 says that there's
  // no example.
  if (example && exampleSize > 0) memset(example, 0, 1);
  SetOutput(exampleLength, 0u);
}

// Returns 0 for success and 1 for failure. An exception counts as failure, because `registered` is
// still false then.
int32_t DllRegisterServer() {
  bool registered = false;
  CatchExceptions([&] { registered = LanguageModule::Get().Register(); });
  return registered ? 0 : 1;
}
// Does nothing, because other installations may still use the registered module.
int32_t DllUnregisterServer() {
  return 0;
}

// Registers the module like DllRegisterServer, but returns 0 regardless of the result.
int32_t BrixaTools_RegisterA(void*, void*, const char*, void*) {
  DllRegisterServer();
  return 0;
}
