#include "filters/rtf/reading/survey.h"

namespace rtf::reading {

Survey::Section Survey::SectionAt(uint64_t offset) const {
  return std::prev(sections.upper_bound(offset))->second;
}

Survey TakeSurvey(Tokenizer& tokens) {
  const Tokenizer::Place start = tokens.Here();
  Survey survey;
  Survey::Section* section = &survey.sections[0];
  while (const Token* token = tokens.NextInside(start.depth)) {
    if (token->Is(Word::kOutlineLevel)) survey.outlineNumbers.insert(token->number);
    if (token->Is(Word::kSection)) section = &survey.sections[token->offset];
    section->hasHeader |= token->Is(Word::kHeader);
    section->hasFooter |= token->Is(Word::kFooter);
  }
  tokens.GoBack(start);
  return survey;
}

}  // namespace rtf::reading
