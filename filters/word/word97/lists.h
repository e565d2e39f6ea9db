// Lists and their running numbers. A paragraph names an override, which names a list and may replace the
// start or the whole of some of its levels. All overrides of a list share its numbers: a start of its own
// sets them where the override is first used.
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
    std::string_view numberPositions, paragraph, characters, text;
  };
  struct Number {
    const Level* level;
    std::u16string text;
  };

  explicit Lists(const Document97& document);

  // Counts a paragraph. None when there is no such list or level.
  std::optional<Number> Count(uint16_t ilfo, uint8_t ilvl);

 private:
  struct List {
    std::map<size_t, Level> levels;
    std::map<size_t, int32_t> numbers;  // the last of each level since it began anew
  };
  // What it lacks is its list's.
  struct Override {
    List* list = nullptr;
    std::map<size_t, Level> levels;
    std::map<size_t, int32_t> starts;
    std::set<size_t> usedStarts;  // the levels whose start has been used

    const Level* FindLevel(size_t index) const;
    int32_t GetStart(size_t index) const;
  };

  Level ReadLevel(Cursor& in) const;
  void ReadLists(std::string_view bytes);
  void ReadOverrides(std::string_view bytes);
  std::u16string FormatNumber(const Override& override, const Level& level) const;

  const bool isWide_;
  std::map<uint32_t, List> lists_;
  std::vector<Override> overrides_;
};

}  // namespace word::modern
