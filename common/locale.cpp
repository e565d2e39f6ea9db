/*
 * Looks up locales in a fixed table and supplies message texts from language modules, whose file
 * names contain a locale's code. SetMessageLocale opens the nearest available module and publishes
 * it through an atomic pointer, from which GetMessageText takes its source. If no locale has been
 * set by then, the first lookup tries the US English module. A module that can't be opened causes
 * an exception, which the fallback code catches to go on with another locale.
 */
#include "common/locale.h"

#include <atomic>
#include <cstdlib>
#include <map>
#include <mutex>

#include "common/ascii_case.h"
#include "common/exception.h"
#include "common/message.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"

namespace common {
namespace {

// The ID and the names of a locale, which is a language as it is used in a particular country.
struct Locale {
  // The low 10 bits are the language, and the bits above them the sublanguage: 0x0c07 is language
  // 7 with sublanguage 3.
  uint16_t id;
  char code[4];
  char name[6];  // as in the environment variable LANG, but without the encoding; empty if the system has no
                 // name for it
};
// The order matters: GetSystemLocale takes the first entry of a language for a country that isn't
// listed, so the preferred country must come first.
constexpr Locale kLocales[] = {
    {0x0401, "ARA", "ar_SA"}, {0x0801, "ARI", "ar_IQ"}, {0x0c01, "ARE", "ar_EG"}, {0x1001, "ARL", "ar_LY"},
    {0x1401, "ARG", "ar_DZ"}, {0x1801, "ARM", "ar_MA"}, {0x1c01, "ART", "ar_TN"}, {0x2001, "ARO", "ar_OM"},
    {0x2401, "ARY", "ar_YE"}, {0x2801, "ARQ", "ar_SY"}, {0x0436, "AFK", "af_ZA"}, {0x041c, "SQI", "sq_AL"},
    {0x042d, "EUQ", "eu_ES"}, {0x0402, "BGR", "bg_BG"}, {0x0423, "BEL", "be_BY"}, {0x0403, "CAT", "ca_ES"},
    {0x041a, "HRV", "hr_HR"}, {0x0405, "CSY", "cs_CZ"}, {0x0406, "DAN", "da_DK"}, {0x0413, "NLD", "nl_NL"},
    {0x0813, "NLB", "nl_BE"}, {0x0409, "ENU", "en_US"}, {0x0809, "ENG", "en_GB"}, {0x0c09, "ENA", "en_AU"},
    {0x1009, "ENC", "en_CA"}, {0x1409, "ENZ", "en_NZ"}, {0x1809, "ENI", "en_IE"}, {0x1c09, "ENS", "en_ZA"},
    {0x2009, "ENJ", "en_JM"}, {0x2409, "ENB", "en_BZ"}, {0x0425, "ETI", "et_EE"}, {0x0438, "FOS", "fo_FO"},
    {0x0429, "FAR", "fa_IR"}, {0x040b, "FIN", "fi_FI"}, {0x040c, "FRA", "fr_FR"}, {0x080c, "FRB", "fr_BE"},
    {0x0c0c, "FRC", "fr_CA"}, {0x100c, "FRS", "fr_CH"}, {0x140c, "FRL", "fr_LU"}, {0x0407, "DEU", "de_DE"},
    {0x0807, "DES", "de_CH"}, {0x0c07, "DEA", "de_AT"}, {0x1007, "DEL", "de_LU"}, {0x1407, "DEC", "de_LI"},
    {0x0408, "ELL", "el_GR"}, {0x040d, "HEB", "he_IL"}, {0x040e, "HUN", "hu_HU"}, {0x040f, "ISL", "is_IS"},
    {0x0421, "IND", "id_ID"}, {0x0410, "ITA", "it_IT"}, {0x0810, "ITS", "it_CH"}, {0x0411, "JPN", "ja_JP"},
    {0x0426, "LVI", "lv_LV"}, {0x0427, "LTH", "lt_LT"}, {0x0414, "NOR", "nb_NO"}, {0x0814, "NON", "nn_NO"},
    {0x0415, "PLK", "pl_PL"}, {0x0816, "PTG", "pt_PT"}, {0x0416, "PTB", "pt_BR"}, {0x0418, "ROM", "ro_RO"},
    {0x0419, "RUS", "ru_RU"}, {0x041b, "SKY", "sk_SK"}, {0x0424, "SLV", "sl_SI"}, {0x040a, "ESP", "es_ES"},
    {0x080a, "ESM", "es_MX"}, {0x0c0a, "ESN", ""},      {0x100a, "ESG", "es_GT"}, {0x140a, "ESC", "es_CR"},
    {0x180a, "ESA", "es_PA"}, {0x1c0a, "ESD", "es_DO"}, {0x200a, "ESV", "es_VE"}, {0x240a, "ESO", "es_CO"},
    {0x280a, "ESB", "es_PE"}, {0x2c0a, "ESE", "es_EC"}, {0x300a, "ESH", "es_CL"}, {0x340a, "ESI", "es_UY"},
    {0x380a, "ESU", "es_PY"}, {0x041d, "SVE", "sv_SE"}, {0x041f, "TRK", "tr_TR"}, {0x0422, "UKR", "uk_UA"},
};

constexpr uint32_t kBritishEnglish = 0x0809;
constexpr char kModulePattern[] = "TAV%s4.DLL";
constexpr uint32_t kDefaultSublanguage = 1 << 10;
constexpr uint32_t PrimaryLanguage(uint32_t locale) {
  return locale & 0x3ff;
}

struct MessageSource {
  platform::FindResourceProc find = nullptr;
};
// Null until a locale is set or the first message is requested.
std::atomic<const MessageSource*> messages = nullptr;
std::atomic<uint32_t> requestedLocale = kUsEnglish;

// Returns the messages in a language module. Each module is loaded only once, and stays loaded until the
// process exits.
const MessageSource* OpenLanguageModule(const std::string& file) {
  // The mutex and the map are never destroyed, so messages remain available while static objects
  // are destroyed at exit.
  static std::mutex* mutex = new std::mutex;
  static auto* opened = new std::map<std::string, MessageSource>;
  std::lock_guard lock(*mutex);
  if (auto known = opened->find(file); known != opened->end()) return &known->second;
  void* module = platform::LoadModule(file);
  if (!module) {
    const std::string& reason = platform::GetModuleError();
    // This must be a literal text with system error 0. A numbered message or a system error's
    // reason would be fetched with GetMessageText, which can call this function again while the
    // mutex is still locked.
    CException::ThrowText(TAV_FAILED, 0, "Can't open %1!s!", {reason.empty() ? file : file + ": " + reason});
  }
  auto find = reinterpret_cast<platform::FindResourceProc>(
      platform::FindModuleProcedure(module, platform::kFindResource));
  size_t size = 0;
  // A library that loads but lacks this resource isn't accepted as a language module.
  if (!find || !find("600", 0, &size)) {
    platform::FreeModule(module);
    CException::ThrowText(TAV_FAILED, 0, "%1!s! must have a IDN_MODULE_LANGUAGEID", {file});
  }
  // Entries of a std::map keep their address when others are added, so the returned pointer stays
  // valid. Only successes are stored, and a module that failed is tried again on the next call.
  return &opened->emplace(file, MessageSource{find}).first->second;
}

// Follows the fallback locales until a module opens, and leaves the locale of that module in
// `locale`. For 0x0c07 it tries 0x0c07, 0x0407 and finally 0x0409. Locales without a code in the
// table are passed over.
const MessageSource* OpenNearestModule(uint32_t* locale) {
  for (;;) {
    const std::string file = GetLocaleFileName(kModulePattern, *locale);
    const std::optional<uint32_t> next = FindFallbackLocale(*locale, true);
    if (!file.empty()) {
      try {
        return OpenLanguageModule(file);
      } catch (const CException&) {
        // Only the failure of the last candidate reaches the caller.
        if (!next) throw;
      }
    } else if (!next) {
      CException::ThrowText(TAV_FAILED, 0, "Can't open resource file.");
    }
    *locale = *next;
  }
}

const MessageSource* GetMessageSource() {
  if (const MessageSource* source = messages.load(std::memory_order_acquire)) return source;
  static std::once_flag once;
  std::call_once(once, [] {
    // If there is no language module, all messages are empty. Don't throw an exception in this case: this
    // function is called to get the message for an error, and the exception would hide that error.
    static const MessageSource kNone;
    const MessageSource* source = &kNone;
    try {
      source = OpenLanguageModule(GetLocaleFileName(kModulePattern, kUsEnglish));
    } catch (const CException&) {
    }
    const MessageSource* expected = nullptr;
    // SetMessageLocale may have stored a module in the meantime. The exchange replaces only a null
    // pointer, so that choice is kept.
    messages.compare_exchange_strong(expected, source);
  });
  return messages.load(std::memory_order_acquire);
}

std::vector<const MessageSource*> OpenAllModules() {
  std::vector<const MessageSource*> modules;
  for (const Locale& locale : kLocales) {
    try {
      modules.push_back(OpenLanguageModule(GetLocaleFileName(kModulePattern, locale.id)));
    } catch (const CException&) {  // most locales have no module
    }
  }
  return modules;
}

}  // namespace

std::vector<uint32_t> ListLocales() {
  std::vector<uint32_t> locales;
  for (const Locale& locale : kLocales) locales.push_back(locale.id);
  return locales;
}

std::string GetLocaleCode(uint32_t locale) {
  for (const Locale& known : kLocales) {
    if (known.id == locale) return known.code;
  }
  return {};
}

std::optional<uint32_t> GetCodeLocale(std::string_view code) {
  for (const Locale& known : kLocales) {
    if (EqualIgnoringAsciiCase(code, known.code)) return known.id;
  }
  return std::nullopt;
}

std::string GetSystemLocaleName(uint32_t locale) {
  for (const Locale& known : kLocales) {
    if (known.id == locale) return known.name;
  }
  return {};
}

uint32_t GetSystemLocale() {
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = getenv(variable);
    // The first variable that isn't empty decides, even if its value turns out to be unknown. The
    // later ones are then not read.
    if (!value || !*value) continue;
    std::string_view name = value;
    // Removes the encoding and modifier, so "de_AT.UTF-8" becomes "de_AT".
    name = name.substr(0, name.find_first_of(".@"));
    // Other English-speaking countries get British English, even those with their own entry, such
    // as en_AU. Of the exceptions, en_US and en_CA are found in the table, and en_PH gets en_US as
    // the first English entry.
    if (name.starts_with("en_") && name != "en_US" && name != "en_CA" && name != "en_PH")
      return kBritishEnglish;
    for (const Locale& known : kLocales) {
      if (name == known.name) return known.id;
    }
    // If the table doesn't contain this country, use the first entry for the same language.
    std::string_view language = name.substr(0, name.find('_'));
    for (const Locale& known : kLocales) {
      // The values "C" and "POSIX" don't have a language of two letters, so they lead to US
      // English.
      if (language.size() == 2 && std::string_view(known.name).starts_with(language)) return known.id;
    }
    return kUsEnglish;
  }
  return kUsEnglish;
}

std::optional<uint32_t> FindFallbackLocale(uint32_t locale, bool allowEnglish) {
  const uint32_t language = PrimaryLanguage(locale);
  // Any other sublanguage falls back to sublanguage 1 of the same language. From there the only
  // step left is US English, which has no fallback itself, so repeated calls come to an end.
  if (locale >> 10 != 1) return language | kDefaultSublanguage;
  if (language == PrimaryLanguage(kUsEnglish) || !allowEnglish) return std::nullopt;
  return kUsEnglish;
}

std::string GetLocaleFileName(std::string_view pattern, uint32_t locale) {
  // A locale without a language uses the US English file. An unknown locale gives an empty name,
  // which OpenNearestModule takes as a sign to move on.
  const std::string code = PrimaryLanguage(locale) == 0 ? "ENU" : GetLocaleCode(locale);
  if (code.empty()) return {};
  std::string name(pattern);
  if (size_t at = name.find("%s"); at != std::string::npos) name.replace(at, 2, code);
  return name;
}

uint32_t SetMessageLocale(uint32_t locale) {
  uint32_t available = locale;
  // If no module can be opened, this throws before anything is stored, and the previous messages
  // and locale stay in effect.
  messages.store(OpenNearestModule(&available), std::memory_order_release);
  // Keeps the locale that was asked for, not the one found. If 0x0c07 is served by the module for
  // 0x0407, GetLanguageID still returns 0x0c07.
  requestedLocale = locale;
  return available;
}

uint32_t GetLanguageID() {
  return requestedLocale;
}

std::string GetMessageText(uint32_t id) {
  const MessageSource* source = GetMessageSource();
  size_t size = 0;
  // `find` is null if not even the US English module could be opened at the first lookup.
  const uint8_t* text = source->find ? source->find(nullptr, id, &size) : nullptr;
  if (!text) {  // a message that hasn't been translated is shown in English
    try {
      source = OpenLanguageModule(GetLocaleFileName(kModulePattern, kUsEnglish));
      text = source->find(nullptr, id, &size);
    } catch (const CException&) {
    }
  }
  // An empty result means that there is no such message. ReasonText in common/exception.cpp relies
  // on this to use the platform's error text instead.
  return text ? std::string(reinterpret_cast<const char*>(text), size) : std::string();
}

std::vector<std::string> GetMessageTranslations(uint32_t id) {
  // The first call tries the module of every locale in the table, and later calls reuse the list.
  static const auto* const modules = new std::vector(OpenAllModules());
  std::vector<std::string> texts;
  for (const MessageSource* module : *modules) {
    size_t size = 0;
    // Modules without this message are skipped, so a position in the result doesn't tell the
    // language. The list holds only modules that were opened, so `find` is set in each.
    if (const uint8_t* text = module->find(nullptr, id, &size))
      texts.emplace_back(reinterpret_cast<const char*>(text), size);
  }
  return texts;
}

}  // namespace common
