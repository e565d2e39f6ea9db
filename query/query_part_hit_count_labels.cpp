/*
 * Turns engine syntax into short labels in the style of typed queries. TranslateMap takes one
 * keyword or word after another from the front of the text through GetToken, replaces keywords by
 * the signs from GetSign, and joins the parts with separators that depend on the part before.
 * MakeHitLabel adds a hit count to such a label.
 */
#include "query/query_part_hit_count_labels.h"

#include "query/component.h"
#include "query/strings.enu.h"

namespace query {
namespace {

using enum QUERYTOKEN;

constexpr size_t kMaxLabel = 127;

// Removes the first keyword (with its "[") or word from `rest`, and stores it in `text`. Returns kWord for a
// word, the token of the keyword, or kNone if the keyword is unknown.
QUERYTOKEN GetToken(std::string_view& rest, std::string& text) {
  const bool isKeyword = rest.starts_with('[');
  size_t at = isKeyword ? 1 : 0;
  text.clear();
  // Stops at an unescaped bracket and, in a keyword, at a comma, since the name or argument
  // follows it.
  for (; at < rest.size() && rest[at] != '[' && rest[at] != ']' && !(isKeyword && rest[at] == ','); ++at) {
    if (rest[at] == '\\' && at + 1 < rest.size()) ++at;
    text += rest[at];
  }
  // Drops the "]" or "," that ended the part, but keeps a "[", which begins the next keyword. At
  // least one character goes each time, so the loop in TranslateMap comes to an end.
  rest.remove_prefix(at < rest.size() && rest[at] != '[' ? at + 1 : at);
  return isKeyword ? FindServerKeyword(text) : kWord;
}

std::string GetSign(QUERYTOKEN keyword, const LocalizedKeywords& vocabulary) {
  static constexpr std::pair<QUERYTOKEN, const char*> kSigns[] = {{kWindowProx, "@"},
                                                                  {kOrderedProx, "/"},
                                                                  {kRecordProx, "#"},
                                                                  {kParaWindowProx, "@p"},
                                                                  {kParaOrderedProx, "/p"},
                                                                  {kSentWindowProx, "@s"},
                                                                  {kSentOrderedProx, "/s"},
                                                                  {kAnd, "&"},
                                                                  {kXor, "~"},
                                                                  {kOr, "|"},
                                                                  {kMerge, "|"},
                                                                  {kNot, "^"},
                                                                  {kStem, "%"},
                                                                  {kThesaurus, "$"},
                                                                  {kSum, "+"},
                                                                  {kField, "["},
                                                                  {kHighlighter, "["},
                                                                  {kGroup, "["},
                                                                  {kLevel, "["},
                                                                  {kParameter, "["},
                                                                  {kHeadings, "["}};
  for (const auto& [token, sign] : kSigns)
    if (token == keyword) return sign;
  if (IsComparison(keyword)) return std::string(GetServerKeyword(keyword));
  if (keyword == kContents) return '[' + std::string(vocabulary.GetKeyword(kContents));
  // kServerParents to kServerChildren is a range of enumerators, so their order in QUERYTOKEN
  // matters.
  if (keyword == kDomain || (keyword >= kServerParents && keyword <= kServerChildren))
    return '[' + std::string(GetServerKeyword(keyword));
  return {};
}

}  // namespace

std::string TranslateMap(std::string_view mapNodeText, const LocalizedKeywords& vocabulary) {
  std::string label, text;
  std::string_view separator;  // inserted before the next part of the label
  bool hasWords = false;
  for (QUERYTOKEN previous = kNone; !mapNodeText.empty() && label.size() < kMaxLabel;) {
    const QUERYTOKEN token = GetToken(mapNodeText, text);
    // An ordered distance of 0 appears as a quote sign and ends the label.
    if (token == kOrderedProx && mapNodeText.substr(0, mapNodeText.find(']')) == "0") {
      label.append(separator) += '"';
      break;
    }
    if (token != kWord) {
      text = GetSign(token, vocabulary);
    } else if (previous == kField && (text == kNoteField || text == kPopupField)) {
      // Notes and popups arrive as fields with reserved names, and the user sees the keyword
      // instead. The check of `previous` spares a searched word that equals such a name.
      text = vocabulary.GetKeyword(text == kNoteField ? kNote : kPopup);
    }
    previous = token;
    if (text.empty()) continue;
    label.append(separator).append(text);
    if (token >= kParaWindowProx && token <= kSentOrderedProx) break;
    const bool isNamedElement = token != kWord && text.size() > 1 && text.front() == '[';
    // For "[field,Year][>=]1990", the "[" of the field is followed directly by "Year", this first
    // word sets ":" for what comes next, and ">=" sets no separator, so the label is
    // "[Year:>=1990" before the bracket is closed. Further words are followed by a blank.
    separator = token == kWord && !hasWords ? ":" : token == kWord || isNamedElement ? " " : "";
    hasWords = hasWords || token == kWord;
  }
  const std::string_view close = label.starts_with('[') ? "]" : "";
  // Reserves the place of the "]", so a longer label is cut to 126 characters plus the bracket.
  return label.substr(0, kMaxLabel - close.size()).append(close);
}

std::string MakeHitLabel(std::string_view label, uint32_t hits, const LocalizedKeywords& vocabulary) {
  // The limit applies to the label alone; the count comes on top of it.
  std::string text = std::string(label.substr(0, kMaxLabel)) + " - ";
  return hits == QUERYMAP_NOT_COUNTED ? text.append(vocabulary.Text(msg::kUnknownCount))
                                      : text + std::to_string(hits);
}

}  // namespace query
