// What is being typed at a place in a query, and in which element.
#pragma once

#include "query/vocabulary.h"

namespace query {

// Between the parts of a path of headings.
constexpr char kPathSeparator = '\1';

struct tagQUERYINFO {
  enum class State { kNothing, kWord, kKeyword, kName, kHeading };
  enum class Kind {
    kNone,
    kLevel,
    kHeadings,
    kContents,
    kPartition,
    kField,
    kHighlighter,
    kNote,
    kPopup,
    kGroup
  };

  State state = State::kNothing;
  Kind kind = Kind::kNone;  // the contents of a level have the kind of what is around it
  // The element's plain name. In a list of headings the path to the one at the caret: for a level its name,
  // with a separator behind it and behind each heading; for Contents the headings, with one between two.
  std::string name;

  // The word, keyword, name or heading at the caret, as typed. Without one it is empty and starts at the
  // caret.
  size_t start = 0;
  std::string_view typed;

  bool inServerText = false, inPhrase = false, inLevel = false;
  bool followsWord = false;  // nothing is typed, and the last token before the caret is a word
};

// `scanFlags` are those of query/scanner.h.
tagQUERYINFO ParseQueryInfo(std::string_view text, size_t caret, uint32_t scanFlags,
                            const Vocabulary& vocabulary);

}  // namespace query
