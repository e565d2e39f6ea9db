#include "query/engine_query_generator.h"

#include <algorithm>

#include "query/engine_query_error_and_comment_parser.h"
#include "query/natural_language_query.h"
#include "query/query_special_characters.h"
#include "query/quoted_literals.h"

namespace query {
namespace {

using enum QUERYTOKEN;
using Node = tagTRANSLATENODE;

constexpr std::string_view kHeadingsOfLevel = "headings";
constexpr size_t kSignificantName = 128;  // engines ignore the rest of a name

// A term, value or name without its quotes.
struct Plain {
  explicit Plain(std::string_view typed) : isQuoted(IsQuoted(typed) && typed.ends_with('\'')) {
    if (isQuoted) typed = typed.substr(1, std::max<size_t>(typed.size(), 2) - 2);
    for (size_t at = 0; at < typed.size(); ++at) {
      if (typed.substr(at, 2) == "''") ++at;
      text += typed[at];
    }
  }

  bool isQuoted;
  std::string text;
};

// Returns kStem if the term ends with "%", and kThesaurus if it ends with "$". Otherwise, returns kWord.
// After a digit, "%" is part of a number.
QUERYTOKEN GetForm(std::string_view term) {
  if (term.size() < 2) return kWord;
  const char last = term[term.size() - 2];
  if (term.back() == '%' && last >= '0' && last <= '9') return kWord;
  return term.back() == '%' ? kStem : term.back() == '$' ? kThesaurus : kWord;
}

bool IsPlainWord(const Node& node) {
  return node.kind == kWord && !IsQuoted(node.text) && GetForm(node.text) == kWord;
}

// Reports whether this is a phrase, or an operator for words that are near each other in the same record.
bool IsWordProximity(QUERYTOKEN token) {
  return token == kWindowProx || token == kOrderedProx ||
         (token >= kParaWindowProx && token <= kSentOrderedProx);
}

class Writer {
 public:
  explicit Writer(std::string& out) : out_(out) {}

  void Write(const Node& node, QUERYTOKEN parent) {
    switch (node.kind) {
      case kWord:
        WriteTerm(node.text, parent);
        break;
      case kServer:
        out_ += node.text;
        break;
      case kXor:
        WriteXor(node);
        break;
      case kField:
      case kHighlighter:
      case kNote:
      case kPopup:
        WriteField(node);
        break;
      case kGroup:
      case kPartition:
      case kLevel:
      case kHeadings:
      case kContents:
        WriteNamed(node);
        break;
      default:
        IsComparison(node.kind) ? WriteComparison(node) : WriteOperator(node);
    }
    out_ += ' ';
  }

 private:
  void Open(std::string_view keyword) { out_.append("[").append(keyword); }
  void Open(QUERYTOKEN token) { Open(GetServerKeyword(token)); }
  void OpenOperands(QUERYTOKEN token) {
    Open(token);
    out_ += ':';
  }

  void WriteText(const Plain& plain) { AppendEscaped(out_, plain.text, plain.isQuoted ? "\\[]*?" : "\\[]"); }
  void WriteParameter(const Plain& plain) {
    out_ += ',';
    AppendEscaped(out_, plain.text, plain.isQuoted ? ",:\\[].*?" : ",:\\[].");
  }

  // Writes the operands of an element and its closing bracket, which replaces the blank after the last
  // operand.
  void CloseWith(std::span<const Node> operands, QUERYTOKEN parent) {
    out_ += ':';
    for (const Node& operand : operands) Write(operand, parent);
    if (parent == kRank || parent == kWeight) out_ += ' ';
    out_.back() = ']';
  }

  void WriteOperator(const Node& node) {
    if (node.kind == kSum) isRanked_ = true;
    Open(node.kind == kOr && isRanked_ ? kMerge : node.kind);
    if (!node.text.empty()) out_.append(",").append(node.text);
    CloseWith(node.children, node.kind);
  }

  // Engines accept only two operands for XOR, so the elements are nested.
  void WriteXor(const Node& node) {
    if (node.children.size() == 1) return WriteOperator(node);
    for (size_t i = 1; i < node.children.size(); ++i) OpenOperands(kXor);
    for (const Node& operand : node.children) {
      Write(operand, kXor);
      if (&operand != &node.children.front()) out_.insert(out_.size() - 1, "]");
    }
    out_.pop_back();
  }

  void WriteComparison(const Node& node) {
    OpenOperands(node.kind);
    WriteText(Plain(node.text));
    out_ += ']';
  }

  // In a ranked query, a field can contain either a single operand or plain words. If it contains anything
  // else, the field element is repeated for each operand.
  void WriteField(const Node& node) {
    Plain name(node.text);
    std::span<const Node> rest = node.children;
    const bool isRepeated = isRanked_ && !std::ranges::all_of(rest, IsPlainWord);
    inFieldElement_ = node.kind == kField;
    while (true) {
      Open(node.kind == kHighlighter ? kHighlighter : kField);
      WriteParameter(name);
      if (rest.empty()) {
        out_ += ']';
        break;
      }
      const size_t count = isRepeated ? 1 : rest.size();
      CloseWith(rest.first(count), kField);
      rest = rest.subspan(count);
      if (rest.empty()) break;
      out_ += ' ';
      // Shorten a long name to the part that engines use. Otherwise, repeating the name for each operand
      // would make the text grow with the square of the query's length.
      if (name.text.size() > kSignificantName) name.text.resize(kSignificantName);
    }
    inFieldElement_ = false;
  }

  void WriteNamed(const Node& node) {
    Open(node.kind == kLevel && node.children.empty() ? kHeadingsOfLevel : GetServerKeyword(node.kind));
    if (node.kind != kContents) WriteParameter(Plain(node.text));
    if (node.kind == kLevel && !node.children.empty()) return CloseWith(node.children, kLevel);
    for (const Node& item : node.children) {
      Plain heading(item.text);
      // Replace wildcards in quoted headings with blanks. Engines compare only the words in the headings of a
      // Contents element, and an escaped wildcard would prevent them from finding any heading.
      if (node.kind == kContents && heading.isQuoted)
        std::ranges::replace_if(
            heading.text, [](char c) { return IsInClass(c, kWildcardClass); }, ' ');
      WriteParameter(heading);
    }
    out_ += ']';
  }

  // Reports whether a term must be enclosed in an AND element. This is necessary in two cases. First, engines
  // split a term such as "x-ray" into two words, which would otherwise become separate operands. Second, in a
  // field that is indexed by its entire value, engines would join adjacent operands into one value.
  //
  // In all other cases, an AND element would separate the words of a date or value, which must stay next to
  // each other.
  bool StandsApart(std::string_view word, QUERYTOKEN form, QUERYTOKEN parent) const {
    if (isRanked_ || IsQuoted(word)) return false;
    const bool isChoice = parent == kOr || parent == kXor;
    if (isChoice && inFieldElement_ && form == kWord) return true;
    const bool takesOne = parent == kNone || parent == kNot || parent == kField || parent == kDomain;
    return (isChoice || takesOne) && CanBeSeveralWords(word);
  }

  void WriteTerm(std::string_view term, QUERYTOKEN parent) {
    const QUERYTOKEN form = GetForm(term);
    if (form != kWord) term.remove_suffix(1);
    size_t open = 0;
    const auto wrap = [&](QUERYTOKEN token) {
      OpenOperands(token);
      ++open;
    };
    const std::string statement = form == kWord && !IsQuoted(term) ? RemoveFinalQuestionMarks(term) : "";
    const bool mayEndQuestion = IsWordProximity(parent) && !statement.empty() && statement != term;
    if (mayEndQuestion) wrap(kOr);
    if (StandsApart(term, form, parent)) wrap(kAnd);
    if (form != kWord) wrap(form);
    if (IsQuoted(term)) wrap(isRanked_ || !hasTerms_ ? kOr : kAnd);
    WriteText(Plain(term));
    if (mayEndQuestion) {
      out_ += ' ';
      WriteText(Plain(statement));
    }
    out_.append(open, ']');
    hasTerms_ = true;
  }

  std::string& out_;
  bool isRanked_ = false;  // true once a sum element has begun
  bool inFieldElement_ = false;
  bool hasTerms_ = false;
};

}  // namespace

void WriteServerText(std::string& out, std::span<const Node> nodes) {
  Writer writer(out);
  for (const Node& node : nodes) writer.Write(node, kNone);
}

QUERYERROR TranslateQuery(std::string& out, std::string_view typedQuery,
                          const LocalizedKeywords& vocabulary) {
  const ParsedQuery parsed = ParseQuery(typedQuery, vocabulary);
  WriteServerText(out, parsed.nodes);
  if (parsed.error) AppendError(out, vocabulary.Message(parsed.error));
  AppendComment(out, typedQuery);
  return parsed.error;
}

}  // namespace query
