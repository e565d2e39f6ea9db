#include "filters/rtf/reading/survey.h"

#include "filters/kit/names.h"

namespace rtf::reading {
namespace {

// Looks at the text up to the brace that ends the document.
void Look(Tokenizer& tokens, DocumentSurvey& survey) {
  DocumentSurvey::Section* section = &survey.sections.rbegin()->second;
  size_t depthOfStyles = SIZE_MAX;
  while (const Token* token = tokens.NextInside(1)) {
    if (tokens.Depth() < depthOfStyles)
      depthOfStyles = token->IsWord(Word::kStyleSheet) ? tokens.Depth() : SIZE_MAX;
    if (token->kind == Token::Kind::kBytes && depthOfStyles != SIZE_MAX)
      if (const int32_t heading = flt::GetHeadingLevel(token->text))
        survey.outlineNumbers.insert(heading - 1);
    if (token->IsWord(Word::kOutlineLevel)) survey.outlineNumbers.insert(token->number);
    if (token->IsWord(Word::kSection)) section = &survey.sections[token->offset];
    section->hasHeader |= token->IsWord(Word::kHeader);
    section->hasFooter |= token->IsWord(Word::kFooter);
  }
}

// Where the last paragraph with words ends behind that brace; 0 when there is none. Rubbish is common there,
// but LibreOffice also writes a brace too many behind a box in a box.
uint64_t FindTextBehindEnd(Tokenizer& tokens) {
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

DocumentSurvey::Section DocumentSurvey::GetSectionAt(uint64_t offset) const {
  return std::prev(sections.upper_bound(offset))->second;
}

DocumentSurvey SurveyDocument(Tokenizer& tokens) {
  const Tokenizer::State start = tokens.GetState();
  DocumentSurvey survey{.sections = {{0, {}}}};
  Look(tokens, survey);
  if (const uint64_t last = FindTextBehindEnd(tokens)) {
    tokens.SetTextEnd(last);
    Look(tokens, survey);
  }
  tokens.GoBack(start);
  return survey;
}

}  // namespace rtf::reading
