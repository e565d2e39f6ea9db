// What must be known of a document before its first code is sent.
#pragma once

#include <map>
#include <set>

#include "filters/rtf/reading/tokenizer.h"

namespace rtf::reading {

struct DocumentSurvey {
  struct Section {
    bool hasHeader = false, hasFooter = false;  // not only one for left or first pages
  };

  std::set<int32_t> outlineNumbers;
  std::map<uint64_t, Section> sections;  // by the offset of their start

  Section GetSectionAt(uint64_t offset) const;
};

// Reads the rest of the document, and goes back. The tokens then end where its text does.
DocumentSurvey SurveyDocument(Tokenizer& tokens);

}  // namespace rtf::reading
