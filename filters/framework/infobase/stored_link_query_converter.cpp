/*
 * Converts link queries between typed text and the stored binary form, using query components
 * chosen by language and infobase version. Encoding first tests the text with the current
 * components, then with those of other installed languages, and at last converts it from the 3.1
 * syntax. A language that fits replaces `components_`, so one call to EncodeQuery can change how
 * later queries are encoded and decoded. The components live in the tool session, and converters
 * with the same language and version share them.
 */
#include "filters/framework/infobase/stored_link_query_converter.h"

#include "filters/framework/infobase/strings.enu.h"
#include "query/conversion/field_references_in_stored_queries.h"
#include "query/conversion/legacy_query_syntax_converter.h"

namespace framework::infobase {
namespace {

constexpr size_t kMaxStoredQuery = INT16_MAX;
constexpr char kLocalServer[] = "<.//>";
// For example, code 5 leads to string 6404.
constexpr uint32_t kQueryErrorTexts = 6399;  // add an error code to get the string ID of its message

uint32_t GetLocale(tagTAV* infobase) {
  uint32_t locale = 0;
  if (infobase) Tav_GetLocaleA(infobase, nullptr, &locale, nullptr);
  return locale;
}

// Returns the locales of all installed language modules.
std::vector<uint32_t> ListLocales(tagTAVSESSION* manager) {
  std::vector<std::string> modules;
  // Captures nothing, so that it can serve as a plain callback; the list comes in through the
  // context pointer.
  const auto add = [](void* list, const char* name) {
    static_cast<std::vector<std::string>*>(list)->emplace_back(name);
  };
  Tav_EnumLanguageModulesA(manager, kLocalServer, add, &modules);
  std::vector<uint32_t> locales;
  for (const std::string& module : modules) {
    char file[TAV_PATH_SIZE];
    uint32_t locale = 0, codePage = 0;
    // A module whose information can't be read is left out, and the others are still listed.
    if (Tav_GetLanguageModuleInfoA(manager, kLocalServer, module.c_str(), file, &locale, &codePage) == TAV_OK)
      locales.push_back(locale);
  }
  return locales;
}

// Returns the query components for a language and an infobase version. They are kept until the tool session
// ends.
query::QueryTranslationDispatcher& GetComponents(const FilterErrorLogger& host, uint32_t locale,
                                                 uint32_t version) {
  auto& components =
      host.Tool().GetOrCreate<std::map<std::pair<uint32_t, uint32_t>, query::QueryTranslationDispatcher>>(
          "Query Components");
  // Builds the components only if this pair of locale and version is new. Adding entries to a
  // std::map doesn't move the existing ones, so pointers kept in `components_` stay valid.
  const auto [entry, isNew] = components.try_emplace({locale, version}, locale);
  if (isNew) entry->second.SetInfobaseVersion(version);
  return entry->second;
}

}  // namespace

// `components_` is set up from `locale_` and `version_`, so it must stay declared after them in
// the class. Without an infobase, the locale is 0 and the version is the current one.
StoredLinkQueryConverter::StoredLinkQueryConverter(const FilterErrorLogger& host, tagTAV* infobase)
    : host_(host),
      infobase_(infobase),
      locale_(GetLocale(infobase)),
      version_(infobase ? Tav_GetInfobaseVersion(infobase) : query::kCurrentInfobaseVersion),
      components_(&GetComponents(host, locale_, version_)) {}

std::optional<std::string> StoredLinkQueryConverter::EncodeQuery(const char* typedQuery) {
  std::string text = NullToEmpty(typedQuery);
  // The order matters: IsInOtherLanguage switches `components_` when it succeeds, and the text
  // then stays as typed. Only if no language fits is the text itself rewritten.
  if (infobase_ && components_->Translate(text).code != QUERY_OK && !IsInOtherLanguage(text))
    text = TranslateQuery(text, msg::kInvalidQuery);
  query::ComponentResult stored = components_->Encode(text);
  if (stored.code != QUERY_OK) {
    host_.Log(msg::kCannotEncodeQuery, text, GetErrorText(stored.code));
  } else if (stored.text.size() > kMaxStoredQuery) {
    // A stored form of 32767 bytes still passes; one of 32768 is logged and dropped.
    host_.Log(msg::kQueryTooLong, text);
  } else {
    return query::AddItemIds(infobase_, stored.text);
  }
  return std::nullopt;
}

std::optional<std::string> StoredLinkQueryConverter::DecodeQuery(std::string_view stored) {
  const bool isOlder = version_ < query::kCurrentInfobaseVersion;
  // In an infobase of an older version, the stored form is decoded as it is, with a special
  // option. Otherwise its item names are updated first.
  query::ComponentResult text = isOlder ? components_->Decode(stored, query::kOlderStoredOption)
                                        : components_->Decode(query::UpdateItemNames(infobase_, stored));
  if (text.code != QUERY_OK) return std::nullopt;
  return std::move(text.text);
}

bool StoredLinkQueryConverter::IsInOtherLanguage(const std::string& text) {
  for (const uint32_t locale : ListLocales(host_.Tool().manager)) {
    query::QueryTranslationDispatcher& other = GetComponents(host_, locale, version_);
    // The current components have already rejected the text, so they are skipped. The first other
    // language that accepts it wins.
    if (&other == components_ || other.Translate(text).code != QUERY_OK) continue;
    components_ = &other;
    return true;
  }
  return false;
}

std::string StoredLinkQueryConverter::TranslateQuery(const std::string& text, uint32_t failureMessageId) {
  // Keywords come from the infobase's language, or from English if none can be loaded for it.
  const query::LocalizedKeywords vocabulary =
      query::LocalizedKeywords::Load(locale_).value_or(query::GetEnglishKeywords());
  query::ComponentResult current = query::QueryText_Translate31To4(infobase_, text, vocabulary);
  if (current.code == QUERY_OK) return std::move(current.text);
  host_.Log(failureMessageId, text, GetErrorText(current.code));
  // EncodeQuery still tries to encode this unchanged text, so a second message may follow.
  return text;
}

const char* StoredLinkQueryConverter::GetErrorText(int32_t code) {
  return host_.Text(kQueryErrorTexts + static_cast<uint32_t>(code));
}

}  // namespace framework::infobase
