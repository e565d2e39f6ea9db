// Lists and their running numbers. A paragraph names an override, which names a list and may replace the
// start or the whole of some of its levels.
//
//   lists       count | 28 bytes each: identifier, ..., "one level only" at 26 | the levels of all
//   overrides   count | 16 bytes each: identifier of the list, ..., count of changes at 12 |
//               for each: 4 bytes, and for each change: start, level and flags, maybe a level
//   level       start, format, flags, places of the numbers in the text, what follows, ..., the sizes of two
//               lists of modifiers | those | the text, in which a level's number stands for its counter
#pragma once

#include "filters/word/word97/document.h"

namespace word::modern {

class Lists {
 public:
  static constexpr size_t kLevelCount = 9;
  enum Follower : uint8_t { kTabFollows, kBlankFollows, kNothingFollows };

  struct Level {
    int32_t start = 0;
    uint8_t format = 0, follower = kTabFollows;
    bool isLegal = false;               // all numbers in its text are digits
    uint8_t restartedBy = kLevelCount;  // the levels before this one
    std::string_view places, paragraph, characters, text;
  };
  struct Number {
    const Level* level;
    std::u16string text;
  };

  explicit Lists(const Document97& document);

  // Counts a paragraph. None when there is no such list or level.
  std::optional<Number> Count(uint16_t ilfo, uint8_t ilvl);

 private:
  struct Counter {
    int32_t start = 0;
    uint32_t count = 0;  // since the last restart
  };
  // Of an override: what it lacks is its list's.
  struct List {
    std::map<size_t, Level> levels;
    std::map<size_t, Counter> counters;
    List* base = nullptr;

    const Level* FindLevel(size_t index) const;
    Counter* FindCounter(size_t index);
  };

  Level TakeLevel(Cursor& in) const;
  void ReadLists(std::string_view bytes);
  void ReadOverrides(std::string_view bytes);
  std::u16string Fill(List& list, const Level& level) const;

  const bool isWide_;
  std::map<uint32_t, List> lists_;
  std::vector<List> overrides_;
};

}  // namespace word::modern
