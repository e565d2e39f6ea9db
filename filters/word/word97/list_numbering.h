// Lists and their current numbers. Paragraphs don't refer to a list directly, but to an override. An override
// belongs to a list, and can change the start number or the whole definition of some levels. All overrides of
// a list continue the same numbering. If an override has its own start number, the numbering jumps to it
// where the override is first used.
//
// LibreOffice stores the restart of a list in a different way. It puts the first paragraph after the restart
// into a copy of the list, which has another start number. These copies follow all other lists, in the order
// of the text, and each of them contains only one paragraph.
//
//   lists       count | 28 bytes for each list: identifier, ..., "one level only" at 26 | levels of all lists
//   overrides   count | 16 bytes for each: identifier of the list, ..., number of changes at 12 |
//               for each override: 4 bytes, and for each change: start, level and flags, maybe a level
//   level       start, format, flags, positions of the numbers in the text, what follows the number, ...,
//               sizes of two lists of modifiers | these lists |
//               the text, in which the number of a level is a placeholder for that level's current number
#pragma once

#include "filters/word/word97/parsed_document.h"

namespace word::modern {

class ListNumbering {
 public:
  static constexpr size_t kLevelCount = 9;
  enum Follower : uint8_t { kTabFollows, kBlankFollows, kNothingFollows };

  struct Level {
    int32_t start = 0;
    uint8_t format = 0, follower = kTabFollows;
    bool isLegal = false;  // whether all numbers in its text are written in digits
    // The numbers on this level restart after any paragraph on a higher level if the index of that higher
    // level is less than this value.
    uint8_t restartedBy = kLevelCount;
    std::string_view numberPositions, paragraph, characters, text;
  };
  struct Number {
    const Level* level;
    std::u16string text;
  };

  explicit ListNumbering(const ParsedDocument97& document);

  // Continues a list with the next paragraph, and returns the paragraph's number. Returns std::nullopt if
  // there is no such list or level.
  std::optional<Number> Count(uint16_t ilfo, uint8_t ilvl);

 private:
  using Numbers = std::map<size_t, int32_t>;  // last number on each level; no entry after a restart
  struct List {
    std::map<size_t, Level> levels;
    std::string definition;  // the stored levels without their start numbers
    bool isRestart = false;  // whether LibreOffice has copied the list for a restart
    std::shared_ptr<Numbers> numbers = std::make_shared<Numbers>();
  };
  // What lists with the same definition have in common.
  struct Family {
    std::shared_ptr<Numbers> lastNumbers;  // numbers of the list that was used last
    std::set<size_t> restartedLevels;      // levels that were restarted and have not been continued yet
  };
  // Levels and start numbers that aren't overridden here come from the list.
  struct Override {
    List* list = nullptr;
    std::map<size_t, Level> levels;
    std::map<size_t, int32_t> starts;
    std::set<size_t> usedStarts;  // levels whose own start number has already been used

    const Level* FindLevel(size_t levelIndex) const;
    int32_t GetStartNumber(size_t levelIndex) const;
  };

  Level ReadLevel(LittleEndianReader& in) const;
  void ReadLists(std::string_view bytes);
  void ReadOverrides(std::string_view bytes);
  void FindRestarts(const ParsedDocument97& document);
  // Lets a list continue the numbers of the list that has been restarted.
  void JoinRestartedList(List& list, size_t levelIndex);
  std::u16string FormatNumber(const Override& override, const Level& level) const;

  const bool isWide_;
  // LibreOffice omits the period after the number of a level without numbers. Word shows it.
  const bool omitsExtraPeriods_;
  std::map<uint32_t, List> lists_;
  std::vector<Override> overrides_;
  std::map<std::string_view, Family> families_;  // by definition; empty if there are no restarts
};

}  // namespace word::modern
