#include "engine/retrieval/query_builder.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/exception.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/retrieval/and_node.h"
#include "engine/retrieval/exact_term.h"
#include "engine/retrieval/field_and_bookmark_query_operators.h"
#include "engine/retrieval/heading_query_operators.h"
#include "engine/retrieval/joined_word_node.h"
#include "engine/retrieval/not_node.h"
#include "engine/retrieval/or_node.h"
#include "engine/retrieval/paragraph_or_sentence_proximity_node.h"
#include "engine/retrieval/parent_and_child_query_operators.h"
#include "engine/retrieval/partial_date_term.h"
#include "engine/retrieval/query_typography_normalization.h"
#include "engine/retrieval/ranking_query_operators.h"
#include "engine/retrieval/record_and_heading_sets.h"
#include "engine/retrieval/record_proximity_node.h"
#include "engine/retrieval/same_field_proximity_node.h"
#include "engine/retrieval/same_section_proximity_node.h"
#include "engine/retrieval/wildcard_term.h"
#include "engine/retrieval/word_proximity_node.h"
#include "engine/retrieval/xor_node.h"
#include "engine/text/word_splitting_at_punctuation.h"
#include "language/enu/strings.h"

namespace retrieval {
namespace {

using namespace common;

constexpr size_t kMaxParameters = 255, kMaxNesting = 30, kMaxName = 128, kMaxErrorOperator = 512;
// Bit masks for the parts of a date or time, the lowest part first. If a part is a wildcard, all of its bits
// are set.
constexpr int32_t kParts[] = {0xFF, 0xFF00, 0x7FFF0000};

// Errors that the grammar doesn't cover.
enum BuilderError : int {
  kErrorOperator = kQueryGrammarErrors,  // the message is part of the query text: [error,10:No result.]
  kLevelNotFound = 30,
  kHeadingNotFound,
  kWildcardInCompare,
  kWildcardInField,
  kWildcardInHighlighter,
  kWildcardInHeading,
  kTooManyHeadings,
  kTooDeep,
  kInvalidField,
  kInvalidHighlighter,
  kInvalidGroup,
  kInvalidLevel,
  kInvalidBookmark,
  kInvalidDestination,
  kInvalidTocNode,
  kInvalidDate,
  kInvalidTime,
  kInvalidLong,
  kInvalidDouble,
  kInvalidUser,
  kProximityInTypedField,
  kTypedFieldInRank,
};
static_assert(kErrorOperator == 24 && kTypedFieldInRank == 51);

uint32_t GetMessageNumber(int error) {
  constexpr uint32_t kMessages[] = {msg::kLevelNotFound,
                                    msg::kHeadingNotFound,
                                    msg::kWildcardInComparison,
                                    msg::kWildcardInFieldName,
                                    msg::kWildcardInHighlighterName,
                                    msg::kWildcardInHeading,
                                    msg::kTooManyHeadings,
                                    msg::kQueryTooDeep,
                                    msg::kInvalidFieldId,
                                    msg::kInvalidHighlighterId,
                                    msg::kInvalidGroupId,
                                    msg::kInvalidLevelId,
                                    msg::kInvalidBookmarkId,
                                    msg::kInvalidDestinationId,
                                    msg::kInvalidTocNodeId,
                                    msg::kNotADate,
                                    msg::kNotATime,
                                    msg::kNotAWholeNumber,
                                    msg::kNotANumber,
                                    msg::kNotAFieldValue,
                                    msg::kProximityInTypedField,
                                    msg::kTypedFieldInRankedQuery};
  return error < kQueryGrammarErrors ? GetQueryErrorMessage(error) : kMessages[error - kLevelNotFound];
}

using Passage = ParagraphOrSentenceProximityNode::Passage;

constexpr char kBlanks[] = " \t\r\n";
constexpr char kSection[] = "\xA7", kSections[] = "\xA7\xA7";  // as in "§ 823" and "§§ 823, 826"
// The language module gives this label to the operator that contains all forms of a word.
constexpr char kWordFormsLabel[] = "stem";

}  // namespace

std::unique_ptr<CQueryTree> CreateQueryTree(QueryBackend& infobase, std::string_view text) {
  return CQueryBuilder(infobase).CreateTree(text);
}

CQueryBuilder::CQueryBuilder(QueryBackend& infobase)
    : CQueryParser(kMaxParameters),
      infobase_(infobase),
      language_(infobase.GetLanguageInfo()),
      tree_(std::make_unique<CQueryTree>()) {
  Item text = infobase.GetItem(infobase.GetTextField()).value_or(Item{.id = infobase.GetTextField()});
  text.name.clear();
  text.positionSource = GetPositionSource(text.definition, text.definition);
  contexts_.push_back({.item = text, .searched = text});
}

std::unique_ptr<CQueryTree> CQueryBuilder::CreateTree(std::string_view query) {
  tree_->SetPartitionId(infobase_.GetDefaultPartition(), CQueryTree::Partition::kDefault);
  if (query.find_first_not_of(kBlanks) == query.npos) return std::move(tree_);

  std::string filtered = NormalizeLanguageOperands(language_, query);
  if (language_.NL_GetFilteredQuery) {
    char* result = nullptr;
    char error[kMaxErrorText + 1] = "";
    if (language_.NL_GetFilteredQuery(filtered.c_str(), &result, error, sizeof error) != NL_OK)
      tree_->SetError(error);
    filtered = result ? result : "";
    if (result) language_.NL_FreeFilteredQuery(result);
  }
  if (tree_->GetError().empty() && Parse(filtered) != 0) tree_->SetError(GetErrorText());
  tree_->SetRoot(std::move(root_));
  return std::move(tree_);
}

std::string CQueryBuilder::GetErrorText() const {
  const int error = GetError();
  const size_t start = GetErrorStart(), length = GetErrorLength();
  if (error == kErrorOperator) return std::string(GetSource(start, std::min(length, kMaxErrorOperator)));
  char text[kMaxErrorText + 1];
  // This query was translated from what the user typed, so users don't know it, and a position in it wouldn't
  // help them. If a name or value is wrong, the message quotes it instead.
  if (error == kInvalidDouble) {
    engine::FIELDVALUE example;
    example.decimal = -1234.5;
    const std::string typed = GetText(start, std::min(length, kMaxName));
    SetErrorString(text, sizeof text, TAV_FAILED, msg::kNotANumber,
                   {typed, language_.RenderField(engine::kDoubleType, example, 0)});
  } else if (error == kLevelNotFound || error == kHeadingNotFound ||
             (error >= kInvalidDate && error <= kInvalidUser)) {
    const std::string named = GetText(start, std::min(length, kMaxName));
    SetErrorString(text, sizeof text, TAV_FAILED, GetMessageNumber(error), {named});
  } else {
    SetErrorString(text, sizeof text, TAV_FAILED, GetMessageNumber(error), {start});
  }
  return text;
}

// ---- Nodes

CQueryTreeNode& CQueryBuilder::Add(NodePtr node, const Item& item, const SourceRange& sourceRange,
                                   bool isOpen) {
  node->item = item;
  CQueryTreeNode& added = *node;
  if (!root_) {
    root_ = std::move(node);
  } else {
    CQueryTreeNode* parent = open_.empty() ? root_.get() : open_.back();
    if (open_.empty() || parent->children.size() >= parent->GetMaxChildren())
      ThrowQueryError(kQueryCloseExpected, sourceRange);
    parent->children.push_back(std::move(node));
  }
  if (isOpen) {
    if (open_.size() == kMaxNesting) ThrowQueryError(kTooDeep, sourceRange);
    open_.push_back(&added);
  }
  contexts_.back().hasNodes = true;
  return added;
}

void CQueryBuilder::SetNodeLabel(CQueryTreeNode& node, const Event& event, size_t usedParameters) {
  if (event.parameters.size() > usedParameters) node.label = GetName(event.parameters[usedParameters]);
}

template <class Node>
void CQueryBuilder::BeginNode(const Event& event) {
  SetNodeLabel(Add(std::make_unique<Node>(), GetBoundItem(), event.place, true), event, 0);
}

void CQueryBuilder::EndNode(int, const SourceRange&) {
  open_.pop_back();
}

void CQueryBuilder::BeginRankNode(const Event& event) {
  constexpr uint32_t kMaxResults = 0xFFFF;
  Add(std::make_unique<RankNode>(std::min(event.parameters[0].integer, kMaxResults)), GetContext().searched,
      event.place, true);
}

void CQueryBuilder::BeginDomainNode(const Event& event) {
  Add(std::make_unique<DomainNode>(), GetContext().searched, event.place, true);
}

void CQueryBuilder::BeginScalarNode(const Event& event) {
  SetNodeLabel(Add(std::make_unique<ScalarNode>(event.parameters[0].integer), GetContext().searched,
                   event.place, true),
               event, 1);
}

void CQueryBuilder::BeginRecordProximityNode(const Event& event) {
  SetNodeLabel(Add(std::make_unique<RecordProximityNode>(event.parameters[0].integer), GetContext().searched,
                   event.place, true),
               event, 1);
}

template <class Node, auto... how>
void CQueryBuilder::BeginProximityNode(const Event& event) {
  const Item& field = GetBoundItem();
  if (field.definition.type != engine::kTextType) ThrowQueryError(kProximityInTypedField, event.place);
  NodePtr node = std::make_unique<Node>(event.id, event.parameters[0].integer, how...);
  SetNodeLabel(Add(std::move(node), field, event.place, true), event, 1);
  ++proximities_;
}

// Inside another proximity operator, the words of an "approxphrase" must form a phrase. This also applies to
// a form of a single word, such as "e-mail" for "email". Elsewhere, the words only have to be in the same
// record.
void CQueryBuilder::BeginApproximatePhrase(const Event& event) {
  const Item& field = GetBoundItem();
  const bool isWordForm = !open_.empty() && open_.back()->label == kWordFormsLabel;
  NodePtr node = std::make_unique<AndNode>();
  if (field.definition.type == engine::kTextType && (proximities_ > 0 || isWordForm))
    node = std::make_unique<WordProximityNode>(event.id, 0, true);
  node->displayId = event.id;
  SetNodeLabel(Add(std::move(node), field, event.place, true), event, 0);
  ++proximities_;
}

void CQueryBuilder::EndProximity(int, const SourceRange&) {
  --proximities_;
  open_.pop_back();
}

// ---- Levels and headings

Item CQueryBuilder::FindLevelOrFail(const PARAMINFO& nameOrId) {
  const SourceRange place{nameOrId.start, nameOrId.length};
  if (nameOrId.type == kParamId) {
    if (infobase_.GetDepthOfLevel(nameOrId.id) == 0) ThrowQueryError(kInvalidLevel, place);
    return {.id = nameOrId.id, .name = infobase_.GetLevelName(nameOrId.id)};
  }
  const std::string name = GetName(nameOrId);
  const std::optional<STAVID> level = infobase_.FindLevel(name);
  if (!level) ThrowQueryError(kLevelNotFound, place);
  return {.id = *level, .name = name};
}

template <class Node, auto... how>
void CQueryBuilder::BeginNodeAtLevel(const Event& event) {
  const Item level = FindLevelOrFail(event.parameters[0]);
  SetNodeLabel(Add(std::make_unique<Node>(how...), level, event.place, true), event, 1);
}

void CQueryBuilder::AddHeadingsNode(const Event& event) {
  const Item level = FindLevelOrFail(event.parameters[0]);
  const Parameters texts = event.parameters.subspan(1);
  if (!texts.empty() &&
      infobase_.GetDepthOfLevel(level.id) + texts.size() - 1 >= infobase_.GetMaxLevelDepth())
    ThrowQueryError(kTooManyHeadings, {texts[0].start, texts[0].length});
  std::string path;
  for (const PARAMINFO& text : texts) {
    if (!path.empty()) path += '\1';
    path += language_.ParsePhrase(GetTokens({text.start, text.length}), NL_QUERY, kMaxName);
  }
  Add(std::make_unique<HeadingsNode>(std::move(path), event.id == kQueryTocHeadings), level, event.place,
      false);
}

void CQueryBuilder::BeginTocNode(const Event& event) {
  const PARAMINFO &first = event.parameters.front(), &last = event.parameters.back();
  std::optional<STAVID> heading;
  if (first.type == kParamId) {
    if (!infobase_.IsHeading(first.id)) ThrowQueryError(kInvalidTocNode, {first.start, first.length});
    heading = first.id;
  } else {
    std::string path;
    for (const PARAMINFO& text : event.parameters) {
      const SourceRange place{text.start, text.length};
      if (engine::LanguageInfo::HasWildcardTokens(GetTokens(place)))
        ThrowQueryError(kWildcardInHeading, place);
      if (&text != &first) path += '\1';
      path += GetText(text.start, text.length);
    }
    heading = infobase_.FindHeading(path);
    if (!heading || IsNone(*heading))
      ThrowQueryError(kHeadingNotFound, {first.start, last.start + last.length - first.start});
  }
  Add(std::make_unique<BranchNode>(), {.id = *heading}, event.place, false);
}

void CQueryBuilder::SetPartitionLevel(const Event& event) {
  tree_->SetPartitionId(FindLevelOrFail(event.parameters[0]).id, CQueryTree::Partition::kGiven);
}

void CQueryBuilder::LimitToSelectedBranches(const Event&) {
  tree_->SetLimitedToSelectedBranches(true);
}

// ---- Fields and other items

CQueryBuilder::Context CQueryBuilder::FindItemOrFail(const Event& event) {
  struct Kind {
    uint16_t itemClass;
    int invalidId;
  };
  constexpr Kind kKinds[] = {{engine::kFieldClass, kInvalidField},
                             {engine::kHighlighterClass, kInvalidHighlighter},
                             {engine::kGroupClass, kInvalidGroup},
                             {engine::kDestinationClass, kInvalidDestination},
                             {engine::kBookmarkClass, kInvalidBookmark}};
  const Kind& kind = kKinds[event.id - kQueryField];
  const PARAMINFO& parameter = event.parameters[0];

  Context context{.name = {parameter.start, parameter.length}};
  if (parameter.type == kParamId) {
    const std::optional<Item> found = infobase_.GetItem(parameter.id);
    if (!found || found->itemClass != kind.itemClass) ThrowQueryError(kind.invalidId, context.name);
    context.item = *found;
  } else {
    std::string name = GetTokens(context.name).substr(0, kMaxName);
    context.hasWildcards = engine::LanguageInfo::HasWildcardTokens(name);
    engine::LanguageInfo::TranslateTokensToWildcards(name);
    if (!context.hasWildcards) context.item = infobase_.FindItem(name, kind.itemClass).value_or(Item{});
    context.item.name = std::move(name);
    context.item.itemClass = kind.itemClass;
  }
  // Unknown fields, and all items that aren't fields, are searched like text fields that are indexed by
  // words.
  if (event.id != kQueryField || IsNone(context.item.id))
    context.item.definition = {engine::kTextType, engine::kIndexWords | engine::kIndexInOuterField};
  return context;
}

void CQueryBuilder::BeginItemNode(const Event& event) {
  Context context = FindItemOrFail(event);
  if (event.parameters.size() > 1) context.label = GetName(event.parameters[1]);
  Item& item = context.item;
  if (event.id == kQueryField && IsRanked() && item.definition.type != engine::kTextType)
    ThrowQueryError(kTypedFieldInRank, context.name);

  const Item& text = contexts_.front().searched;
  // If the index contains only the positions where a field begins and ends, but not its words, the words are
  // looked up in the built-in text field, which isn't case-sensitive.
  if (item.HasIndexOption(engine::kIndexTags) && !item.HasTerms())
    item.definition.options &= ~engine::kIndexCaseSensitive;
  item.positionSource = GetPositionSource(item.definition, text.definition);
  if (item.positionSource == PositionSource::kTextIndex && !FindFieldsNotInTextField(infobase_).empty())
    item.positionSource = PositionSource::kTexts;

  context.isField = event.id == kQueryField || event.id == kQueryHighlighter;
  context.searched = context.isField ? item : GetContext().searched;
  if (item.positionSource == PositionSource::kTextIndex) {
    context.isField = false;
    context.searched = text;
    context.searched.definition = item.definition;
    context.searched.positionSource = item.positionSource;
  }
  if (item.HasFieldTags())
    context.words = &Add(std::make_unique<SameFieldProximityNode>(event.id), item, event.place, true);
  contexts_.push_back(std::move(context));
}

void CQueryBuilder::EndItem(int id, const SourceRange& sourceRange) {
  const Context context = std::move(contexts_.back());
  contexts_.pop_back();
  if (context.words) open_.pop_back();
  if (context.hasNodes) {
    contexts_.back().hasNodes = true;
    return;
  }
  // There is nothing to search for inside the item, so find all records that contain the item itself.
  NodePtr node = std::make_unique<ItemNode>(id);
  if (context.hasWildcards) node = std::make_unique<ItemsNamedNode>(id);
  node->label = context.label;
  if (context.words) {
    node->item = context.item;
    NodePtr& at = context.words == root_.get() ? root_ : open_.back()->children.back();
    at = std::move(node);
  } else {
    Add(std::move(node), context.item, sourceRange, false);
  }
}

// ---- Comparisons

void CQueryBuilder::BeginComparison(const Event& event) {
  comparison_ = {.id = event.id, .place = event.place};
  if (!event.parameters.empty()) comparison_->label = GetName(event.parameters[0]);
}

void CQueryBuilder::SetComparisonValue(OwnedKey key, std::string text) {
  const bool isUpper = comparison_->id == kQueryLess || comparison_->id == kQueryLessOrEqual;
  const bool isInclusive = comparison_->id == kQueryLessOrEqual || comparison_->id == kQueryGreaterOrEqual;
  struct Lowest {
    OwnedKey operator()(const std::string&) { return std::string(); }
    OwnedKey operator()(int32_t) { return std::numeric_limits<int32_t>::min(); }
    OwnedKey operator()(double) { return std::numeric_limits<double>::lowest(); }
    OwnedKey operator()(const std::vector<uint8_t>&) { return std::vector<uint8_t>(); }
  };
  comparison_->lowest = std::visit(Lowest(), key);
  (isUpper ? comparison_->upper : comparison_->lower) =
      TermRange::Bound{std::move(key), isInclusive, std::move(text)};
}

void CQueryBuilder::EndComparison(int, const SourceRange&) {
  const Comparison comparison = *std::exchange(comparison_, {});
  if (!comparison.lowest) return;
  NodePtr range = std::make_unique<TermRange>(*comparison.lowest, comparison.lower, comparison.upper);
  range->label = comparison.label;
  range->displayId = kQueryField;
  lastComparison_ = &Add(std::move(range), GetContext().searched, comparison.place, false);
}

void CQueryBuilder::FailAtError(int, const SourceRange&) {
  ThrowQueryError(kErrorOperator, embedded_);
}

// ---- Text operands

void CQueryBuilder::AddText(const SourceRange& sourceRange) {
  const Context& context = GetContext();
  if (context.hasWildcards)
    ThrowQueryError(context.item.itemClass == engine::kFieldClass ? kWildcardInField : kWildcardInHighlighter,
                    context.name);
  const std::string text = GetTokens(sourceRange);
  const Item& field = context.searched;
  if (field.definition.type != engine::kTextType) return AddValues(text, sourceRange);
  if (comparison_ || field.HasIndexOption(engine::kIndexValue)) return AddPhrase(text, sourceRange);
  AddWords(text, sourceRange);
}

int CQueryBuilder::GetTermDisplayId() const {
  return GetContext().isField ? int{kQueryField} : int{kQueryNone};
}

CQueryBuilder::NodePtr CQueryBuilder::MakeTerm(const std::string& word) const {
  const Item& searched = GetContext().searched;
  const bool withCase = searched.HasIndexOption(engine::kIndexCaseSensitive);
  std::unique_ptr<TermNode> term;
  if (engine::LanguageInfo::HasWildcardTokens(word)) {
    auto wildcard =
        std::make_unique<WildcardTerm>(language_, language_.CreateMatchPattern(word, withCase, false));
    // "*" finds all records that contain the field. It must therefore refer to the field itself, even if
    // words are looked up in the built-in text field instead.
    wildcard->item = wildcard->MatchesEveryWord() ? GetBoundItem() : searched;
    term = std::move(wildcard);
  } else {
    const std::vector<uint8_t> key = language_.MakeSortKey(word, withCase);
    term = std::make_unique<ExactTerm>(std::string(key.begin(), key.end()));
    term->item = searched;
  }
  term->text = word;
  engine::LanguageInfo::TranslateTokensToWildcards(term->text);
  term->displayId = GetTermDisplayId();
  return term;
}

std::vector<CQueryBuilder::TypedWord> CQueryBuilder::ParseWords(const std::string& text,
                                                                const SourceRange& sourceRange) {
  struct Word {
    std::string text;
    uint32_t start, length, number;
  };
  std::vector<Word> found;
  found.reserve(text.size() * 2 + 1);
  // The callback only collects the words. They are processed later, because no exception may pass through the
  // language module.
  const auto take = [](void* context, const char* word, uint32_t length, uint32_t start,
                       uint32_t sourceLength, uint32_t number, uint32_t, uint32_t) -> int32_t {
    try {
      static_cast<std::vector<Word>*>(context)->push_back({{word, length}, start, sourceLength, number});
      return 0;
    } catch (...) {
      return NL_OUT_OF_MEMORY;
    }
  };
  uint32_t resume = 0, count = 0;
  if (language_.ParseText(take, &found, text, NL_COMPLETE | NL_QUERY, &resume, &count) != 0)
    ThrowQueryError(kQueryTooLarge, sourceRange);

  // Different spellings of the same word have the same number.
  std::vector<TypedWord> words;
  for (size_t i = 0; i < found.size(); ++i) {
    if (i == 0 || found[i].number != found[i - 1].number)
      words.push_back({{}, found[i].start, found[i].length});
    words.back().spellings.emplace_back(
        engine::LanguageInfo::TruncateToIndexedLength(found[i].text, engine::kMaxIndexedWord));
  }
  return words;
}

void CQueryBuilder::AddWords(const std::string& text, const SourceRange& sourceRange) {
  for (const auto& [spellings, start, length] : ParseWords(text, sourceRange))
    AddOperand(MakeWord(spellings, sourceRange), GetSubrange(sourceRange, start, length));
}

void CQueryBuilder::AddOperand(NodePtr node, const SourceRange& sourceRange) {
  const Item item = node->item;
  Add(std::move(node), item, sourceRange, false);
}

CQueryBuilder::NodePtr CQueryBuilder::MakeSpellings(const std::vector<std::string>& spellings) const {
  if (spellings.size() == 1) return MakeTerm(spellings[0]);
  NodePtr any = std::make_unique<OrNode>();
  any->item = GetBoundItem();
  any->label = "equivalents";
  for (const std::string& spelling : spellings) any->children.push_back(MakeTerm(spelling));
  return any;
}

CQueryBuilder::NodePtr CQueryBuilder::MakeWord(std::vector<std::string> spellings,
                                               const SourceRange& sourceRange) {
  const std::string typed = spellings[0];
  if (typed == kSection) spellings.push_back(kSections);
  // In "gnome-*", the hyphen can also be a blank. Other words with wildcards aren't divided, because "b*2"
  // would otherwise find "but 2".
  const bool hasWildcards = engine::LanguageInfo::HasWildcardTokens(typed);
  std::string separate;
  if (!hasWildcards || typed.find('-') != typed.npos)
    for (const std::string_view part : engine::FindSeparateWords(typed)) separate.append(part).append(" ");
  const std::string other = hasWildcards ? "" : engine::ToggleHyphen(typed);
  if (!other.empty()) spellings.push_back(other);
  NodePtr word = MakeSpellings(spellings);
  if (separate.empty() && other.empty()) return word;

  std::string shown = typed;
  engine::LanguageInfo::TranslateTokensToWildcards(shown);
  NodePtr joined = std::make_unique<JoinedWordNode>(std::move(shown), GetTermDisplayId());
  joined->item = GetBoundItem();
  joined->children.push_back(std::move(word));
  // The typed word counts twice, so that records with exactly this word come first. In phrases, it would
  // outweigh the other words.
  if (IsRanked() && proximities_ == 0) joined->children.push_back(MakeTerm(typed));
  if (separate.empty()) return joined;
  NodePtr phrase = std::make_unique<WordProximityNode>(kQueryOrderedProx, 0, true);
  phrase->item = GetBoundItem();
  ++proximities_;
  for (const TypedWord& part : ParseWords(separate, sourceRange))
    phrase->children.push_back(MakeWord(part.spellings, sourceRange));
  --proximities_;
  joined->children.push_back(std::move(phrase));
  return joined;
}

void CQueryBuilder::AddPhrase(const std::string& text, const SourceRange& sourceRange) {
  std::vector<std::string> spellings = language_.GetPhraseSpellings(text);
  const std::string phrase = spellings[0];
  if (phrase.empty()) return;
  if (!comparison_) {
    // The index contains "gnome-shell" as "gnome shell", so also search for "gnome-*" without the hyphen.
    std::string separate = phrase;
    if (engine::LanguageInfo::HasWildcardTokens(phrase)) std::ranges::replace(separate, '-', ' ');
    if (separate != phrase) spellings.push_back(separate);
    // The user may have copied the text from a list of values. In such a list, the end of a long value is
    // missing: the last of the 128 characters that the index stores, and also the one before it if that is a
    // blank. If the text is one or two characters shorter than 128, also search for values that have any
    // character at position 128.
    const size_t typed = language_.ParsePhrase(text, NL_QUERY, engine::kMaxIndexedPhrase + 1).size();
    const size_t missing = engine::kMaxIndexedPhrase - typed;
    if ((missing == 1 || missing == 2) && !engine::LanguageInfo::HasWildcardTokens(phrase))
      spellings.push_back(phrase + std::string(missing - 1, ' ') + char{NL_ANY_CHARACTER});
    return AddOperand(MakeSpellings(spellings), sourceRange);
  }
  if (engine::LanguageInfo::HasWildcardTokens(phrase)) ThrowQueryError(kWildcardInCompare, sourceRange);
  const std::vector<uint8_t> key =
      language_.MakeSortKey(phrase, GetContext().searched.HasIndexOption(engine::kIndexCaseSensitive));
  SetComparisonValue(std::string(key.begin(), key.end()), phrase);
}

// Reports whether a text such as "EUR" belongs to the number before it, as in "12 EUR". In "> 12 EUR", this
// number is in a comparison.
bool CQueryBuilder::IsCurrencyAfterNumber(std::string_view text) const {
  const int type = GetContext().searched.definition.type;
  if (type != engine::kLongType && type != engine::kDoubleType) return false;
  const bool isAfterNumber = comparison_
                                 ? comparison_->lowest.has_value()
                                 : GetContext().hasNodes && !open_.empty() && !open_.back()->children.empty();
  text = text.substr(0, text.find_last_not_of(kBlanks) + 1);
  return isAfterNumber && language_.NL_IsCurrency && language_.NL_IsCurrency(text.data(), text.size());
}

// Reports whether a text such as "000" belongs to the number in the comparison before it, as in "> 12 000".
bool CQueryBuilder::IsRestOfNumber(std::string_view text) const {
  const int type = GetContext().searched.definition.type;
  if (type != engine::kLongType && type != engine::kDoubleType) return false;
  if (comparison_) return comparison_->lowest.has_value();
  if (!GetContext().hasNodes || open_.empty() || open_.back()->children.empty() ||
      !dynamic_cast<const AndNode*>(open_.back()))
    return false;
  constexpr char kDigits[] = "0123456789";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return open_.back()->children.back().get() == lastComparison_ &&
         std::min(text.find_first_not_of(kDigits), text.size()) == 3;
}

void CQueryBuilder::AddValues(const std::string& text, const SourceRange& sourceRange) {
  const engine::FieldDefinition& field = GetContext().searched.definition;
  const uint32_t flags = NL_COMPLETE | NL_FROM_START | NL_WILDCARDS | NL_EXACT_GROUPS |
                         (field.options & engine::kIndexYearsFrom2000 ? NL_YEARS_FROM_2000 : 0);
  for (size_t at = 0; (at = text.find_first_not_of(kBlanks, at)) != text.npos;) {
    engine::FIELDVALUE value;
    uint32_t skipped = 0, length = 0;
    language_.ParseField(field.type, std::string_view(text).substr(at), flags, &value, &skipped, &length);
    if (length == 0 && IsCurrencyAfterNumber(text.substr(at))) return;
    // The language module skips the text before a value, but this text can change the meaning, as in "since
    // March 2015". It can also be a part of the value that the module doesn't recognize, as in "June 12
    // 1897". The query would then find the wrong records, so this is an error.
    const bool hasMonth = field.type == engine::kDateType && (value.integer & kParts[1]) != kParts[1];
    const bool isRestOfNumber = IsRestOfNumber(text.substr(at));
    if (length == 0 || isRestOfNumber ||
        (skipped > 0 && language_.NL_CanPrecedeValue &&
         !language_.NL_CanPrecedeValue(text.data() + at, skipped, hasMonth))) {
      constexpr int kErrors[] = {kInvalidLong, kInvalidDouble, kInvalidDate, kInvalidTime};
      // If only the first part of a value is valid, as in "1.5" for an integer field, report the entire
      // value.
      const size_t start = at == 0 || isRestOfNumber ? 0 : text.find_last_of(kBlanks, at - 1) + 1;
      ThrowQueryError(
          field.type <= engine::kTimeType ? kErrors[field.type - engine::kLongType] : kInvalidUser,
          GetSubrange(sourceRange, start, text.find_last_not_of(kBlanks) + 1 - start));
    }
    at += skipped;
    std::string source = text.substr(at, length);
    engine::LanguageInfo::TranslateTokensToWildcards(source);
    AddValue(value, source, GetSubrange(sourceRange, at, length));
    at += length;
  }
}

namespace {

int32_t FindGivenParts(int32_t value) {
  int32_t given = 0;
  for (const int32_t part : kParts)
    if ((value & part) != part) given |= part;
  return given;
}

// Finds all numbers that are equal to `value` when rounded to `decimals` decimal places. `decimals` is the
// number of decimal places that the user typed. If this number is very high, both bounds of the range would
// be equal to `value`. Because one of them is exclusive, nothing would be found. Therefore, each bound
// differs from `value` at least by the smallest possible amount.
std::unique_ptr<TermRange> MakeDecimal(double value, uint32_t decimals) {
  constexpr double kLowest = std::numeric_limits<double>::lowest();
  double half = 0.5;
  for (uint32_t i = 0; i < decimals; ++i) half *= 0.1;
  const double low = std::min(value - half, std::nextafter(value, kLowest));
  const double high = std::max(value + half, std::nextafter(value, -kLowest));
  return std::make_unique<TermRange>(kLowest, TermRange::Bound{low, value >= 0, {}},
                                     TermRange::Bound{high, value < 0, {}});
}

}  // namespace

void CQueryBuilder::AddValue(const engine::FIELDVALUE& value, const std::string& text,
                             const SourceRange& sourceRange) {
  const uint16_t type = GetContext().searched.definition.type;
  const auto add = [&](auto term) {
    term->text = text;
    term->displayId = kQueryField;
    Add(std::move(term), GetContext().searched, sourceRange, false);
  };
  if (type == engine::kDoubleType) {
    if (comparison_) return SetComparisonValue(value.decimal, text);
    return add(MakeDecimal(value.decimal, value.decimals));
  }
  if (type > engine::kTimeType) {
    if (comparison_) return SetComparisonValue(value.user, text);
    return add(std::make_unique<ExactTerm>(value.user));
  }

  int32_t number = value.integer;
  // A month that doesn't exist, as in 25/12/1999 in an infobase with US dates, has the value 0. Text with the
  // same mistake can still be found, but a comparison would find the wrong records. Dates without a day are
  // allowed, because lists of values contain 05-00-1999 for May 1999, and 00-00-1999 for the whole year.
  const bool isMonthInvalid = (number & kParts[0]) && !(number & kParts[1]);
  if (comparison_ && type == engine::kDateType && isMonthInvalid) ThrowQueryError(kInvalidDate, sourceRange);

  const int32_t given = type == engine::kLongType ? -1 : FindGivenParts(number);
  const bool isWhole = type == engine::kLongType || given == (kParts[0] | kParts[1] | kParts[2]);
  if (!comparison_) {
    if (isWhole) return add(std::make_unique<ExactTerm>(number));
    return add(std::make_unique<PartialDateTerm>(number, given));
  }
  if (!isWhole) {
    // A bound must specify the higher parts, such as the year. The missing lower parts are set to 0 for < and
    // >=, and to the maximum for > and <=, so that a whole month or year counts as one value.
    const int32_t above = given ? given & -given : 0;
    if (given != (INT32_MAX & -above) || !given) ThrowQueryError(kWildcardInCompare, sourceRange);
    if (comparison_->id == kQueryLess || comparison_->id == kQueryGreaterOrEqual) number &= given;
  }
  SetComparisonValue(number, text);
}

CQueryBuilder::SourceRange CQueryBuilder::GetSubrange(const SourceRange& text, size_t start,
                                                      size_t length) const {
  const std::string_view section = GetSection(text.start, start, length);
  return {static_cast<size_t>(section.data() - GetSource(0, 0).data()), section.size()};
}

std::string CQueryBuilder::GetTokens(const SourceRange& sourceRange) const {
  return GetText(sourceRange.start, sourceRange.length, "?*", "\2\3");
}

std::string CQueryBuilder::GetName(const PARAMINFO& parameter) const {
  return GetText(parameter.start, parameter.length).substr(0, kMaxName);
}

// Indexed by operator, starting with kQueryRank.
const CQueryBuilder::Rule CQueryBuilder::kRules[] = {
    {&CQueryBuilder::BeginRankNode, &CQueryBuilder::EndNode},
    {&CQueryBuilder::IgnoreBeginEvent, &CQueryBuilder::IgnoreEndEvent},  // sum
    {&CQueryBuilder::BeginDomainNode, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginScalarNode, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNode<MergeNode>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginApproximatePhrase, &CQueryBuilder::EndProximity},
    {&CQueryBuilder::BeginProximityNode<WordProximityNode, true>, &CQueryBuilder::EndProximity},
    {&CQueryBuilder::BeginProximityNode<WordProximityNode, false>, &CQueryBuilder::EndProximity},
    {&CQueryBuilder::BeginProximityNode<ParagraphOrSentenceProximityNode, Passage::kParagraph, true>,
     &CQueryBuilder::EndProximity},
    {&CQueryBuilder::BeginProximityNode<ParagraphOrSentenceProximityNode, Passage::kParagraph, false>,
     &CQueryBuilder::EndProximity},
    {&CQueryBuilder::BeginProximityNode<ParagraphOrSentenceProximityNode, Passage::kSentence, true>,
     &CQueryBuilder::EndProximity},
    {&CQueryBuilder::BeginProximityNode<ParagraphOrSentenceProximityNode, Passage::kSentence, false>,
     &CQueryBuilder::EndProximity},
    {&CQueryBuilder::BeginItemNode, &CQueryBuilder::EndItem},  // field
    {&CQueryBuilder::BeginItemNode, &CQueryBuilder::EndItem},
    {&CQueryBuilder::BeginItemNode, &CQueryBuilder::EndItem},
    {&CQueryBuilder::BeginItemNode, &CQueryBuilder::EndItem},
    {&CQueryBuilder::BeginItemNode, &CQueryBuilder::EndItem},
    {&CQueryBuilder::BeginNode<AndNode>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNode<OrNode>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNode<XorNode>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNode<NotNode>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::AddHeadingsNode, &CQueryBuilder::IgnoreEndEvent},
    {&CQueryBuilder::BeginRecordProximityNode, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNodeAtLevel<SameSectionProximityNode>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNodeAtLevel<ParentsNode, false>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNodeAtLevel<ParentsNode, true>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::BeginNodeAtLevel<ChildrenNode>, &CQueryBuilder::EndNode},
    {&CQueryBuilder::AddHeadingsNode, &CQueryBuilder::IgnoreEndEvent},  // tocheadings
    {&CQueryBuilder::BeginTocNode, &CQueryBuilder::IgnoreEndEvent},
    {&CQueryBuilder::BeginComparison, &CQueryBuilder::EndComparison},  // <
    {&CQueryBuilder::BeginComparison, &CQueryBuilder::EndComparison},
    {&CQueryBuilder::BeginComparison, &CQueryBuilder::EndComparison},
    {&CQueryBuilder::BeginComparison, &CQueryBuilder::EndComparison},
    {&CQueryBuilder::SetPartitionLevel, &CQueryBuilder::IgnoreEndEvent},
    {&CQueryBuilder::LimitToSelectedBranches, &CQueryBuilder::IgnoreEndEvent},
    {&CQueryBuilder::IgnoreBeginEvent, &CQueryBuilder::FailAtError},
    {&CQueryBuilder::IgnoreBeginEvent, &CQueryBuilder::IgnoreEndEvent},  // comment
};

void CQueryBuilder::Message(int id, bool end, size_t start, size_t length, Parameters parameters) {
  const SourceRange place{start, length};
  if (id == kQueryText) return AddText(place);
  if (id == kQueryEmbedded) {
    embedded_ = place;
    return;
  }
  static_assert(std::size(kRules) == kQueryComment - kQueryRank + 1);
  const Rule& rule = kRules[id - kQueryRank];
  if (end) {
    (this->*rule.end)(id, place);
  } else {
    (this->*rule.begin)({id, place, parameters});
  }
}

}  // namespace retrieval
