#include "filters/rtf/reading/survey.h"

#include "filters/kit/names.h"

namespace rtf::reading {
namespace {

// Looks at the text up to the brace that ends the document.
void Look(Tokenizer& tokens, Survey& survey) {
  Survey::Section* section = &survey.sections.rbegin()->second;
  size_t depthOfStyles = SIZE_MAX;
  while (const Token* token = tokens.NextInside(1)) {
    if (tokens.Depth() < depthOfStyles)
      depthOfStyles = token->Is(Word::kStyleSheet) ? tokens.Depth() : SIZE_MAX;
    if (token->kind == Token::Kind::kBytes && depthOfStyles != SIZE_MAX)
      if (const int32_t heading = flt::HeadingOf(token->text)) survey.outlineNumbers.insert(heading - 1);
    if (token->Is(Word::kOutlineLevel)) survey.outlineNumbers.insert(token->number);
    if (token->Is(Word::kSection)) section = &survey.sections[token->offset];
    section->hasHeader |= token->Is(Word::kHeader);
    section->hasFooter |= token->Is(Word::kFooter);
  }
}

// Where the last paragraph with words ends behind that brace; 0 when there is none. Rubbish is common there,
// but LibreOffice also writes a brace too many behind a box in a box.
uint64_t FindTextBehindEnd(Tokenizer& tokens) {
  const Tokenizer::Place end = tokens.Here();
  uint64_t last = 0;
  bool hasWords = false;
  while (const Token* token = tokens.Next()) {
    hasWords |= token->HasWords();
    if (hasWords && (token->Is(Word::kParagraph) || token->Is(Word::kCell) || token->Is(Word::kRow))) {
      last = token->offset;
      hasWords = false;
    }
  }
  tokens.GoBack(end);
  return last;
}

}  // namespace

Survey::Section Survey::SectionAt(uint64_t offset) const {
  return std::prev(sections.upper_bound(offset))->second;
}

Survey TakeSurvey(Tokenizer& tokens) {
  const Tokenizer::Place start = tokens.Here();
  Survey survey{.sections = {{0, {}}}};
  Look(tokens, survey);
  if (const uint64_t last = FindTextBehindEnd(tokens)) {
    tokens.GoOnUntil(last);
    Look(tokens, survey);
  }
  tokens.GoBack(start);
  return survey;
}

}  // namespace rtf::reading
