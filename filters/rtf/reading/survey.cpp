#include "filters/rtf/reading/survey.h"

#include "filters/kit/names.h"

namespace rtf::reading {

Survey::Section Survey::SectionAt(uint64_t offset) const {
  return std::prev(sections.upper_bound(offset))->second;
}

Survey TakeSurvey(Tokenizer& tokens) {
  const Tokenizer::Place start = tokens.Here();
  Survey survey;
  Survey::Section* section = &survey.sections[0];
  size_t depthOfStyles = SIZE_MAX;
  while (const Token* token = tokens.NextInside(start.depth)) {
    if (tokens.Depth() < depthOfStyles)
      depthOfStyles = token->Is(Word::kStyleSheet) ? tokens.Depth() : SIZE_MAX;
    if (token->kind == Token::Kind::kBytes && depthOfStyles != SIZE_MAX)
      if (const int32_t heading = flt::HeadingOf(token->text)) survey.outlineNumbers.insert(heading - 1);
    if (token->Is(Word::kOutlineLevel)) survey.outlineNumbers.insert(token->number);
    if (token->Is(Word::kSection)) section = &survey.sections[token->offset];
    section->hasHeader |= token->Is(Word::kHeader);
    section->hasFooter |= token->Is(Word::kFooter);
  }
  tokens.GoBack(start);
  return survey;
}

}  // namespace rtf::reading
