// Determines what the user is typing at the caret, such as a word or a name, and which element of the query
// contains the caret.
#pragma once

#include "query/localized_keywords.h"

namespace query {

// Separates the headings in a path of headings.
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
  Kind kind = Kind::kNone;  // kind of the innermost element that contains the caret; if this is a level
                            // element and the caret is after its colon, kind of the element around it
  // The name in the element, without quotes. If the caret is in a list of headings, this is the path to the
  // heading at the caret. For kLevel and kHeadings, the path contains the name of the level and the headings,
  // each followed by a separator. For kContents, it contains the headings with separators between them.
  std::string name;

  // The word, keyword, name or heading at the caret, as typed. If there is none, `typed` is empty and `start`
  // is the position of the caret.
  size_t start = 0;
  std::string_view typed;

  bool inServerText = false, inPhrase = false, inLevel = false;
  bool followsWord = false;  // nothing is being typed, and the last token before the caret is a word
};

// `scanFlags` are the ScanFlags from scanner.h.
tagQUERYINFO ParseQueryInfo(std::string_view text, size_t caret, uint32_t scanFlags,
                            const LocalizedKeywords& vocabulary);

}  // namespace query
