#include "engine/reconcile/bookmark_and_highlight_copying.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <utility>

#include "engine/reconcile/document_table_normalization.h"
#include "engine/reconcile/record_text_rewriter.h"

namespace engine {
namespace {

// Values of tagTAVCHARA::charSet. Some imports don't set the character set of a font, so these two values are
// treated as equal.
constexpr uint8_t kUnknownCharSet = 0, kAnsiCharSet = 1;

enum class MarkKinds { kInvisible, kAll };

struct Mark {
  uint32_t token;
  STAVID id;                       // none for a note
  size_t position;                 // number of characters before the mark
  bool isStart = false;            // whether a highlight starts or ends here
  std::optional<StoredLink> note;  // the content of a note

  friend bool operator==(const Mark&, const Mark&) = default;
};

bool IsVisible(const Mark& mark) {
  return mark.token == TXR_HIGHLIGHTER || mark.token == TXR_NOTE;
}

// Returns nothing if the token isn't a mark of these kinds. Groups and links are treated separately.
std::optional<Mark> ReadMark(uint32_t token, uintptr_t a, uintptr_t b, size_t position, MarkKinds kinds) {
  if (token == TXR_BOOKMARK || token == TXR_JUMPDEST)
    return Mark{token, *reinterpret_cast<const STAVID*>(a), position};
  if (kinds == MarkKinds::kInvisible) return {};
  if (token == TXR_HIGHLIGHTER) return Mark{token, *reinterpret_cast<const STAVID*>(b), position, a != 0};
  if (token == TXR_NOTE)
    return Mark{token, {}, position, false, StoredLink(*reinterpret_cast<const tagTAVLINKA*>(a), nullptr)};
  return {};
}

void WriteMark(const Mark& mark, RecordTextRewriter& copy) {
  const auto id = reinterpret_cast<uintptr_t>(&mark.id);
  if (mark.token == TXR_HIGHLIGHTER) {
    copy.SetFormatFromToken(mark.token, mark.isStart, id);
  } else if (mark.note) {
    const tagTAVLINKA note = mark.note->Get();
    copy.Write(mark.token, reinterpret_cast<uintptr_t>(&note));
  } else {
    copy.Write(mark.token, id);
  }
}

// Returns the characters that a token represents in the text. Positions are measured in these characters.
std::string GetCharacters(uint32_t token, uintptr_t a, uintptr_t b) {
  switch (token) {
    case TXR_TEXT:
      return {reinterpret_cast<const char*>(a), b};
    case TXR_TAB:
      return std::string(a, '\t');
    case TXR_NEW_LINE:
    case TXR_END_PARA:
    case TXR_COLBRK:
    case TXR_ROWBRK:
    case TXR_END_TABLE:
    case TXR_HARD_SPACE:
    case TXR_PICTURE:
    case TXR_GENERATE:
      return std::string(1, static_cast<char>(token));
    default:
      return {};
  }
}

bool EndsLine(uint32_t token) {
  return token == TXR_END_PARA || token == TXR_NEW_LINE || token == TXR_COLBRK || token == TXR_ROWBRK ||
         token == TXR_END_TABLE;
}

// Reports whether a sequence of letters and digits can be part of an item number, such as "12", "b" or "iv".
// Longer numbers are usually years or amounts.
bool IsCounter(std::string_view word) {
  constexpr std::string_view kDigits = "0123456789", kRoman = "ivxl", kCapitalRoman = "IVXL";
  constexpr size_t kMaxDigits = 3;
  if (word.find_first_not_of(kDigits) == word.npos) return word.size() <= kMaxDigits;
  return word.find_first_not_of(word[0]) == word.npos || word.find_first_not_of(kRoman) == word.npos ||
         word.find_first_not_of(kCapitalRoman) == word.npos;
}

// Replaces the counters in an item number, so that "Step 9:" and "Step 10:" become equal.
std::string HideCounters(std::string_view itemNumber) {
  constexpr char kCounter = '#';
  std::string hidden;
  while (!itemNumber.empty()) {
    const auto end = std::ranges::find_if_not(itemNumber, [](uint8_t c) { return isalnum(c) || c >= 0x80; });
    const std::string_view word(itemNumber.begin(), end);
    if (!word.empty()) hidden += IsCounter(word) ? std::string(1, kCounter) : std::string(word);
    itemNumber.remove_prefix(word.size());
    if (itemNumber.empty()) break;
    hidden += itemNumber[0];
    itemNumber.remove_prefix(1);
  }
  return hidden;
}

// A paragraph, a line in a paragraph, or a line in a table cell
struct Line {
  size_t begin;
  size_t wordsBegin = 0;  // position after the item number, which is the text before the first tab
  std::string words;      // its characters, without the counters in the item number
};

// Splits a text into its marks and `rest`. If two texts differ only in their marks, `rest` is the same.
struct MarkedText {
  MarkedText(common::Bytes text, MarkKinds kinds) {
    RecordTextRewriter copy;
    // The heading text can begin before or after the style of its paragraph, depending on whether the record
    // was typed or imported. Its start and end are therefore written directly before the next character.
    std::vector<uintptr_t> headingTokens;
    const auto writeHeadingTokens = [&] {
      for (const uintptr_t isStart : std::exchange(headingTokens, {}))
        copy.Write(TXR_CUSTOM_HEADING, isStart);
    };
    ForEachToken(NormalizeTables(text), [&](uint32_t token, uintptr_t a, uintptr_t b) {
      const auto* id = reinterpret_cast<const STAVID*>(a);
      if (token == TXR_CUSTOM_HEADING) {
        headingTokens.push_back(a);
      } else if (token == TXR_GROUP) {
        groups.insert(groups.end(), id, id + b);
      } else if (auto mark = ReadMark(token, a, b, characters.size(), kinds)) {
        marks.push_back(std::move(*mark));
      } else if (token == TXR_CHARFORMAT) {
        tagTAVCHARA format = *reinterpret_cast<const tagTAVCHARA*>(a);
        if (format.charSet == kUnknownCharSet) format.charSet = kAnsiCharSet;
        copy.SetFormatFromToken(token, reinterpret_cast<uintptr_t>(&format), 0);
      } else if (copy.SetFormatFromToken(token, a, b)) {
        if (token != TXR_LINK || !a) return;
        StoredLink link(*reinterpret_cast<const tagTAVLINKA*>(a), reinterpret_cast<const STAVID*>(b));
        links.push_back(link);
        link.type.clear();
        link.data = {static_cast<uint8_t>(links.size())};  // otherwise, adjacent links would be joined
        copy.SetLink(std::move(link));
      } else {
        const std::string more = GetCharacters(token, a, b);
        if (!more.empty()) writeHeadingTokens();
        if (more.empty())
          copy.Write(token, a, b);
        else
          copy.WriteWithFormats(token, a, b);
        if (token == TXR_PICTURE) pictures.push_back(*id);
        if (token == TXR_TAB) EndItemNumber();
        if (!EndsLine(token)) lines.back().words += more;
        characters += more;
        if (EndsLine(token)) lines.push_back({characters.size(), characters.size()});
      }
    });
    writeHeadingTokens();
    EndHighlights();
    rest = copy.FinishText();
  }

  std::vector<Mark> GetVisibleMarks() const {
    std::vector<Mark> visible;
    std::ranges::copy_if(marks, std::back_inserter(visible), IsVisible);
    return visible;
  }

  // Returns `rest` without the counters in item numbers.
  std::vector<uint8_t> GetRestWithoutCounters() const {
    RecordTextRewriter copy;
    size_t at = 0;  // number of characters that have been written
    ForEachToken(rest, [&](uint32_t token, uintptr_t a, uintptr_t b) {
      if (copy.SetFormatFromToken(token, a, b)) return;
      std::string text = GetCharacters(token, a, b);
      const size_t count = text.size();
      if (count == 0) return copy.Write(token, a, b);
      if (token == TXR_TEXT) {
        const Line& line = std::ranges::upper_bound(lines, at, {}, &Line::begin)[-1];
        const size_t numberLength = std::min(std::max(line.wordsBegin, at) - at, count);
        text.replace(0, numberLength, HideCounters(std::string_view(text).substr(0, numberLength)));
        copy.WriteWithFormats(token, reinterpret_cast<uintptr_t>(text.data()), text.size());
      } else {
        copy.WriteWithFormats(token, a, b);
      }
      at += count;
    });
    return copy.FinishText();
  }

  std::string characters;
  std::vector<Line> lines{Line{0}};
  std::vector<Mark> marks;
  std::vector<STAVID> groups, pictures;
  std::vector<StoredLink> links;
  std::vector<uint8_t> rest;

 private:
  // Adds the ends of highlights that continue up to the end of the text. The text doesn't contain them.
  void EndHighlights() {
    std::vector<STAVID> open;
    for (const Mark& mark : marks) {
      if (mark.token != TXR_HIGHLIGHTER) continue;
      std::erase(open, mark.id);
      if (mark.isStart) open.push_back(mark.id);
    }
    for (const STAVID& id : open) marks.push_back({TXR_HIGHLIGHTER, id, characters.size()});
  }
  void EndItemNumber() {
    constexpr size_t kMaxLength = 20;  // longer texts are unlikely to be item numbers
    Line& line = lines.back();
    const bool isFirstTab = line.wordsBegin == line.begin;
    if (!isFirstTab || line.words.empty() || line.words.size() > kMaxLength) return;
    line.wordsBegin = characters.size();
    line.words = HideCounters(line.words);
  }
};

template <class Thing>
std::vector<Thing> Subtract(std::vector<Thing> things, const std::vector<Thing>& others) {
  std::erase_if(things, [&](const Thing& thing) { return std::ranges::count(others, thing) != 0; });
  return things;
}

// Converts positions in one text to positions in another. Lines at the beginning and at the end that have the
// same words in both texts are the same lines, even if they have different item numbers. The lines between
// them count as changed. A position in a changed line is moved to the nearest changed line with the same
// words. If there is none, everything between the common beginning and the common end of both texts counts as
// replaced.
class PositionMap {
 public:
  enum class Part { kBeginning, kChanged, kEnd };

  PositionMap(const MarkedText& source, const MarkedText& target) : source_(source), target_(target) {
    const std::vector<Line>&from = source.lines, &to = target.lines;
    const size_t fewer = std::min(from.size(), to.size());
    while (sameLines_ < fewer && from[sameLines_].words == to[sameLines_].words) ++sameLines_;
    while (sameLinesAtEnd_ < fewer - sameLines_ &&
           from[from.size() - sameLinesAtEnd_ - 1].words == to[to.size() - sameLinesAtEnd_ - 1].words)
      ++sameLinesAtEnd_;
  }

  bool AreWordsSame() const {
    return source_.lines.size() == target_.lines.size() && sameLines_ == source_.lines.size();
  }
  Part GetPart(const Mark& mark) const { return GetPart(FindLine(GetCharacter(mark))); }
  size_t operator()(const Mark& mark) const {
    const size_t character = GetCharacter(mark), index = FindLine(character);
    const std::optional<size_t> sameLine = FindSameLine(index);
    if (!sameLine) return MapChanged(mark.position);
    const Line &from = source_.lines[index], &to = target_.lines[*sameLine];
    const size_t moved = character < from.wordsBegin
                             ? std::min(to.begin + character - from.begin, to.wordsBegin)
                             : to.wordsBegin + character - from.wordsBegin;
    return std::min(moved + mark.position - character, target_.characters.size());
  }

 private:
  // Returns the character to which the mark belongs. This is the character after the mark, or the last one in
  // a highlight.
  static size_t GetCharacter(const Mark& mark) {
    const bool endsHighlight = mark.token == TXR_HIGHLIGHTER && !mark.isStart;
    return endsHighlight && mark.position > 0 ? mark.position - 1 : mark.position;
  }
  size_t FindLine(size_t character) const {
    const auto next = std::ranges::upper_bound(source_.lines, character, {}, &Line::begin);
    return static_cast<size_t>(next - source_.lines.begin()) - 1;
  }
  Part GetPart(size_t line) const {
    return line < sameLines_                                ? Part::kBeginning
           : line + sameLinesAtEnd_ >= source_.lines.size() ? Part::kEnd
                                                            : Part::kChanged;
  }
  // Returns the line in the target that corresponds to a line in the source.
  std::optional<size_t> FindSameLine(size_t index) const {
    const Part part = GetPart(index);
    if (part == Part::kBeginning) return index;
    if (part == Part::kEnd) return index + target_.lines.size() - source_.lines.size();
    std::optional<size_t> nearest;
    const auto distance = [index](size_t line) { return line > index ? line - index : index - line; };
    for (size_t line = sameLines_; line < target_.lines.size() - sameLinesAtEnd_; ++line)
      if (target_.lines[line].words == source_.lines[index].words && !target_.lines[line].words.empty() &&
          (!nearest || distance(line) < distance(*nearest)))
        nearest = line;
    return nearest;
  }
  size_t MapChanged(size_t position) const {
    const std::string &from = source_.characters, &to = target_.characters;
    const size_t shorter = std::min(from.size(), to.size());
    size_t same = 0, sameEnd = 0;
    while (same < shorter && from[same] == to[same]) ++same;
    while (sameEnd < shorter - same && from[from.size() - sameEnd - 1] == to[to.size() - sameEnd - 1])
      ++sameEnd;
    if (position <= same) return position;
    return position + sameEnd >= from.size() ? to.size() - (from.size() - position) : same;
  }

  const MarkedText &source_, &target_;
  size_t sameLines_ = 0, sameLinesAtEnd_ = 0;
};

// Finds the link in the master's new text that corresponds to a link in its old text.
class LinkMap {
 public:
  LinkMap(std::vector<StoredLink> old, std::vector<StoredLink> now)
      : old_(std::move(old)), now_(std::move(now)), isUsed_(old_.size()) {}

  // Returns null if the link was added by the reader. One of the master's two texts may have more links than
  // the other, because it ends with links that contain no characters. These additional links are ignored.
  const StoredLink* Find(const StoredLink& link) {
    const StoredLink* found = nullptr;
    for (size_t i = 0; i < std::min(old_.size(), now_.size()); ++i) {
      if (old_[i].type != link.type || old_[i].data != link.data) continue;
      found = &now_[i];
      if (!isUsed_[i]) {
        isUsed_[i] = true;
        break;
      }
    }
    return found;
  }

 private:
  const std::vector<StoredLink> old_, now_;
  std::vector<bool> isUsed_;
};

// Returns a copy of `text` in which the marks have changed in the same way as from `before` to `after`.
std::vector<uint8_t> ChangeMarks(common::Bytes text, const MarkedText& before, const MarkedText& after,
                                 MarkKinds kinds) {
  const MarkedText target(text, kinds);
  const PositionMap position(before, target);
  const std::vector<Mark> removed = Subtract(before.marks, after.marks);
  std::vector<Mark> added = Subtract(after.marks, before.marks);
  for (Mark& mark : added) mark.position = position(mark);
  std::ranges::stable_sort(added, {}, &Mark::position);
  LinkMap links(before.links, after.links);

  RecordTextRewriter copy;
  std::vector<STAVID> groups = Subtract(target.groups, Subtract(before.groups, after.groups));
  for (const STAVID& group : Subtract(after.groups, before.groups))
    if (!std::ranges::count(groups, group)) groups.push_back(group);
  if (!groups.empty()) copy.Write(TXR_GROUP, reinterpret_cast<uintptr_t>(groups.data()), groups.size());

  size_t at = 0;  // number of characters that have been written
  auto next = added.begin();
  const auto writeMarks = [&](size_t before) {
    for (; next != added.end() && next->position < before; ++next) WriteMark(*next, copy);
  };
  ForEachToken(text, [&](uint32_t token, uintptr_t a, uintptr_t b) {
    if (token == TXR_GROUP) return;
    if (const auto mark = ReadMark(token, a, b, at, kinds)) {
      const auto isSame = [&](const Mark& other) {
        return IsVisible(*mark) ? other == *mark : other.token == token && other.id == mark->id;
      };
      if (std::ranges::none_of(removed, isSame)) WriteMark(*mark, copy);
      return;
    }
    if (copy.SetFormatFromToken(token, a, b)) {
      if (token != TXR_LINK || !a) return;
      StoredLink link(*reinterpret_cast<const tagTAVLINKA*>(a), reinterpret_cast<const STAVID*>(b));
      if (const StoredLink* newer = links.Find(link)) {
        link.type = newer->type;
        link.data = newer->data;
      }
      copy.SetLink(std::move(link));
      return;
    }
    const size_t count = GetCharacters(token, a, b).size();
    if (count == 0) return copy.Write(token, a, b);
    for (size_t done = 0; done < count;) {
      writeMarks(at + 1);
      const size_t end = next == added.end() ? count : std::min(count, next->position - at + done);
      const size_t length = end - done;
      if (token == TXR_TEXT)
        copy.WriteWithFormats(token, a + done, length);
      else if (token == TXR_TAB)
        copy.WriteWithFormats(token, length);
      else
        copy.WriteWithFormats(token, a, b);
      at += length;
      done = end;
    }
  });
  writeMarks(SIZE_MAX);
  return copy.FinishText();
}

// Reports whether the lines to which the reader's notes and highlights refer still have the same words in the
// master's new text.
bool CanMoveVisibleMarks(const MarkedText& before, const MarkedText& shadow, const MarkedText& after) {
  if (before.pictures != after.pictures) return false;
  const PositionMap position(before, after);
  std::vector<Mark> masterMarks = before.GetVisibleMarks();
  for (Mark& mark : masterMarks) mark.position = position(mark);
  if (masterMarks != after.GetVisibleMarks()) return false;
  if (position.AreWordsSame()) return true;
  if (!masterMarks.empty()) return false;
  // A highlight must not span changed lines, because it would then include the new words.
  std::map<STAVID, PositionMap::Part> open;
  for (const Mark& mark : shadow.GetVisibleMarks()) {
    const PositionMap::Part part = position.GetPart(mark);
    if (part == PositionMap::Part::kChanged) return false;
    if (mark.token == TXR_HIGHLIGHTER && mark.isStart) open[mark.id] = part;
    if (mark.token == TXR_HIGHLIGHTER && !mark.isStart && open[mark.id] != part) return false;
  }
  return true;
}

}  // namespace

std::optional<std::vector<uint8_t>> ReplaceMasterMarks(common::Bytes shadowText, common::Bytes oldMasterText,
                                                       common::Bytes newMasterText) {
  constexpr MarkKinds kKinds = MarkKinds::kInvisible;
  const MarkedText before(oldMasterText, kKinds), after(newMasterText, kKinds);
  if (before.rest != after.rest) return {};
  return ChangeMarks(shadowText, before, after, kKinds);
}

std::optional<std::vector<uint8_t>> CopyReaderMarks(common::Bytes shadowText, common::Bytes oldMasterText,
                                                    common::Bytes newMasterText) {
  constexpr MarkKinds kKinds = MarkKinds::kAll;
  const MarkedText before(oldMasterText, kKinds), shadow(shadowText, kKinds), after(newMasterText, kKinds);
  if (before.rest != shadow.rest) return {};
  if (before.GetVisibleMarks() != shadow.GetVisibleMarks() && !CanMoveVisibleMarks(before, shadow, after))
    return {};
  return ChangeMarks(newMasterText, before, shadow, kKinds);
}

std::optional<std::vector<uint8_t>> AddReaderMarks(common::Bytes shadowText, common::Bytes masterText,
                                                   bool mayHaveOtherItemNumbers) {
  constexpr MarkKinds kKinds = MarkKinds::kAll;
  MarkedText shadow(shadowText, kKinds);
  const MarkedText master(masterText, kKinds);
  const bool hasOtherItemNumbers = master.rest != shadow.rest;
  if (hasOtherItemNumbers &&
      (!mayHaveOtherItemNumbers || master.GetRestWithoutCounters() != shadow.GetRestWithoutCounters()))
    return {};
  if (master.pictures != shadow.pictures) return {};
  const PositionMap position(shadow, master);
  for (Mark& mark : shadow.marks) mark.position = position(mark);
  if (!Subtract(master.GetVisibleMarks(), shadow.GetVisibleMarks()).empty()) return {};
  const std::vector<Mark> marks = Subtract(shadow.marks, master.marks);
  const std::vector<STAVID> groups = Subtract(shadow.groups, master.groups);
  // If the reader hasn't marked anything, the shadow contains this text because the reader has changed the
  // number.
  if (hasOtherItemNumbers && marks.empty() && groups.empty()) return {};
  MarkedText combined = master;
  combined.marks.insert(combined.marks.end(), marks.begin(), marks.end());
  combined.groups.insert(combined.groups.end(), groups.begin(), groups.end());
  return ChangeMarks(masterText, master, combined, kKinds);
}

}  // namespace engine
