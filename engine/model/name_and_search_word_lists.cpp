#include "engine/model/name_and_search_word_lists.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <functional>
#include <limits>

#include "common/exception.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/heading_levels.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/records_visible_to_user.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBField;
using storage::CBResource;
using storage::CBTextTerm;
using storage::ItemKey;

namespace {

enum class MatchResult {
  kYes,
  kNo,       // doesn't belong to the list, but entries after it may
  kOutside,  // neither this entry nor any after it belongs to the list
};

// A list that contains some of the items in a tree.
template <class Item>
class ItemList final : public OrderedList {
 public:
  ItemList(CInfobase& infobase, size_t tree, std::function<MatchResult(const Item&)> match,
           std::function<std::string(const Item&)> text)
      : items_(infobase.GetWorkingTransaction(), tree), match_(std::move(match)), text_(std::move(text)) {}

  bool MoveOneEntry(bool forward) override {
    Advance(forward);
    return SkipNonMatching(forward);
  }
  std::string GetText() const override { return std::string(TruncateName(text_(*items_))); }

  // Lists the items, starting with the one that has this key. If there is no such item, starts with the one
  // that has the next higher key.
  void ListFrom(const ItemKey<Item>& key, const ListRequest& request) {
    items_.SkipTo(key);
    if (!SkipNonMatching(true)) ThrowEndOfData();
    DeliverEntries(*this, request, false);
  }
  // Lists the items, starting with the first or the last one, depending on the direction. The keys of all
  // items in the list are between `low` and `high`.
  void ListAll(const ItemKey<Item>& low, const ItemKey<Item>& high, const ListRequest& request) {
    if (request.forward)
      items_.SkipTo(low);
    else if (items_.SkipBackTo(high) && GetMatch() == MatchResult::kOutside)
      items_.Previous();
    if (!SkipNonMatching(request.forward)) ThrowEndOfData();
    DeliverEntries(*this, request, true);
  }

 private:
  MatchResult GetMatch() const { return items_ ? match_(*items_) : MatchResult::kOutside; }
  void Advance(bool forward) {
    if (forward)
      items_.Next();
    else
      items_.Previous();
  }
  bool SkipNonMatching(bool forward) {
    for (;;) {
      const MatchResult match = GetMatch();
      if (match != MatchResult::kNo) return match == MatchResult::kYes;
      Advance(forward);
    }
  }

  storage::CInfoItemIterator<Item> items_;
  std::function<MatchResult(const Item&)> match_;
  std::function<std::string(const Item&)> text_;
};

std::string_view AsText(common::Bytes key) {
  return {reinterpret_cast<const char*>(key.data()), key.size()};
}
common::Bytes AsKey(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Checks whether sort keys match the pattern of a request. All matching keys are between `Low` and `High`.
class KeyPattern {
 public:
  KeyPattern(CInfobase& infobase, const ListRequest& request, std::string_view startKey, bool caseSensitive)
      : language_(infobase.GetLanguageInfo()) {
    if (request.pattern.empty()) return;
    pattern_ = language_.CreateMatchPattern(request.pattern, caseSensitive, true);
    if (!request.start.empty() && Match(startKey) != MatchResult::kYes)
      CException::Throw(TAV_FAILED, msg::kInvalidData);
  }

  MatchResult Match(std::string_view key) const {
    if (!pattern_) return MatchResult::kYes;
    int comparison;
    if (language_.StrMatch(AsKey(key), *pattern_, &comparison)) return MatchResult::kYes;
    return comparison == 0 ? MatchResult::kNo : MatchResult::kOutside;
  }
  bool IsEverything() const { return !pattern_; }
  std::string_view Low() const { return pattern_ ? std::string_view(pattern_->minKey) : std::string_view(); }
  std::string_view High() const { return pattern_->maxKey; }

 private:
  const LanguageInfo& language_;
  std::optional<MatchPattern> pattern_;
};

// Checks whether words and values occur in a record that the user is allowed to see.
class VisibleTerms {
 public:
  explicit VisibleTerms(CInfobase& infobase)
      : work_(infobase.GetWorkingTransaction()), visible_(GetSecuritySet(infobase)) {}

  MatchResult Match(const CBTextTerm& term) const {
    if (!visible_) return MatchResult::kYes;
    const auto key = CBTextTerm::KeyForTerm(term.field, term.word);
    return MatchRecords(storage::MergeSet(work_, key, {}, visible_->GetOrderedSet()));
  }
  template <class Term>
  MatchResult Match(const Term& term) const {
    if (!visible_) return MatchResult::kYes;
    const storage::Set records = storage::MergeSet(work_, Term::KeyForTerm(term.field, term.value));
    return MatchRecords(storage::Intersection(records, visible_->GetOrderedSet()));
  }

 private:
  static MatchResult MatchRecords(const storage::Set& records) {
    return records.Empty() ? MatchResult::kNo : MatchResult::kYes;
  }

  storage::CTransaction& work_;
  const std::shared_ptr<const storage::CBasicSet> visible_;  // null if all records are visible
};

// ---- Lists of values.

// A pattern for dates or times. A value matches if its parts (year, month and day, or hour, minute and
// second) are the same as in the pattern. Parts for which the pattern has a wildcard can have any value.
struct ValuePattern {
  int32_t value = 0, mask = 0, low = 0, high = 0;

  MatchResult Match(int32_t other) const {
    if (other < low || other > high) return MatchResult::kOutside;
    return (other & mask) == (value & mask) ? MatchResult::kYes : MatchResult::kNo;
  }
};

// Flags for parsing values whose type is defined by the language module.
constexpr uint32_t kUserNoStopWords = 8, kUserWithCase = 0x80;

uint32_t GetParseFlags(const CBField& field) {
  switch (field.type) {
    case kDateType:
      return field.indexOptions & kIndexYearsFrom2000 ? NL_YEARS_FROM_2000 : 0;
    case kLongType:
    case kDoubleType:
    case kTimeType:
      return 0;
    default:
      return (field.indexOptions & kIndexNoStopWords ? kUserNoStopWords : 0) |
             (field.indexOptions & kIndexCaseSensitive ? kUserWithCase : 0);
  }
}

ValuePattern ParsePattern(CInfobase& infobase, const CBField& field, std::string_view text) {
  constexpr int32_t kParts[] = {0xFF, 0xFF00, 0x7FFF0000};
  std::string pattern(text);
  LanguageInfo::TranslateWildcardsToTokens(pattern);
  FIELDVALUE value;
  uint32_t start, length;
  infobase.GetLanguageInfo().ParseField(field.type, pattern,
                                        GetParseFlags(field) | NL_COMPLETE | NL_FROM_START | NL_WILDCARDS,
                                        &value, &start, &length);
  if (length == 0) CException::Throw(TAV_FAILED, msg::kInvalidData);
  ValuePattern found{.value = value.integer};
  for (int32_t part : kParts) {
    const int32_t valuePart = value.integer & part;
    const bool isOpen = valuePart == part;
    if (!isOpen) found.mask |= part;
    found.low |= isOpen ? 0 : valuePart;
    found.high |= valuePart;
  }
  return found;
}

// For each type of term, the lowest and the highest value, and the member of FIELDVALUE that contains the
// value.
template <class Term>
struct ValuesOf;
template <>
struct ValuesOf<storage::CBLongTerm> {
  static int32_t Lowest() { return std::numeric_limits<int32_t>::min(); }
  static int32_t Highest() { return std::numeric_limits<int32_t>::max(); }
  static auto& In(auto& value) { return value.integer; }
};
template <>
struct ValuesOf<storage::CBDoubleTerm> {
  static double Lowest() { return std::numeric_limits<double>::lowest(); }
  static double Highest() { return std::numeric_limits<double>::max(); }
  static auto& In(auto& value) { return value.decimal; }
};
template <>
struct ValuesOf<storage::CBUserTerm> {
  static std::vector<uint8_t> Lowest() { return {}; }
  static std::vector<uint8_t> Highest() { return std::vector<uint8_t>(kMaxUserValue, 0xFF); }
  static auto& In(auto& value) { return value.user; }
};

// Returns a decimal number with all its digits. None of the formats in the language module does this.
std::string FormatDecimal(const LanguageInfo& language, double value) {
  FIELDVALUE half;
  half.decimal = 0.5;
  const std::string point = language.RenderField(kDoubleType, half, 0).substr(1, 1);
  char digits[400];
  std::string text(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed).ptr);
  if (const size_t at = text.find('.'); at != text.npos) text.replace(at, 1, point);
  return text;
}

constexpr uint32_t kMaxFormats = 100;

template <class Term>
bool CanBeReadBack(const LanguageInfo& language, const CBField& field, const std::string& text,
                   const decltype(Term::value)& value) {
  FIELDVALUE read;
  uint32_t start, length;
  language.ParseField(field.type, text, GetParseFlags(field) | NL_COMPLETE | NL_FROM_START, &read, &start,
                      &length);
  return length == text.size() && ValuesOf<Term>::In(read) == value;
}

// Chooses the format in which a list shows all its values, and returns the number of this format. Usually,
// this is the format of the field. If a date field has a format that shows years without their century, the
// first format that includes the century is used instead.
uint32_t ChooseFormat(const LanguageInfo& language, const CBField& field) {
  const auto isComplete = [&](uint32_t format) {
    return std::ranges::all_of(std::array{1066, 1998, 2031}, [&](int32_t year) {
      FIELDVALUE date;
      date.integer = PackDate(year, 12, 25);
      const std::string text = language.RenderField(field.type, date, format);
      return CanBeReadBack<storage::CBLongTerm>(language, field, text, date.integer);
    });
  };
  if (field.type != kDateType || isComplete(field.flags)) return field.flags;
  for (uint32_t format = 0; format < kMaxFormats; ++format)
    if (isComplete(format)) return format;
  return field.flags;
}

// Returns the text of a value. Queries contain this text, and clients pass it as the start of the next part
// of the list, so parsing it must result in exactly the same value. If the usual format omits a part of the
// value, this function uses the first format that doesn't.
template <class Term>
std::string FormatValue(const LanguageInfo& language, const CBField& field, uint32_t usualFormat,
                        const Term& term) {
  FIELDVALUE value;
  ValuesOf<Term>::In(value) = term.value;
  const std::string usual = language.RenderField(field.type, value, usualFormat);
  if (CanBeReadBack<Term>(language, field, usual, term.value)) return usual;
  for (uint32_t format = 0; format < kMaxFormats; ++format) {
    const std::string text = language.RenderField(field.type, value, format);
    if (text.empty()) break;
    if (CanBeReadBack<Term>(language, field, text, term.value)) return text;
  }
  return field.type == kDoubleType ? FormatDecimal(language, value.decimal) : usual;
}

template <class Term>
void ValueList(CInfobase& infobase, const CBField& field, const ListRequest& request) {
  using Values = ValuesOf<Term>;
  const LanguageInfo& language = infobase.GetLanguageInfo();
  auto low = Values::Lowest(), high = Values::Highest();
  std::optional<ValuePattern> pattern;
  if constexpr (std::is_same_v<Term, storage::CBLongTerm>)
    if (!request.pattern.empty() && field.type != kLongType) {
      pattern = ParsePattern(infobase, field, request.pattern);
      low = pattern->low;
      high = pattern->high;
    }
  const VisibleTerms visible(infobase);
  const auto match = [&](const Term& term) {
    if (term.field != field.id) return MatchResult::kOutside;
    if constexpr (std::is_same_v<Term, storage::CBLongTerm>)
      if (const MatchResult result = pattern ? pattern->Match(term.value) : MatchResult::kYes;
          result != MatchResult::kYes)
        return result;
    return visible.Match(term);
  };
  const uint32_t format = ChooseFormat(language, field);
  ItemList<Term> list(infobase, 0, match,
                      [&](const Term& term) { return FormatValue(language, field, format, term); });

  FIELDVALUE start;
  uint32_t at = 0, length = 0;
  if (!request.start.empty())
    language.ParseField(field.type, request.start, GetParseFlags(field) | NL_COMPLETE | NL_FROM_START, &start,
                        &at, &length);
  if (length == 0)
    return list.ListAll(Term::KeyForTerm(field.id, low), Term::KeyForTerm(field.id, high), request);
  if (pattern && pattern->Match(start.integer) != MatchResult::kYes)
    CException::Throw(TAV_FAILED, msg::kInvalidData);
  list.ListFrom(Term::KeyForTerm(field.id, Values::In(start)), request);
}

}  // namespace

void ListFields(CInfobase& infobase, uint16_t fieldClass, const ListRequest& request) {
  const storage::LanguageInfo& names = infobase.GetNameLanguage();
  const std::string start = names.ConvertStringToSortKey(TruncateName(request.start));
  const KeyPattern pattern(infobase, request, start, false);
  ItemList<CBField> list(
      infobase, 1,
      [&](const CBField& field) {
        return field.fieldClass == fieldClass ? pattern.Match(field.nameKey) : MatchResult::kOutside;
      },
      [&](const CBField& field) { return storage::GetName(field, names); });
  if (!request.start.empty()) return list.ListFrom(CBField::KeyForName(fieldClass, start), request);
  const uint16_t nextClass = fieldClass + 1;
  list.ListAll(CBField::KeyForName(fieldClass, pattern.Low()),
               pattern.IsEverything() ? CBField::KeyForName(nextClass, "")
                                      : CBField::KeyForName(fieldClass, pattern.High()),
               request);
}

void ListResources(CInfobase& infobase, uint16_t kind, std::string_view type, const ListRequest& request) {
  const storage::LanguageInfo& names = infobase.GetNameLanguage();
  const std::string typeKey = names.ConvertStringToSortKey(TruncateName(type));
  const std::string start = names.ConvertStringToSortKey(TruncateName(request.start));
  const KeyPattern pattern(infobase, request, start, false);
  ItemList<CBResource> list(
      infobase, 1,
      [&](const CBResource& resource) {
        return resource.kind == kind && resource.typeKey == typeKey ? pattern.Match(resource.nameKey)
                                                                    : MatchResult::kOutside;
      },
      [&](const CBResource& resource) { return storage::GetName(resource, names); });
  if (!request.start.empty()) return list.ListFrom(CBResource::KeyForName(kind, typeKey, start), request);
  list.ListAll(CBResource::KeyForName(kind, typeKey, pattern.Low()),
               CBResource::KeyForName(kind, typeKey,
                                      pattern.IsEverything() ? std::string(storage::kMaxKey, '\xFF')
                                                             : std::string(pattern.High())),
               request);
}

void ListTextTerms(CInfobase& infobase, const STAVID& requestedField, const ListRequest& originalRequest) {
  FieldDefinitions& fields = infobase.Get<FieldDefinitions>();
  const CBField* definition = fields.Find(requestedField);
  // If only the beginnings and ends of a field are indexed, the words of the whole text are listed instead.
  constexpr uint16_t kOwnTerms = kIndexWords | kIndexValue;
  const bool isTagged = definition && definition->indexOptions & kIndexTags;
  const STAVID field =
      isTagged && !(definition->indexOptions & kOwnTerms) ? infobase.GetTextField() : requestedField;
  if (field != requestedField) definition = fields.Find(field);
  const bool caseSensitive = definition && definition->indexOptions & kIndexCaseSensitive;

  const LanguageInfo& language = infobase.GetLanguageInfo();
  const std::string first = language.NormalizeTypography(originalRequest.start);
  const std::string patternText = language.NormalizeTypography(originalRequest.pattern);
  ListRequest request = originalRequest;
  request.start = first;
  request.pattern = patternText;
  const std::vector<uint8_t> start = language.MakeSortKey(request.start, caseSensitive);
  const KeyPattern pattern(infobase, request, AsText(start), caseSensitive);
  const VisibleTerms visible(infobase);
  ItemList<CBTextTerm> list(
      infobase, 0,
      [&](const CBTextTerm& term) {
        const MatchResult result = term.field == field ? pattern.Match(term.word) : MatchResult::kOutside;
        return result == MatchResult::kYes ? visible.Match(term) : result;
      },
      [&](const CBTextTerm& term) { return language.MakeTextFromKey(AsKey(term.word), caseSensitive); });
  if (!request.start.empty()) return list.ListFrom(CBTextTerm::KeyForTerm(field, AsText(start)), request);
  list.ListAll(CBTextTerm::KeyForTerm(field, pattern.Low()),
               pattern.IsEverything() ? CBTextTerm::KeyForTerm(storage::NextId(field), "")
                                      : CBTextTerm::KeyForTerm(field, pattern.High()),
               request);
}

void ListFieldTerms(CInfobase& infobase, const STAVID& id, const ListRequest& request) {
  const CBField* found = infobase.Get<FieldDefinitions>().Find(id);
  if (!found) ThrowNotFound(msg::kFieldWord, id);
  const CBField field = *found;
  switch (field.type) {
    case kTextType:
      return ListTextTerms(infobase, id, request);
    case kLongType:
    case kDateType:
    case kTimeType:
      return ValueList<storage::CBLongTerm>(infobase, field, request);
    case kDoubleType:
      return ValueList<storage::CBDoubleTerm>(infobase, field, request);
    default:
      return ValueList<storage::CBUserTerm>(infobase, field, request);
  }
}

// Copies the names first, because the client may change the levels in its callback.
void ListLevelNames(CInfobase& infobase, const ListRequest& request) {
  std::vector<std::string> names;
  for (const storage::CBLevel& level : infobase.Get<LevelList>().GetLevels())
    names.emplace_back(TruncateName(level.name));
  DeliverFromClosestMatch(
      infobase.GetLanguageInfo(), static_cast<uint32_t>(names.size()),
      [&names](uint32_t number) { return names[number]; }, request);
}

}  // namespace engine
