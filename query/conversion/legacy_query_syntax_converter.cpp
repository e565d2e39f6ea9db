// Version 3.1 queries had three features that don't exist in the current syntax: fields could contain other
// elements, groups could have operands, and the name of a level could be followed by a path of headings. Only
// these elements are parsed and rewritten. The text between them is copied unchanged.
#include "query/conversion/legacy_query_syntax_converter.h"

#include <utility>
#include <vector>

#include "query/query_special_characters.h"
#include "query/quoted_literals.h"
#include "query/scanner.h"

namespace query {
namespace {

using enum QUERYTOKEN;

constexpr size_t kMaxOpenElements = 30, kMaxLevelNames = 30;

// A part of the query: either an element in brackets or text. For text, `kind` is kWord (a sequence of
// tokens, as typed), kNot (a negation) or kNone (any other operator, or a parenthesis).
struct Piece {
  QUERYTOKEN kind;
  std::string text;  // for an element, its name
  std::vector<std::string> path;
  std::vector<Piece> contents;
};
using Pieces = std::vector<Piece>;

[[noreturn]] void Fail(int32_t code) {
  throw code;
}

void Check(int32_t result) {
  if (result != TAV_OK) Fail(result);
}

class Reader {
 public:
  Reader(std::string_view query, const LocalizedKeywords& vocabulary)
      : scanner_(query, kHeadingPaths, vocabulary) {}

  // Reads the contents of an element up to its "]", or the whole query if `depth` is 0. `depth` is the number
  // of open elements. At the end of the query, all open elements are closed.
  void Read(Piece& into, size_t depth) {
    size_t runStart = std::string_view::npos;
    while (true) {
      const QUERYTOKEN token = scanner_.ScanToken();
      if (!IsStructural(token, into)) {
        runStart = std::min(runStart, scanner_.Start());
        continue;
      }
      if (const size_t start = std::exchange(runStart, std::string_view::npos); start <= scanner_.Start())
        into.contents.push_back({kWord, std::string(scanner_.GetTextBetween(start, scanner_.Start()))});
      if (token == kCloseBracket && depth == 0) Fail(kNameOrBracketMissing);
      if (token == kCloseBracket || token == kEnd) return;
      if (token == kOpenBracket) ReadElement(into.contents.emplace_back(), depth + 1);
      if (IsOperator(token) || token == kUnequal) into.contents.push_back(ReadOperator());
      if (token != kParameter) continue;
      if (into.kind != kLevel) Fail(kNameOrBracketMissing);
      into.path.emplace_back(scanner_.Text());
    }
  }

 private:
  bool IsStructural(QUERYTOKEN token, const Piece& into) const {
    if (token == kSlash) return into.kind == kLevel && scanner_.PreviousEnd() == nameEnd_;
    return IsOperator(token) || token == kUnequal || token == kOpenBracket || token == kCloseBracket ||
           token == kColon || token == kComma || token == kEqual || token == kParameter || token == kEnd;
  }

  Piece ReadOperator() const {
    if (scanner_.CurrentToken() == kUnequal) return {kNot, "^"};
    if (QueryScanner ahead = scanner_; scanner_.CurrentToken() == kAnd) {
      // Usually, a blank is enough for AND. Without the "&", however, a word such as "/3" would be read as
      // the distance between the words in the phrase before it.
      const bool isNeeded =
          ahead.ScanToken() == kWord && IsInClass(ahead.Text().front(), kSlashClass | kAtClass | kHashClass);
      return {kNone, isNeeded ? "&" : " "};
    }
    return {scanner_.CurrentToken() == kNot ? kNot : kNone,
            std::string(scanner_.Text()) + (scanner_.IsOperatorWord() ? " " : "")};
  }

  void ReadElement(Piece& element, size_t depth) {
    element.kind = scanner_.ScanToken();
    if (!IsFieldLike(element.kind) && element.kind != kGroup && element.kind != kLevel)
      Fail(kNameOrBracketMissing);
    if (element.kind != kNote && element.kind != kPopup) {
      if (scanner_.ScanToken() != kWord) Fail(kNameOrBracketMissing);
      element.text = scanner_.Text();
      nameEnd_ = scanner_.End();
    }
    if (depth > kMaxOpenElements) Fail(kTooDeep);
    Read(element, depth);
  }

  QueryScanner scanner_;
  size_t nameEnd_ = 0;  // position after the name of the last element
};

void Append(Pieces& to, Pieces pieces) {
  to.insert(to.end(), std::make_move_iterator(pieces.begin()), std::make_move_iterator(pieces.end()));
}

// Appends an element, followed by the other conditions that a record must meet. If there are other
// conditions, puts parentheses around the element and these conditions.
void AppendTogether(Pieces& to, Piece element, Pieces beside) {
  const bool isAlone = beside.empty();
  if (!isAlone) to.push_back({kNone, "("});
  to.push_back(std::move(element));
  Append(to, std::move(beside));
  if (!isAlone) to.push_back({kNone, ")"});
}

class Rewriter {
 public:
  explicit Rewriter(tagTAV* infobase) : infobase_(infobase) {}

  Pieces Rewrite(Pieces pieces) {
    Pieces done;
    for (Piece& piece : pieces) {
      Pieces beside;
      if (IsFieldLike(piece.kind)) {
        piece.contents = Hoist(std::move(piece.contents), beside);
      } else if (piece.kind == kGroup) {
        beside = std::exchange(piece.contents, {});
      } else if (!piece.path.empty()) {
        CheckHeadingsAreKept();
        piece.kind = kHeadings;
        if (!piece.contents.empty())
          beside.push_back({kLevel, GetLevel(piece), {}, std::exchange(piece.contents, {})});
      }
      piece.contents = Rewrite(std::move(piece.contents));
      AppendTogether(done, std::move(piece), Rewrite(std::move(beside)));
    }
    return done;
  }

 private:
  // Moves the elements that aren't allowed in a field to `hoisted`, each with the NOT before it, if any.
  // Returns the remaining pieces.
  static Pieces Hoist(Pieces contents, Pieces& hoisted) {
    Pieces rest;
    for (Piece& piece : contents) {
      if (piece.kind == kGroup) piece.contents = Hoist(std::move(piece.contents), hoisted);
      const bool leaves = IsFieldLike(piece.kind) || piece.kind == kLevel;
      if (leaves && !rest.empty() && rest.back().kind == kNot) {
        hoisted.push_back(std::move(rest.back()));
        rest.pop_back();
      }
      (leaves ? hoisted : rest).push_back(std::move(piece));
    }
    return rest;
  }

  void CheckHeadingsAreKept() const {
    if (!infobase_ || Tav_GetInfobaseVersion(infobase_) < kCurrentInfobaseVersion) return;
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    Check(Tav_GetOptionsA(infobase_, &options, nullptr));
    if (!(options.flags & TAVCREATE_HEADINGS)) Fail(kNoIndexOfHeadings);
  }

  // Returns the name of the level to which the last heading in the path belongs.
  std::string GetLevel(const Piece& headings) {
    if (!infobase_) return headings.text;
    if (++levelNames_ > kMaxLevelNames) Fail(kTooDeep);
    tagTAVID level;
    uint32_t depth = 0;
    char name[TAV_NAME_SIZE];
    Check(Tav_GetLevelIDA(infobase_, RemoveQueryLiterals(headings.text).c_str(), &level));
    Check(Tav_GetLevelDepth(infobase_, &level, &depth));
    Check(Tav_GetLevelByDepth(infobase_, depth + static_cast<uint32_t>(headings.path.size()) - 1, &level));
    Check(Tav_GetLevelNameA(infobase_, &level, name));
    return InsertQueryLiterals(name, Literal::kName);
  }

  tagTAV* infobase_;
  size_t levelNames_ = 0;
};

void Write(std::string& out, const Pieces& pieces, const LocalizedKeywords& vocabulary) {
  bool followsRun = false;
  for (const Piece& piece : pieces) {
    // If this piece and the previous one are both text, an element between them has been moved away. So they
    // need a blank between them.
    if (std::exchange(followsRun, piece.kind == kWord) && followsRun && !IsBlank(out.back())) out += ' ';
    if (piece.kind == kWord || piece.kind == kNot || piece.kind == kNone) {
      out += piece.text;
      continue;
    }
    out.append("[").append(vocabulary.GetKeyword(piece.kind));
    if (!piece.text.empty()) out.append(" ").append(piece.text);
    for (const std::string& heading : piece.path) out.append(",").append(heading);
    if (!piece.contents.empty()) out += ':';
    Write(out, piece.contents, vocabulary);
    out += ']';
  }
}

}  // namespace

ComponentResult QueryText_Translate31To4(tagTAV* infobase, std::string_view query,
                                         const LocalizedKeywords& vocabulary) {
  try {
    Piece whole{kNone};
    Reader(query, vocabulary).Read(whole, 0);
    ComponentResult answer;
    Write(answer.text, Rewriter(infobase).Rewrite(std::move(whole.contents)), vocabulary);
    return answer;
  } catch (const int32_t code) {
    return {code};
  } catch (const std::bad_alloc&) {
    return {kOutOfMemory};
  }
}

}  // namespace query
