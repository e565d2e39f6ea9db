// Locales, which are identified by 16-bit numbers, and the messages in the user's language. The messages are
// stored in language modules.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace common {

constexpr uint32_t kUsEnglish = 0x0409;

// Returns all locales that have a code.
std::vector<uint32_t> ListLocales();
// Converts a locale to its code of three letters, such as "ENU", and back. The case of a code doesn't matter.
// Returns an empty string or nothing if the locale or code is unknown.
std::string GetLocaleCode(uint32_t locale);
std::optional<uint32_t> GetCodeLocale(std::string_view code);
// Returns the operating system's name for a locale, such as "en_US", or an empty string if it has none.
std::string GetSystemLocaleName(uint32_t locale);

// Returns the user's locale. It is specified by the environment variables LC_ALL, LC_MESSAGES and LANG, of
// which the first one that is set applies. Returns US English if this locale is unknown. Returns British
// English for all English-speaking countries that write the day before the month, such as Australia.
uint32_t GetSystemLocale();

// Returns the locale to try next if `locale` has no module. This is first the default locale of the same
// language, and then US English if `allowEnglish` is true. After that, returns nothing.
std::optional<uint32_t> FindFallbackLocale(uint32_t locale, bool allowEnglish);

// Inserts the code of a locale into a pattern for file names: "TAV%s4.DLL" becomes "TAVENU4.DLL". Returns an
// empty string if the locale has no code.
std::string GetLocaleFileName(std::string_view pattern, uint32_t locale);

// Sets the language of all messages in this process. If there is no module for this locale, uses the module
// of the nearest locale that has one, and returns that locale. Throws an exception if there is no module at
// all. Until this function is called, messages are in US English.
uint32_t SetMessageLocale(uint32_t locale);

// Returns the locale that was passed to `SetMessageLocale`. It determines the default language of new
// infobases. The messages can be in another language, because some locales, such as British English, have no
// messages of their own.
uint32_t GetLanguageID();

// Returns the translations of a message into all languages that have a module. This is needed to recognize a
// text in an infobase that was written by a program in another language. `GetMessageText` returns only the
// translation that is currently in use.
std::vector<std::string> GetMessageTranslations(uint32_t id);

}  // namespace common
