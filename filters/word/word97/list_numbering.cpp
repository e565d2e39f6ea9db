/*
 * Reads the stored lists and overrides once, then turns a paragraph's reference to an override
 * into the text of its number. The constructor must read the lists before the overrides, because
 * overrides keep pointers to the entries of lists_. Count changes the numbers that all overrides
 * of a list share, so it has to be called once for each numbered paragraph, in the order of the
 * text. In documents from LibreOffice, FindRestarts first marks the copied lists, and
 * JoinRestartedList then lets a copy and its original work on the same numbers.
 */
#include "filters/word/word97/list_numbering.h"

#include <utility>

#include "filters/kit/number_formatting.h"
#include "filters/word/conversion/legacy_paragraph_numbering.h"

namespace word::modern {

// A level that the override redefines hides the list's level. Otherwise the list must have it, or
// the result is null, as for level 3 of a list with one level. Requires a list, which Count checks
// first.
const ListNumbering::Level* ListNumbering::Override::FindLevel(size_t levelIndex) const {
  const std::map<size_t, Level>& known = levels.contains(levelIndex) ? levels : list->levels;
  const auto level = known.find(levelIndex);
  return level != known.end() ? &level->second : nullptr;
}

// Doesn't look at the start number inside a redefined level. ReadOverrides copies that number to
// starts if the change is flagged as having a start; without the flag, the list's own start number
// counts.
int32_t ListNumbering::Override::GetStartNumber(size_t levelIndex) const {
  if (const auto own = starts.find(levelIndex); own != starts.end()) return own->second;
  const auto level = list->levels.find(levelIndex);
  return level != list->levels.end() ? level->second.start : 1;
}

ListNumbering::ListNumbering(const ParsedDocument97& document)
    : isWide_(document.isWide), omitsExtraPeriods_(document.isFromLibreOffice) {
  ReadLists(document.GetTableAndRest(kLists));
  ReadOverrides(document.GetTableAndRest(kListOverrides));
  if (document.isFromLibreOffice) FindRestarts(document);
}

// The fields must be read in exactly this order, since the next level begins where this one ends.
// The views in the result point into the bytes of the table, so these must outlive the level.
ListNumbering::Level ListNumbering::ReadLevel(LittleEndianReader& in) const {
  constexpr uint8_t kLegal = 0x4, kGoesOn = 0x8;
  constexpr size_t kMaxText = 510;
  Level level{.start = in.ReadI32(), .format = in.ReadU8()};
  const uint8_t flags = in.ReadU8();
  level.isLegal = flags & kLegal;
  level.numberPositions = in.ReadBytes(kLevelCount);
  level.follower = in.ReadU8();
  // The size for characters is stored before the size for paragraphs, but the modifiers themselves
  // follow in the opposite order.
  const size_t charactersSize = in.Skip(8).ReadU8(), paragraphSize = in.ReadU8();
  // The limit is read even if the flag is missing, to keep the reader in step. Without the flag,
  // restartedBy stays 9, and a paragraph on any higher level restarts this one.
  if (const uint8_t limit = in.ReadU8(); flags & kGoesOn) level.restartedBy = limit;
  level.paragraph = in.Skip(1).ReadBytes(paragraphSize);
  level.characters = in.ReadBytes(charactersSize);
  level.text = ReadString(in, isWide_).substr(0, kMaxText);
  return level;
}

void ListNumbering::ReadLists(std::string_view bytes) {
  // Two readers advance together: one over the array of 28-byte heads, the other over the levels,
  // which are stored after the whole array.
  LittleEndianReader in(bytes);
  for (LittleEndianReader heads(in.ReadBytes(28 * in.ReadU16()));
       !heads.GetRemainingBytes().empty() && !in.HasReadPastEnd();) {
    const uint32_t identifier = heads.ReadU32();
    const size_t count = heads.Skip(22).ReadU16() & 1 ? 1 : kLevelCount;
    List list;
    for (size_t i = 0; i < count; ++i) {
      const std::string_view stored = in.GetRemainingBytes();
      list.levels[i] = ReadLevel(in);
      // Leaves out the first four bytes, the start number, so that a copy that differs just in its
      // start number has the same definition as its original.
      list.definition += SliceAvailable(stored.substr(0, stored.size() - in.GetRemainingBytes().size()), 4);
    }
    // Drops a list that is cut off. If an identifier occurs twice, the first list stays.
    if (!in.HasReadPastEnd()) lists_.emplace(identifier, std::move(list));
  }
}

void ListNumbering::ReadOverrides(std::string_view bytes) {
  constexpr uint32_t kHasStart = 0x10, kHasLevel = 0x20;
  LittleEndianReader in(bytes);
  for (LittleEndianReader heads(in.ReadBytes(uint64_t{16} * in.ReadU32()));
       !heads.GetRemainingBytes().empty() && overrides_.size() < UINT16_MAX;) {
    Override& own = overrides_.emplace_back();
    // An override of an unknown list keeps its place with a null list. Otherwise, the ilfo of all
    // later overrides would be wrong.
    if (const auto list = lists_.find(heads.ReadU32()); list != lists_.end()) own.list = &list->second;
    in.Skip(4);
    for (size_t changes = heads.Skip(8).ReadU32() & 0xFF; changes && !in.HasReadPastEnd(); --changes) {
      int32_t start = in.ReadI32();
      const uint32_t flags = in.ReadU32(), index = flags & 15;
      // A redefined level follows its change directly and must be read to reach the next change.
      // Its start number replaces the one in the change.
      if (flags & kHasLevel) start = (own.levels[index] = ReadLevel(in)).start;
      if (flags & kHasStart) own.starts[index] = start;
    }
  }
}

void ListNumbering::FindRestarts(const ParsedDocument97& document) {
  struct Use {
    size_t paragraphCount = 0;
    uint32_t position = 0;
  };
  std::vector<Use> uses(overrides_.size() + 1);
  for (uint32_t position = 0; position < document.text.Size();) {
    const Paragraph paragraph = document.GetParagraphAt(position);
    if (paragraph.pap.ilfo < uses.size()) {
      ++uses[paragraph.pap.ilfo].paragraphCount;
      uses[paragraph.pap.ilfo].position = position;
    }
    position = paragraph.end;
  }
  uint32_t next = document.text.Size();
  // Goes backwards from the last override while each is used by exactly one paragraph, before that
  // of the next. If overrides 2 and 3 are used once, at 400 and 900, and override 1 five times,
  // the lists of 3 and 2 are marked.
  for (size_t ilfo = overrides_.size(); ilfo > 0; --ilfo) {
    if (uses[ilfo].paragraphCount != 1 || uses[ilfo].position >= next) return;
    next = uses[ilfo].position;
    List* const list = overrides_[ilfo - 1].list;
    if (!list) continue;
    list->isRestart = true;
    families_[list->definition];
  }
}

// Example: a list has counted 1, 2. Its copy takes over these numbers and erases the level, so
// Count begins at the copy's start number, say 1. The next paragraph of the original finds the
// level in restartedLevels, takes the same numbers and gets 2.
void ListNumbering::JoinRestartedList(List& list, size_t levelIndex) {
  const auto found = families_.find(list.definition);
  if (found == families_.end()) return;
  Family& family = found->second;
  if (family.lastNumbers && (list.isRestart || !family.restartedLevels.empty()))
    list.numbers = family.lastNumbers;
  family.lastNumbers = list.numbers;
  std::set<size_t>& levels = family.restartedLevels;
  levels.erase(levels.lower_bound(levelIndex), levels.end());
  if (list.isRestart) {
    list.numbers->erase(levelIndex);
    levels.insert(levelIndex);
  }
}

std::optional<ListNumbering::Number> ListNumbering::Count(uint16_t ilfo, uint8_t ilvl) {
  if (ilfo < 1 || ilfo > overrides_.size() || !overrides_[ilfo - 1].list) return std::nullopt;
  Override& own = overrides_[ilfo - 1];
  const Level* level = own.FindLevel(ilvl);
  if (!level) return std::nullopt;
  JoinRestartedList(*own.list, ilvl);
  Numbers& numbers = *own.list->numbers;
  // The insertion succeeds just once, so an own start number of 5 gives 5 and then 6.
  if (own.starts.contains(ilvl) && own.usedStarts.insert(ilvl).second) numbers.erase(ilvl);
  const auto last = numbers.find(ilvl);
  numbers[ilvl] = last == numbers.end() ? own.GetStartNumber(ilvl)
                                        : static_cast<int32_t>(static_cast<uint32_t>(last->second) + 1);
  // If higher levels were skipped, set them to their start numbers. Lower levels restart.
  for (size_t i = 0; i < ilvl; ++i) numbers.emplace(i, own.GetStartNumber(i));
  // With a restartedBy of 1, a level restarts after a paragraph on level 0, but goes on after one
  // on level 1.
  std::erase_if(numbers, [&](const auto& number) {
    const Level* below = number.first > ilvl ? own.FindLevel(number.first) : nullptr;
    return below && ilvl < below->restartedBy;
  });
  return Number{level, FormatNumber(own, *level)};
}

// Positions count from 1, and the character at such a position is the index of a level. With
// positions 1 and 3 and the characters 0, ".", 1, ".", the numbers 2 and 3 give "2.3.".
std::u16string ListNumbering::FormatNumber(const Override& override, const Level& level) const {
  constexpr uint8_t kTwoDigits = 22;
  std::u16string text;
  std::string_view places = level.numberPositions;
  bool omitsPeriod = false;
  LittleEndianReader in(level.text);
  for (size_t place = 1; !in.GetRemainingBytes().empty(); ++place) {
    const char16_t character = isWide_ ? in.ReadU16() : in.ReadU8();
    if (places.empty() || static_cast<uint8_t>(places[0]) != place) {
      // The exchange clears the flag at the first ordinary character, so a period is dropped just
      // where it directly follows an empty number.
      if (!std::exchange(omitsPeriod, false) || character != '.') text += character;
      continue;
    }
    places.remove_prefix(1);
    const Level* counted = override.FindLevel(character);
    if (!counted) continue;
    const auto last = override.list->numbers->find(character);
    const int32_t value =
        last == override.list->numbers->end() ? override.GetStartNumber(character) : last->second;
    const bool isAsDigits = level.isLegal && counted->format != kTwoDigits;
    const std::string number = FormatListNumber(value, isAsDigits ? uint8_t{flt::kArabic} : counted->format);
    text.append(number.begin(), number.end());
    omitsPeriod = omitsExtraPeriods_ && number.empty();
  }
  return text;
}

}  // namespace word::modern
