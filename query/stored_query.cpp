// The stored form is the typed text with the following replacements. Here, 3, k and the token are byte
// values, not digits.
//
//   3, token            an operator that is written as a word, or the keyword of an element
//   k, ID, name, k      the name after a keyword, as typed; k is 1 for a level, 2 for a field,
//                       4 for a highlighter and 5 for a group
//
// The ID is compressed (common/unique_id_compression.h). Query components don't have access to IDs, so they
// write a zero byte. Later, conversion/field_references_in_stored_queries.h replaces it with the ID from the
// infobase.
//
// Queries in templates refer to the template's controls, for example with "#E1" and "#R2". Such a reference
// ends the word before it, and isn't part of a word itself.
//
// Server text, including the keyword that begins it, stays as typed. Version 3.1 stored keywords as text, and
// names as follows, where k can also be 3:
//
//   k, digits, k, name, k
#include "query/stored_query.h"

#include <algorithm>
#include <utility>

#include "common/unique_id_compression.h"
#include "query/scanner.h"

namespace query {
namespace {

using enum QUERYTOKEN;

enum Marker : char { kNoMarker, kLevelName, kFieldName, kKeyword, kHighlighterName, kGroupName };

bool IsMarker(char c) {
  return c >= kLevelName && c <= kGroupName;
}

Marker NameBehind(QUERYTOKEN keyword) {
  if (keyword == kLevel || keyword == kPartition || keyword == kHeadings) return kLevelName;
  return keyword == kField         ? kFieldName
         : keyword == kHighlighter ? kHighlighterName
         : keyword == kGroup       ? kGroupName
                                   : kNoMarker;
}

void AppendTyped(std::string& out, std::string_view text) {
  std::ranges::replace_copy_if(text, std::back_inserter(out), IsMarker, ' ');
}

void AppendName(std::string& out, char kind, const STAVID& id, std::string_view name) {
  uint8_t bytes[common::kMaxCompressedId];
  out += kind;
  out.append(bytes, common::Srv_CompressID(bytes, id));
  AppendTyped(out, name);
  out += kind;
}

// Removes everything up to and including the marker from the beginning of `stored`. Returns the removed bytes
// without the marker.
std::string_view TakeUpTo(std::string_view& stored, char marker) {
  const std::string_view taken = stored.substr(0, stored.find(marker));
  stored.remove_prefix(std::min(taken.size() + 1, stored.size()));
  return taken;
}

STAVID TakeId(std::string_view& stored) {
  common::Bytes bytes(reinterpret_cast<const uint8_t*>(stored.data()), stored.size());
  STAVID id;
  common::Srv_DecompressID(bytes, id);
  stored.remove_prefix(stored.size() - bytes.size());
  return id;
}

// Converts a stored query to text. Copies ordinary characters. For each marker, which is a byte that begins a
// stored keyword or name, calls `marked`. This function must remove the marker's data from `stored`, and
// return the text for it.
template <typename Marked>
std::string Decode(std::string_view stored, Marked marked) {
  std::string text;
  while (!stored.empty()) {
    const char c = stored.front();
    stored.remove_prefix(1);
    if (IsMarker(c))
      text += marked(c, stored);
    else
      text += c;
  }
  text.resize(std::min(text.find('\0'), text.size()));
  return text;
}

// Replaces references to controls, such as "#E1" and "#R2", with blanks. The text keeps its length.
std::string WithoutControls(std::string_view typed) {
  std::string text(typed);
  for (size_t at = 0; (at = text.find('#', at)) != text.npos; ++at) {
    const size_t end = std::min(text.find_first_not_of("0123456789", at + 2), text.size());
    if (end > at + 2 && std::string_view("eErR").find(text[at + 1]) != std::string_view::npos)
      text.replace(at, end - at, end - at, ' ');
  }
  return text;
}

}  // namespace

std::string EncodeQuery(std::string_view typedQuery, const LocalizedKeywords& vocabulary) {
  std::string out;
  const std::string scanned = WithoutControls(typedQuery);
  QueryScanner scanner(scanned, kCurrentSyntax | kHeadingPaths, vocabulary);
  const auto typedAt = [&](size_t start, size_t end) { return typedQuery.substr(start, end - start); };
  Marker name = kNoMarker;
  for (QUERYTOKEN token; (token = scanner.ScanToken()) != kEnd;) {
    AppendTyped(out, typedAt(scanner.PreviousEnd(), scanner.Start()));
    const bool isKeyword =
        IsOperator(token) ? scanner.IsOperatorWord() : !vocabulary.GetKeyword(token).empty();
    const Marker pending = std::exchange(name, kNoMarker);
    if (isKeyword && !scanner.IsInServerText()) {
      out += {kKeyword, static_cast<char>(token)};
      name = NameBehind(token);
    } else if (token == kWord && pending != kNoMarker) {
      AppendName(out, pending, {}, typedAt(scanner.Start(), scanner.End()));
    } else {
      AppendTyped(out, typedAt(scanner.Start(), scanner.End()));
    }
  }
  AppendTyped(out, typedQuery.substr(scanner.PreviousEnd()));
  return out;
}

std::string DecodeQuery(std::string_view storedQuery, const LocalizedKeywords& vocabulary) {
  return Decode(storedQuery, [&](char marker, std::string_view& rest) -> std::string_view {
    if (marker != kKeyword) {
      TakeId(rest);
      return TakeUpTo(rest, marker);
    }
    if (rest.empty()) return {};
    const auto token = static_cast<QUERYTOKEN>(rest.front());
    rest.remove_prefix(1);
    return vocabulary.GetKeyword(token);
  });
}

std::string DecodeOlderQuery(std::string_view storedQuery) {
  return Decode(storedQuery, [](char marker, std::string_view& rest) {
    TakeUpTo(rest, marker);
    return TakeUpTo(rest, marker);
  });
}

std::string ChangeNames(std::string_view storedQuery, const std::function<void(StoredName&)>& changeName) {
  std::string changed;
  while (!storedQuery.empty()) {
    const char c = storedQuery.front();
    storedQuery.remove_prefix(1);
    if (!IsMarker(c) || c == kKeyword) {
      changed += c;
      if (c != kKeyword || storedQuery.empty()) continue;
      changed += storedQuery.front();
      storedQuery.remove_prefix(1);
      continue;
    }
    const STAVID id = TakeId(storedQuery);
    StoredName name{static_cast<ItemKind>(c), id, std::string(TakeUpTo(storedQuery, c))};
    changeName(name);
    AppendName(changed, c, name.id, name.typed);
  }
  return changed;
}

}  // namespace query
