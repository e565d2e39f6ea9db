/*
 * Reads lists and overrides in the constructor and then counts paragraphs, giving each its number
 * as text. The lists come first, because an override points to its list inside lists_. Overrides
 * of the same list share its numbers, so Count depends on all earlier calls and must follow the
 * order of the text.
 */
#include "filters/word/word97/lists.h"

#include "filters/kit/number_text.h"
#include "filters/word/walk/old_numbers.h"

namespace word::modern {

// Falls back to the list for a level that the override doesn't replace, and returns null if the
// list lacks it too. The list pointer must not be null.
const Lists::Level* Lists::Override::FindLevel(size_t index) const {
  const std::map<size_t, Level>& known = levels.contains(index) ? levels : list->levels;
  const auto level = known.find(index);
  return level != known.end() ? &level->second : nullptr;
}

// Prefers the override's start, then the list's, then 1. The start in a replaced level has an
// effect here only if ReadOverrides has put it into starts.
int32_t Lists::Override::StartOf(size_t index) const {
  if (const auto own = starts.find(index); own != starts.end()) return own->second;
  const auto level = list->levels.find(index);
  return level != list->levels.end() ? level->second.start : 1;
}

Lists::Lists(const Document97& document) : isWide_(document.isWide) {
  ReadLists(document.TableAndRest(kLists));
  ReadOverrides(document.TableAndRest(kListOverrides));
}

Lists::Level Lists::TakeLevel(Cursor& in) const {
  constexpr uint8_t kLegal = 0x4, kGoesOn = 0x8;
  constexpr size_t kLongestText = 510;
  Level level{.start = in.I32(), .format = in.U8()};
  const uint8_t flags = in.U8();
  level.isLegal = flags & kLegal;
  level.places = in.Take(kLevelCount);
  level.follower = in.U8();
  // The two sizes are stored in the opposite order of the modifiers they belong to.
  const size_t charactersSize = in.Skip(8).U8(), paragraphSize = in.U8();
  // The byte is consumed in any case, so that the fields after it are read from the right place.
  if (const uint8_t limit = in.U8(); flags & kGoesOn) level.restartedBy = limit;
  level.paragraph = in.Skip(1).Take(paragraphSize);
  level.characters = in.Take(charactersSize);
  // With two bytes per character, 510 bytes are 255 characters, the highest position that a
  // one-byte place can name.
  level.text = TakeString(in, isWide_).substr(0, kLongestText);
  return level;
}

void Lists::ReadLists(std::string_view bytes) {
  Cursor in(bytes);
  // The heads form one array, and the levels of all lists follow it, hence a second cursor. A head
  // takes 4 + 22 + 2 = 28 bytes.
  for (Cursor heads(in.Take(28 * in.U16())); !heads.Rest().empty() && !in.Overrun();) {
    const uint32_t identifier = heads.U32();
    const size_t count = heads.Skip(22).U16() & 1 ? 1 : kLevelCount;
    List list;
    for (size_t i = 0; i < count; ++i) list.levels[i] = TakeLevel(in);
    if (!in.Overrun()) lists_.emplace(identifier, std::move(list));
  }
}

void Lists::ReadOverrides(std::string_view bytes) {
  constexpr uint32_t kHasStart = 0x10, kHasLevel = 0x20;
  Cursor in(bytes);
  // The count has 32 bits, so the product needs 64. The limit keeps the index of an override
  // within the 16 bits of ilfo.
  for (Cursor heads(in.Take(uint64_t{16} * in.U32()));
       !heads.Rest().empty() && overrides_.size() < UINT16_MAX;) {
    Override& own = overrides_.emplace_back();
    // The entry stays even if its list is unknown, because ilfo counts entries.
    if (const auto list = lists_.find(heads.U32()); list != lists_.end()) own.list = &list->second;
    in.Skip(4);
    for (size_t changes = heads.Skip(8).U32() & 0xFF; changes && !in.Overrun(); --changes) {
      int32_t start = in.I32();
      const uint32_t flags = in.U32(), index = flags & 15;
      if (flags & kHasLevel) start = (own.levels[index] = TakeLevel(in)).start;
      if (flags & kHasStart) own.starts[index] = start;
    }
  }
}

// An ilfo of 1 means the first override, and 0 means none. Nothing is counted if the list or level
// is missing.
std::optional<Lists::Number> Lists::Count(uint16_t ilfo, uint8_t ilvl) {
  if (ilfo < 1 || ilfo > overrides_.size() || !overrides_[ilfo - 1].list) return std::nullopt;
  Override& own = overrides_[ilfo - 1];
  const Level* level = own.FindLevel(ilvl);
  if (!level) return std::nullopt;
  std::map<size_t, int32_t>& numbers = own.list->numbers;
  // Erasing the last number makes the next lines use the override's start, but only on the first
  // use of this level.
  if (own.starts.contains(ilvl) && own.begun.insert(ilvl).second) numbers.erase(ilvl);
  const auto last = numbers.find(ilvl);
  // The addition is unsigned because a signed overflow would be undefined behavior.
  numbers[ilvl] = last == numbers.end() ? own.StartOf(ilvl)
                                        : static_cast<int32_t>(static_cast<uint32_t>(last->second) + 1);
  // A level above that was left out has had its first number, and those below begin anew.
  for (size_t i = 0; i < ilvl; ++i) numbers.emplace(i, own.StartOf(i));
  // Level 2 with a limit of 1 begins anew after level 0, but not after level 1.
  std::erase_if(numbers, [&](const auto& number) {
    const Level* below = number.first > ilvl ? own.FindLevel(number.first) : nullptr;
    return below && ilvl < below->restartedBy;
  });
  return Number{level, Fill(own, *level)};
}

// Replaces the characters at the listed places by numbers; such a character is the index of a
// level. For level 1 at 4 below level 0 at 3, the characters 0, ".", 1 with places 1 and 3 give
// "3.4".
std::u16string Lists::Fill(const Override& own, const Level& level) const {
  constexpr uint8_t kTwoDigits = 22;
  std::u16string text;
  std::string_view places = level.places;
  Cursor in(level.text);
  for (size_t place = 1; !in.Rest().empty(); ++place) {
    const char16_t character = isWide_ ? in.U16() : in.U8();
    if (places.empty() || static_cast<uint8_t>(places[0]) != place) {
      text += character;
      continue;
    }
    places.remove_prefix(1);
    const Level* counted = own.FindLevel(character);
    if (!counted) continue;
    const auto last = own.list->numbers.find(character);
    const int32_t value = last == own.list->numbers.end() ? own.StartOf(character) : last->second;
    // A legal level writes the numbers of other levels in digits too, so "IV.2" becomes "4.2".
    // Format 22 is kept as it is.
    const bool isAsDigits = level.isLegal && counted->format != kTwoDigits;
    const std::string number = FormatListNumber(value, isAsDigits ? uint8_t{flt::kArabic} : counted->format);
    text.append(number.begin(), number.end());
  }
  return text;
}

}  // namespace word::modern
