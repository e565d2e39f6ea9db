// Collects what must be known about a document before its first code is sent.
#pragma once

#include <map>
#include <set>

#include "filters/rtf/reading/current_formats.h"
#include "filters/rtf/reading/tokenizer.h"

namespace rtf::reading {

struct DocumentPrescan {
  struct Section {
    // Headers and footers that are only for left or first pages are ignored.
    bool hasHeader = false, hasFooter = false;
    bool startsPage = true;
  };

  bool hasStyleSheet = false;
  bool hasArabicEndnotes = false;  // By default, endnotes have Roman numerals.
  // The document specifies this width only after the styles, which need it.
  int32_t defaultTabWidth = kDefaultTabWidth;
  std::set<int32_t> outlineNumbers;
  std::map<uint64_t, Section> sections;  // by the position in the file where they begin
  // For each number of a paragraph style, how many paragraphs of the main text have this style and contain
  // text
  std::map<int32_t, size_t> paragraphCounts;

  Section GetSectionAt(uint64_t offset) const;
};

// Reads the rest of the document, and returns to the current position. Also tells the tokenizer where the
// text of the document ends.
DocumentPrescan SurveyDocument(Tokenizer& tokens);

}  // namespace rtf::reading
