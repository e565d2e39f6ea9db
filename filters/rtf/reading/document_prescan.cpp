#include "filters/rtf/reading/document_prescan.h"

#include <utility>
#include <vector>

#include "filters/kit/style_and_object_name_generator.h"

namespace rtf::reading {
namespace {

// Counts the paragraphs of the main text that have the same style. Ignores empty paragraphs, and text outside
// the main text, such as headers, notes and text boxes.
class ParagraphCounter {
 public:
  explicit ParagraphCounter(std::map<int32_t, size_t>& counts) : counts_(counts) {}

  void Process(const Token& token, size_t groupDepth) {
    styles_.resize(groupDepth + 1, styles_.back());
    if (groupDepth >= ignoredDepth_) return;
    ignoredDepth_ = SIZE_MAX;
    const Word word = token.kind == Token::Kind::kWord ? token.word : Word::kUnknown;
    const bool isField = word == Word::kField || word == Word::kFieldResult;
    if (token.opensGroup &&
        ((token.isOptional && word != Word::kCharStyle) || (IsDestination(word) && !isField))) {
      ignoredDepth_ = groupDepth;
    } else if (word == Word::kPlainParagraph || word == Word::kParaStyle) {
      styles_.back() = word == Word::kParaStyle ? token.number : 0;
    } else if (word == Word::kParagraph || word == Word::kSection || word == Word::kCell) {
      hasText_ = false;
    } else if (token.HasWords() && !std::exchange(hasText_, true)) {
      ++counts_[styles_.back()];
    }
  }

 private:
  std::map<int32_t, size_t>& counts_;
  std::vector<int32_t> styles_ = {0};  // the current style in each open group
  size_t ignoredDepth_ = SIZE_MAX;     // depth of the group that is being ignored
  bool hasText_ = false;               // whether the current paragraph has been counted
};

// Collects data about the document up to the brace that ends it.
void CollectData(Tokenizer& tokens, DocumentPrescan& survey) {
  DocumentPrescan::Section* section = &survey.sections.rbegin()->second;
  size_t depthOfStyles = SIZE_MAX;
  ParagraphCounter paragraphs(survey.paragraphCounts);
  while (const Token* token = tokens.NextTokenInGroup(1)) {
    paragraphs.Process(*token, tokens.GetGroupDepth());
    survey.hasStyleSheet |= token->IsWord(Word::kStyleSheet);
    survey.hasArabicEndnotes |= token->IsWord(Word::kArabicEndnotes);
    if (tokens.GetGroupDepth() < depthOfStyles)
      depthOfStyles = token->IsWord(Word::kStyleSheet) ? tokens.GetGroupDepth() : SIZE_MAX;
    if (token->kind == Token::Kind::kBytes && depthOfStyles != SIZE_MAX)
      if (const int32_t heading = flt::GetHeadingLevel(token->text))
        survey.outlineNumbers.insert(heading - 1);
    if (token->IsWord(Word::kDefaultTab)) survey.defaultTabWidth = token->number;
    if (token->IsWord(Word::kOutlineLevel)) survey.outlineNumbers.insert(token->number);
    if (token->IsWord(Word::kSection)) {
      const bool startsPage = section->startsPage;  // Sections inherit this until they change it.
      section = &survey.sections[token->offset];
      section->startsPage = startsPage;
    }
    if (token->IsWord(Word::kSectionDefaults) || token->IsWord(Word::kSectionOnNewPage))
      section->startsPage = true;
    if (token->IsWord(Word::kSectionOnSamePage)) section->startsPage = false;
    section->hasHeader |= token->IsWord(Word::kHeader);
    section->hasFooter |= token->IsWord(Word::kFooter);
  }
}

// Searches for text after the closing brace of the document. Returns the position at which the last paragraph
// of this text ends, or 0 if there is no such text. Usually, only garbage follows the closing brace. However,
// LibreOffice writes a superfluous brace after nested text boxes, and the document continues after it.
uint64_t FindTextAfterEnd(Tokenizer& tokens) {
  const Tokenizer::State end = tokens.GetState();
  uint64_t last = 0;
  bool hasWords = false;
  while (const Token* token = tokens.Next()) {
    hasWords |= token->HasWords();
    if (hasWords &&
        (token->IsWord(Word::kParagraph) || token->IsWord(Word::kCell) || token->IsWord(Word::kRow))) {
      last = token->offset;
      hasWords = false;
    }
  }
  tokens.GoBack(end);
  return last;
}

}  // namespace

DocumentPrescan::Section DocumentPrescan::GetSectionAt(uint64_t offset) const {
  return std::prev(sections.upper_bound(offset))->second;
}

DocumentPrescan SurveyDocument(Tokenizer& tokens) {
  const Tokenizer::State start = tokens.GetState();
  DocumentPrescan survey{.sections = {{0, {}}}};
  CollectData(tokens, survey);
  if (const uint64_t last = FindTextAfterEnd(tokens)) {
    tokens.SetTextEnd(last);
    CollectData(tokens, survey);
  }
  tokens.GoBack(start);
  return survey;
}

}  // namespace rtf::reading
