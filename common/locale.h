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

// Returns the IDs of all locales that have a three-letter code.
std::vector<uint32_t> ListLocales();
// Convert a locale to its three-letter code, such as "ENU", and back. Codes aren't case-sensitive. The result
// is empty if the locale or code is unknown.
std::string GetLocaleCode(uint32_t locale);
std::optional<uint32_t> GetCodeLocale(std::string_view code);
// Returns the operating system's name for a locale, such as "en_US", or an empty string if it has none.
std::string GetSystemLocaleName(uint32_t locale);

// Returns the user's locale. It is specified by the first of the environment variables LC_ALL, LC_MESSAGES
// and LANG that is set. Returns US English if none is set or the language is unknown, and British English for
// all English-speaking countries that write the day before the month, such as Australia.
uint32_t GetSystemLocale();

// Returns the locale to try if there is no language module for `locale`. This is the default locale for the
// same language. If `locale` already is this default, returns US English, or nothing if `allowEnglish` is
// false. Returns nothing for US English itself.
std::optional<uint32_t> FindFallbackLocale(uint32_t locale, bool allowEnglish);

// Inserts the code of a locale into a pattern for file names: "TAV%s4.DLL" becomes "TAVENU4.DLL". Returns an
// empty string if the locale has no code.
std::string GetLocaleFileName(std::string_view pattern, uint32_t locale);

// Sets the language of all messages in this process. If there are no messages for `locale`, tries its
// fallback locales (see `FindFallbackLocale`). Returns the locale whose messages are used. Throws an
// exception if there are no messages at all. Until this function is called, messages are in US English.
uint32_t SetMessageLocale(uint32_t locale);

// Returns the locale that was passed to `SetMessageLocale`. It determines the default language of new
// infobases. The messages can be in another language, because some locales, such as British English, have no
// messages of their own.
uint32_t GetLanguageID();

// Returns the translations of a message into all languages that have a module. Programs write some messages
// to infobases. To recognize such a message there, compare it with all translations, because the program that
// wrote it may have used another language. `GetMessageText` returns only the translation that is currently in
// use.
std::vector<std::string> GetMessageTranslations(uint32_t id);

}  // namespace common
