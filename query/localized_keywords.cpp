/*
 * Holds the words that users type for each keyword token in one language, and looks up the other
 * strings of that language. Every vocabulary starts with the built-in English keywords, and a
 * resource module then replaces those for which it has a string, so a gap in a translation falls
 * back to English. Messages and other texts have no such fallback: without a module or a matching
 * string they are empty.
 */
#include "query/localized_keywords.h"

#include <algorithm>

#include "platform/code_page.h"
#include "query/strings.enu.h"
#include "uikit/base/locale_resources.h"

namespace query {
namespace {

using enum QUERYTOKEN;

// In the same order as the keywords in strings.enu.txt.
constexpr struct {
  QUERYTOKEN token;
  std::string_view english;
} kKeywords[] = {{kAnd, "and"},
                 {kOr, "or"},
                 {kXor, "xor"},
                 {kNot, "not"},
                 {kLevel, "Level"},
                 {kContents, "Contents"},
                 {kPartition, "Partition"},
                 {kField, "Field"},
                 {kHighlighter, "Highlighter"},
                 {kNote, "Note"},
                 {kPopup, "Popup"},
                 {kGroup, "Group"},
                 {kRank, "Rank"},
                 {kDomain, "Domain"},
                 {kWeight, "Weight"},
                 {kHeadings, "Headings"},
                 {kServer, "Server"}};

}  // namespace

LocalizedKeywords::LocalizedKeywords() {
  // The token is the index, and the array ends at kHeadings, so a token added to the table must
  // not come after kHeadings in QUERYTOKEN.
  for (const auto& keyword : kKeywords) keywords_[static_cast<size_t>(keyword.token)] = keyword.english;
}

LocalizedKeywords::LocalizedKeywords(const uikit::ResourceModule& module) : LocalizedKeywords() {
  // Only the address is kept, so the module must outlive this object and all its copies.
  module_ = &module;
  uint32_t number = msg::kAndKeyword;
  // The string IDs are consecutive, from kAndKeyword for kAnd to kAndKeyword + 16 for kServer. The
  // number advances even if a string is missing, so that later keywords stay in step.
  for (const auto& keyword : kKeywords)
    if (const char* text = module.FindString(number++)) keywords_[static_cast<size_t>(keyword.token)] = text;
}

std::optional<LocalizedKeywords> LocalizedKeywords::Load(uint32_t locale, std::string* error) {
  const uikit::ResourceModule* module =
      uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, "Zrc%s%s", &locale, error);
  return module ? std::optional(LocalizedKeywords(*module)) : std::nullopt;
}

std::string_view LocalizedKeywords::GetKeyword(QUERYTOKEN token) const {
  return token <= kHeadings ? keywords_[static_cast<size_t>(token)] : std::string_view();
}

QUERYTOKEN LocalizedKeywords::FindOperator(std::string_view word) const {
  // Equal sizes turn the prefix test into a comparison of whole words. Without that check, "o"
  // would pass for "or", and an empty word for "and".
  for (const QUERYTOKEN token : {kAnd, kOr, kXor, kNot})
    if (GetKeyword(token).size() == word.size() && StartsWithIgnoringCase(GetKeyword(token), word))
      return token;
  return kWord;
}

std::string_view LocalizedKeywords::Message(QUERYERROR error) const {
  // The message IDs must follow the order of the errors: error 3 is two after kEmptyQuery, so it
  // reads the second string after that one. kNoError has no message and must not be passed.
  return Text(msg::kEmptyQuery + static_cast<uint32_t>(error - kEmptyQuery));
}

std::string_view LocalizedKeywords::Text(uint32_t textId) const {
  const char* text = module_ ? module_->FindString(textId) : nullptr;
  return text ? text : "";
}

const LocalizedKeywords& GetEnglishKeywords() {
  static const LocalizedKeywords english;
  return english;
}

bool StartsWithIgnoringCase(std::string_view text, std::string_view prefix) {
  // substr stops at the end of a shorter text, which then can't equal the prefix. An empty prefix
  // matches any text.
  return platform::EqualNoCase(text.substr(0, prefix.size()), prefix);
}

}  // namespace query
