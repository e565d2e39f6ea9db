// Exported functions of a language module. Each module contains its own copy of this code.
#include "language/nl.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "language/enu/strings.h"
#include "language/module.h"
#include "platform/module.h"

using language::Language;
using language::Module;

namespace {

// Adapts a C interface to the C++ objects of the module. Calls that need language data fetch the
// current language through one accessor, pass it the caller's text as a view, and copy the outcome
// into the caller's buffers. The parse functions for dates, times and numbers first set locals to
// "no value", then read inside a guard, and write the outputs after it, so a failed read still
// delivers defined results. The render functions empty the buffer first for the same reason.
// Language data is available only between a successful start and the matching stop, while the
// module's name and locale can be read earlier.
const Language& Current() {
  return Module::Get().GetLanguage();
}

// Writes at most `size` - 1 characters and then a NUL: "Berlin" in a buffer of 4 becomes "Ber".
// The test for 0 must come first, because `size` - 1 would wrap around to the largest uint32_t.
void CopyText(std::string_view text, char* buffer, uint32_t size) {
  if (!buffer || size == 0) return;
  const size_t count = std::min<size_t>(text.size(), size - 1);
  *std::copy_n(text.data(), count, buffer) = 0;
}

// Makes an output optional: a null pointer is skipped. `T` is deduced from both arguments, so
// their types must match exactly, which is why callers cast their values or write `0u`.
template <typename T>
void Give(T* output, T value) {
  if (output) *output = value;
}

void GivePlace(const language::ValueSpan& place, uint32_t* start, uint32_t* matched) {
  Give(start, static_cast<uint32_t>(place.start));
  Give(matched, static_cast<uint32_t>(place.length));
}

// Exceptions must not leave the module. If there isn't enough memory, the results remain empty.
template <typename Work>
void Guard(Work work) {
  // Whatever `work` stored before it threw is kept, so callers give their results a default value
  // before the call.
  try {
    work();
  } catch (const std::exception&) {
  }
}

// Treats a missing form like one with an empty picture, so callers can report the end of a list
// without testing for null.
std::string_view PictureOf(const language::Form* form) {
  return form ? form->picture : std::string_view();
}

}  // namespace

int32_t NL_Init(char* errorText, uint32_t errorTextSize, uintptr_t) {
  // This value remains if Start throws, because the assignment in the guarded block is then never
  // reached.
  int32_t result = NL_OUT_OF_MEMORY;
  CopyText("", errorText, errorTextSize);
  Guard([&] {
    std::string text;
    result = Module::Get().Start(&text);
    CopyText(text, errorText, errorTextSize);
  });
  return result;
}

void NL_Terminate() {
  Module::Get().Stop();
}

// Doesn't use the current language, so it works before NL_Init. A module that loads this one as
// its chained module calls it to check the name, and passes null for the locale and the code page.
void NL_GetModuleInfo(char* name, uint32_t nameSize, uint32_t* localeId, uint32_t* codePage) {
  const language::ModuleInfo& info = Module::Get().GetInfo();
  CopyText(info.name, name, nameSize);
  Give(localeId, info.localeId);
  Give(codePage, info.codePage);
}

void NL_EnumUserTypes(void*, void*) {}

int32_t NL_ParseText(NL_WordProc* proc, void* context, const char* text, uint32_t length, uint32_t flags,
                     uint32_t* resume, uint32_t* count) {
  // The parser gets pointers to locals, so it can write both values even if the caller passed null
  // for them.
  uint32_t resumeAt = 0, words = 0;
  const int32_t result = Current().ParseText(proc, context, {text, length}, flags, &resumeAt, &words);
  Give(resume, resumeAt);
  Give(count, words);
  return result;
}

// Searches forward for the first word, or backward for the last one. In both directions, the
// reported start is a distance from `text`.
void NL_ParseWord(const char* text, uint32_t length, uint32_t flags, uint32_t* wordStart,
                  uint32_t* wordLength) {
  const bool complete = flags & NL_COMPLETE;
  const language::WordBreaker& breaker = Current().GetWordBreaker(flags);
  language::WordBreaker::Word word;
  if (flags & NL_BACKWARD) {
    // `text` points to the last character here, so the range begins `length` - 1 bytes before it.
    word = breaker.Last({text + 1 - length, length}, complete);
    // Converts the offset from the beginning of the range into the distance from its end. With 10
    // characters and a word of 4 at offset 3, the result is 10 - 3 - 4 = 3, the number of
    // characters between the word and the end.
    word.start = length - word.start - word.length;
  } else {
    if (!language::WordIterator(breaker, {text, length}, complete).Next(&word)) word.length = 0;
  }
  // Without a word, a complete text is skipped as a whole. If more text can follow, the start is
  // 0, because a word may have begun whose end isn't visible yet.
  if (word.length == 0) word.start = complete ? length : 0;
  Give(wordStart, static_cast<uint32_t>(word.start));
  Give(wordLength, static_cast<uint32_t>(word.length));
}

int32_t NL_IsAlpha(uint8_t character) {
  return Current().textBreaker.IsLetter(character);
}
int32_t NL_IsUpper(uint8_t character) {
  return Current().collation.IsUpper(character);
}
int32_t NL_IsLower(uint8_t character) {
  return Current().collation.IsLower(character);
}
// Unlike the other character functions, this one doesn't depend on the current language.
int32_t NL_IsSpace(uint8_t character) {
  return language::IsBlank(character);
}
uint8_t NL_ToUpper(uint8_t character) {
  return Current().collation.ToUpper(character);
}
uint8_t NL_ToLower(uint8_t character) {
  return Current().collation.ToLower(character);
}
// Replaces each byte in place, so the length stays the same. The text must not be null and must
// end with a NUL.
void NL_StrToUpper(char* text) {
  for (; *text; ++text) *text = static_cast<char>(NL_ToUpper(static_cast<uint8_t>(*text)));
}
void NL_StrToLower(char* text) {
  for (; *text; ++text) *text = static_cast<char>(NL_ToLower(static_cast<uint8_t>(*text)));
}

int32_t NL_GetDefaultGoWordsTable(const char** table, char* errorText, uint32_t errorTextSize) {
  *table = Current().commonWords.Table();
  // A null table means that the language has no list of common words. On success, `errorText`
  // isn't changed.
  if (*table) return NL_OK;
  // Guarded because GetText creates a string. If that fails, the caller still gets NL_NOT_FOUND,
  // but no message.
  Guard([&] { CopyText(Module::Get().GetText(msg::kMissingGoWords), errorText, errorTextSize); });
  return NL_NOT_FOUND;
}
// Nothing to release: the caller received a pointer to the language's own table.
void NL_ReleaseDefaultGoWordsTable() {}

// `keyLength` is required here, unlike the optional outputs of the parse functions.
void NL_ConvertStringToSortKey(const char* text, uint32_t length, int32_t withCase, uint8_t* key,
                               uint32_t keySize, uint32_t* keyLength) {
  *keyLength =
      static_cast<uint32_t>(Current().collation.MakeKey({text, length}, withCase != 0, {key, keySize}));
}
uint32_t NL_ConvertSortKeyToString(const uint8_t* key, uint32_t keyLength, int32_t withCase, char* text,
                                   uint32_t textSize) {
  // Without room for a NUL, nothing can be written, and `textSize` - 1 below would wrap around.
  if (textSize == 0) return 0;
  const size_t length =
      Current().collation.RestoreText({key, keyLength}, withCase != 0, {text, textSize - 1});
  text[length] = 0;
  return static_cast<uint32_t>(length);
}
int32_t NL_CreateMatchPattern(tagNLMATCHPATTERN* pattern) {
  Current().collation.CompleteMatchPattern(pattern);
  return 0;
}

void NL_ParseDate(const char* text, uint32_t length, uint32_t flags, int32_t* month, int32_t* day,
                  int32_t* year, uint32_t* start, uint32_t* matched) {
  language::Date date;
  language::ValueSpan place;
  // `place` is assigned only when Read returns, so after an exception it still has its initial
  // value.
  Guard([&] {
    const Language& language = Current();
    place = language.dates.Read({text, length}, flags, language.textBreaker, language.collation, &date);
  });
  Give(month, date.month);
  Give(day, date.day);
  Give(year, date.year);
  GivePlace(place, start, matched);
}

void NL_ParseTime(const char* text, uint32_t length, uint32_t flags, int32_t* hour, int32_t* minute,
                  int32_t* second, uint32_t* start, uint32_t* matched) {
  language::Time time;
  language::ValueSpan place;
  Guard([&] {
    const Language& language = Current();
    place = language.times.Read({text, length}, flags, language.textBreaker, language.collation, &time);
  });
  Give(hour, time.hour);
  Give(minute, time.minute);
  Give(second, time.second);
  GivePlace(place, start, matched);
}

void NL_ParseLong(const char* text, uint32_t length, uint32_t flags, int32_t* value, uint32_t* start,
                  uint32_t* matched) {
  // Read delivers a double for whole numbers, too. INT32_MIN has an exact representation as a
  // double, so this default survives the cast below unchanged. Numbers from Read must fit into
  // int32_t, because the cast doesn't check them.
  double number = NL_NO_LONG;
  uint32_t decimals = 0;
  language::ValueSpan place;
  Guard([&] {
    const Language& language = Current();
    place = language.wholeNumbers.Read({text, length}, flags, language.textBreaker, language.collation,
                                       &number, &decimals);
  });
  Give(value, static_cast<int32_t>(number));
  GivePlace(place, start, matched);
}

void NL_ParseDouble(const char* text, uint32_t length, uint32_t flags, double* value, uint32_t* start,
                    uint32_t* matched, uint32_t* decimals) {
  // The lowest double tells the caller that there is no number, as NL_NO_LONG does for integers.
  double number = std::numeric_limits<double>::lowest();
  uint32_t digits = 0;
  language::ValueSpan place;
  Guard([&] {
    const Language& language = Current();
    place = language.decimalNumbers.Read({text, length}, flags, language.textBreaker, language.collation,
                                         &number, &digits);
  });
  Give(value, number);
  Give(decimals, digits);
  GivePlace(place, start, matched);
}

int32_t NL_ParseUser(NL_UserValueProc*, void*, int32_t, const char*, uint32_t length, uint32_t,
                     uint32_t* consumed) {
  // Reports the whole text as consumed without calling the callback, so a caller that advances by
  // this value reaches the end.
  Give(consumed, length);
  return 0;
}

void NL_RenderDate(int32_t month, int32_t day, int32_t year, uint32_t picture, char* text,
                   uint32_t textSize) {
  // Emptied first, so that the buffer doesn't keep old text if Write throws.
  CopyText("", text, textSize);
  Guard([&] {
    const Language& language = Current();
    CopyText(language.dates.Write({month, day, year}, picture, language.collation), text, textSize);
  });
}
void NL_RenderTime(int32_t hour, int32_t minute, int32_t second, uint32_t picture, char* text,
                   uint32_t textSize) {
  CopyText("", text, textSize);
  Guard([&] { CopyText(Current().times.Write({hour, minute, second}, picture), text, textSize); });
}
void NL_RenderLong(int32_t value, uint32_t picture, char* text, uint32_t textSize) {
  CopyText("", text, textSize);
  Guard([&] { CopyText(Current().wholeNumbers.Write(value, picture), text, textSize); });
}
void NL_RenderDouble(double value, uint32_t picture, char* text, uint32_t textSize) {
  CopyText("", text, textSize);
  Guard([&] { CopyText(Current().decimalNumbers.Write(value, picture), text, textSize); });
}
void NL_RenderUser(int32_t, const void*, uint32_t, uint32_t, char* text, uint32_t textSize) {
  CopyText("", text, textSize);
}

void NL_GetDatePictureString(uint32_t picture, char* text, uint32_t textSize) {
  CopyText(PictureOf(Current().dates.Forms().GetForm(picture)), text, textSize);
}
void NL_GetTimePictureString(uint32_t picture, char* text, uint32_t textSize) {
  CopyText(PictureOf(Current().times.Forms().GetForm(picture)), text, textSize);
}
void NL_GetLongPictureString(uint32_t picture, char* text, uint32_t textSize, int32_t* example) {
  const language::Form* form = Current().wholeNumbers.Forms().GetForm(picture);
  CopyText(PictureOf(form), text, textSize);
  // The test for an empty picture also covers a null `form`, so `form->example` is read only if
  // the form exists.
  Give(example, PictureOf(form).empty() ? NL_NO_LONG : form->example);
}
void NL_GetDoublePictureString(uint32_t picture, char* text, uint32_t textSize, double* example) {
  // Added to the example so that the format's decimals become visible: 1234 is shown as 1234.125.
  // As 1/8, it is exact in binary.
  constexpr double kSomeDecimals = 0.125;
  const language::Form* form = Current().decimalNumbers.Forms().GetForm(picture);
  CopyText(PictureOf(form), text, textSize);
  Give(example,
       PictureOf(form).empty() ? std::numeric_limits<double>::lowest() : form->example + kSomeDecimals);
}
void NL_GetUserPictureString(int32_t, uint32_t, char* text, uint32_t textSize, void* example,
                             uint32_t exampleSize, uint32_t* exampleLength) {
  CopyText("", text, textSize);
  // Clears only the first byte, which makes the example an empty string. Its reported length is 0.
  if (example && exampleSize > 0) memset(example, 0, 1);
  Give(exampleLength, 0u);
}

int32_t DllRegisterServer() {
  // Remains false if Register throws, which is then reported as 1.
  bool registered = false;
  Guard([&] { registered = Module::Get().Register(); });
  return registered ? 0 : 1;
}
// Does nothing, because other installations may still use the registered module.
int32_t DllUnregisterServer() {
  return 0;
}

int32_t BrixaTools_RegisterA(void*, void*, const char*, void*) {
  // The result is ignored, so the framework receives 0 even if the settings can't be written.
  DllRegisterServer();
  return 0;
}
