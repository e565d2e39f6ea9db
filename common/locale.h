// Locales by their 16-bit identifiers, and the language module that gives the messages.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace common {

constexpr uint32_t kUsEnglish = 0x0409;

// All that have a code.
std::vector<uint32_t> ListLocales();
// The three-letter code of a locale ("ENU"), and back without regard to case. Empty, or none, when unknown.
std::string GetLocaleCode(uint32_t locale);
std::optional<uint32_t> GetCodeLocale(std::string_view code);
// The system's name for it, as "en_US". Empty when it has none.
std::string GetSystemLocaleName(uint32_t locale);

// The user's locale as the environment names it; US English when it names none that is known.
uint32_t GetSystemLocale();

// The next locale to try when there is no module for this one: the language's default, then US English
// where it may be used.
std::optional<uint32_t> DowngradeLocale(uint32_t locale, bool allowEnglish);

// The name of a locale's module: the pattern "TAV%s4.DLL" with the locale's code. Empty when it has none.
std::string GetLocaleFileName(std::string_view pattern, uint32_t locale);

// Takes this process's messages from the module for this locale or for the nearest that there is, and gives
// the locale found. Until it is called they are US English. Throws when there is no module at all.
uint32_t SetMessageLocale(uint32_t locale);

// The language of the texts in use.
uint32_t GetLanguageID();

// A numbered message in each language that has a module, as it may stand in an infobase that others have
// written. `GetMessageText` gives the one in use.
std::vector<std::string> GetMessageTranslations(uint32_t id);

}  // namespace common
