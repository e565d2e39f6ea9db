// The two-letter words that flat files use for codes and parameters, and the corresponding values. Both the
// reader and the writer use these tables. docs/flat-file.md describes the format.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "filters/flat_file/flat.enu.h"
#include "filters/kit/blocks.h"

namespace flat {

// A comment with a byte that isn't valid in UTF-8. If the text could be mistaken for UTF-8, the writer adds
// this comment, so that readers recognize the encoding as Windows-1252.
constexpr std::string_view kCodePageMark = "<CM>\xA9</CM>";

// A word of two capital letters. It is stored as a number, so that words such as "BD"_w can be used in a
// switch statement.
using CodeWord = uint16_t;
constexpr CodeWord kNoWord = 0;
constexpr CodeWord MakeWord(char first, char second) {
  return static_cast<CodeWord>(first << 8 | second);
}
consteval CodeWord operator""_w(const char* letters, size_t) {
  return MakeWord(letters[0], letters[1]);
}
inline std::string GetLetters(CodeWord word) {
  return {static_cast<char>(word >> 8), static_cast<char>(word)};
}

constexpr bool IsCapital(int c) {
  return c >= 'A' && c <= 'Z';
}
constexpr bool IsLetter(int c) {
  return IsCapital(c) || (c >= 'a' && c <= 'z');
}
constexpr bool IsDigit(int c) {
  return c >= '0' && c <= '9';
}
// Reports whether a name can contain this character without being in quotation marks. Two capital letters are
// a word only if no such character follows them.
constexpr bool IsNameCharacter(int c) {
  return IsLetter(c) || IsDigit(c) || c == ' ' || c == '@' || c == '_' || c == '`' || c >= 192;
}

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

// A word and its value. If a table contains several words for the same value, the writer uses the first one.
struct WordValue {
  CodeWord word;
  uint32_t value;
};
template <size_t kCount>
constexpr std::optional<uint32_t> FindValue(const WordValue (&table)[kCount], CodeWord word) {
  for (const WordValue& meaning : table)
    if (meaning.word == word) return meaning.value;
  return std::nullopt;
}
template <size_t kCount>
constexpr CodeWord FindWord(const WordValue (&table)[kCount], uint32_t value) {
  for (const WordValue& meaning : table)
    if (meaning.value == value) return meaning.word;
  return kNoWord;
}

// clang-format off
struct Attribute {
  CodeWord word;
  uint32_t bit;
  uint8_t tagTAVCHARA::*member;
};
constexpr Attribute kAttributes[] = {
    {"BD"_w, TAVCHAR_BOLD, &tagTAVCHARA::bold},           {"IT"_w, TAVCHAR_ITALIC, &tagTAVCHARA::italic},
    {"UN"_w, TAVCHAR_UNDERLINE, &tagTAVCHARA::underline}, {"SO"_w, TAVCHAR_STRIKEOUT, &tagTAVCHARA::strikeout},
    {"HD"_w, TAVCHAR_HIDDEN, &tagTAVCHARA::hidden},       {"CD"_w, TAVCHAR_ATTRIBUTE6, &tagTAVCHARA::attribute6},
    {"OU"_w, TAVCHAR_OUTLINE, &tagTAVCHARA::outline},     {"SH"_w, TAVCHAR_SHADOW, &tagTAVCHARA::shadow}};

constexpr WordValue kFamilies[] = {{"SR"_w, 1}, {"SN"_w, 2}, {"FX"_w, 3}, {"FP"_w, 3}, {"SC"_w, 4}, {"DV"_w, 5}};
constexpr WordValue kCharSets[] = {{"PC"_w, 2}, {"SY"_w, 3}, {"JP"_w, 128}, {"RU"_w, 204}};
constexpr WordValue kAlignments[] = {{"LF"_w, 0}, {"CN"_w, 1}, {"RT"_w, 2}, {"FL"_w, 3}};
constexpr WordValue kTableAlignments[] = {{"LF"_w, 0}, {"RT"_w, 1}, {"CN"_w, 2}, {"FL"_w, 2}};
constexpr WordValue kCellAlignments[] = {{"TO"_w, 0}, {"TP"_w, 0}, {"BO"_w, 1}, {"BT"_w, 1}, {"CN"_w, 2}};
constexpr WordValue kTabKinds[] = {{"NM"_w, 0}, {"CN"_w, 1}, {"RT"_w, 2}, {"CA"_w, 3}};
constexpr WordValue kTabLeaders[] = {{"NO"_w, 0}, {"DS"_w, 0x10}, {"DO"_w, 0x20}, {"DA"_w, 0x30}, {"UN"_w, 0x40}};
constexpr WordValue kNextKinds[] = {{"NL"_w, FLTNEXT_LEVEL}, {"NP"_w, FLTNEXT_PARA_STYLE}};
constexpr WordValue kFieldTypes[] = {{"TX"_w, 1}, {"IR"_w, 2}, {"FP"_w, 3}, {"DT"_w, 4}, {"TM"_w, 5}};
constexpr WordValue kIndexOptions[] = {{"TF"_w, 0x1},  {"PF"_w, 0x2},  {"TE"_w, 0x4},   {"FP"_w, 0x10}, {"SW"_w, 0x20},
                                     {"PC"_w, 0x40}, {"DT"_w, 0x80}, {"PR"_w, 0x100}, {"TC"_w, 0x800}};
constexpr WordValue kColumnKinds[] = {{"RR"_w, 0}, {"HR"_w, 1}, {"PR"_w, 2}, {"FD"_w, FLTHITLIST_FIELD}};
constexpr WordValue kGenerated[] = {{"GP"_w, 1}, {"GD"_w, 2}, {"GT"_w, 3}, {"GI"_w, 4},
                                  {"GF"_w, 5}, {"GA"_w, 6}, {"GM"_w, 7}, {"GQ"_w, 8}};

// Words that correspond to a single filter code (TF_*).
constexpr WordValue kBreaks[] = {{"HR"_w, TF_END_PARA},   {"CR"_w, TF_END_LINE},       {"PB"_w, TF_PAGE_BREAK},    {"TB"_w, TF_TAB},
                               {"HS"_w, TF_HARD_SPACE}, {"PP"_w, TF_PARA_PROXIMITY}, {"SE"_w, TF_SENT_PROXIMITY}};
constexpr WordValue kMarks[] = {{"JD"_w, TF_JUMPDEST}, {"BK"_w, TF_BOOKMARK}, {"GR"_w, TF_GROUP}};
constexpr WordValue kApplied[] = {{"LV"_w, TF_APPLY_LEVEL}, {"PS"_w, TF_PARA_STYLE}, {"CS"_w, TF_CHAR_STYLE},
                                {"FD"_w, TF_FIELD},       {"PN"_w, TF_PEN}};
constexpr WordValue kNamedLinks[] = {{"PX"_w, TF_NAMED_POPUP_LINK}, {"DL"_w, TF_DATA_LINK},   {"SL"_w, TF_SCRIPT_LINK},
                                   {"ML"_w, TF_COMMAND_LINK},     {"WW"_w, TF_WWW_URL_LINK}};
constexpr WordValue kInformation[] = {{"AS"_w, TF_ABSTRACT}, {"AU"_w, TF_AUTHOR}, {"DQ"_w, TF_DEFAULT_QUERY},
                                    {"RM"_w, TF_REMARK},   {"SU"_w, TF_SUBJECT}};
// The kinds of items that can be renamed or removed. To get the filter code for an item, add its kind to
// TF_RENAME_LEVEL or TF_REMOVE_LEVEL.
constexpr uint32_t kFirstObjectKind = 7, kVersion31ObjectKind = 9, kClassObjectKind = 10;
constexpr WordValue kItemKinds[] = {{"LE"_w, 0}, {"PA"_w, 1}, {"CS"_w, 2}, {"LK"_w, 3}, {"FD"_w, 4}, {"FE"_w, 4}, {"PD"_w, 5},
                                  {"GR"_w, 6}, {"FO"_w, 7}, {"OL"_w, 8}, {"CL"_w, kClassObjectKind}};
// clang-format on

constexpr int32_t kCenterTab = 32766, kRightTab = 32767;
constexpr uint32_t kTextField = 1;
constexpr uint32_t kIndexWords = 0x1, kIndexValue = 0x2, kIndexOutside = 0x4;
constexpr uint32_t kDefaultIndexOptions = kIndexWords | kIndexOutside;
constexpr uint32_t kReconcileAppend = 1;
constexpr char kDataClass[] = "Data", kTemplateClass[] = "Query Template";

// The borders and the shading of a paragraph, table, cell or object. In flat files, all these formats use the
// same words for the sides. In memory, the bits for the sides differ, and VisitBorders finds the right ones.
struct Borders {
  enum Side { kLeft, kTop, kRight, kBottom, kBetweenRows, kBetweenColumns, kSideCount };
  static constexpr WordValue kWords[] = {{"LF"_w, kLeft},        {"TP"_w, kTop},           {"TO"_w, kTop},
                                         {"RT"_w, kRight},       {"BT"_w, kBottom},        {"BO"_w, kBottom},
                                         {"HZ"_w, kBetweenRows}, {"VT"_w, kBetweenColumns}};

  std::optional<tagTAVBORDER> sides[kSideCount];
  std::optional<tagTAVSHADE> shade;
};

// Calls `visit(member, bit, value)` for each border and for the shading. `member` belongs to `format`, `bit`
// is its mask bit, and `value` is the corresponding member of `borders`.
template <class Format, class AnyBorders, class Visit>
void VisitBorders(Format& format, AnyBorders& borders, Visit visit) {
  constexpr bool kIsPara = requires {
    format.tabs;
  };
  visit(format.leftBorder, kIsPara ? +TAVPARA_LEFTBORDER : +TAVTABLE_LEFTBORDER,
        borders.sides[Borders::kLeft]);
  visit(format.topBorder, kIsPara ? +TAVPARA_TOPBORDER : +TAVTABLE_TOPBORDER, borders.sides[Borders::kTop]);
  visit(format.rightBorder, kIsPara ? +TAVPARA_RIGHTBORDER : +TAVTABLE_RIGHTBORDER,
        borders.sides[Borders::kRight]);
  visit(format.bottomBorder, kIsPara ? +TAVPARA_BOTTOMBORDER : +TAVTABLE_BOTTOMBORDER,
        borders.sides[Borders::kBottom]);
  visit(format.shade, kIsPara ? +TAVPARA_SHADE : +TAVTABLE_SHADE, borders.shade);
  if constexpr (requires { format.rowBorder; }) {
    visit(format.rowBorder, +TAVTABLE_ROWBORDER, borders.sides[Borders::kBetweenRows]);
    visit(format.columnBorder, +TAVTABLE_COLUMNBORDER, borders.sides[Borders::kBetweenColumns]);
  }
}

// Returns the borders that a format specifies. Formats without a mask specify all of them.
template <class Format>
Borders GetBorders(const Format& format) {
  Borders borders;
  VisitBorders(format, borders, [&](const auto& member, [[maybe_unused]] uint32_t bit, auto& value) {
    if constexpr (requires { format.mask; }) {
      if (!(format.mask & bit)) return;
    }
    value = member;
  });
  return borders;
}

template <class Format>
void SetBorders(Format& format, const Borders& borders) {
  VisitBorders(format, borders, [&](auto& member, [[maybe_unused]] uint32_t bit, const auto& value) {
    if (!value) return;
    member = *value;
    if constexpr (requires { format.mask; }) format.mask |= bit;
  });
}

// Checks whether the marks for the beginning and end of a heading are at valid positions in the record.
// `BeginHeading` and `EndHeading` return 0, or the ID of the message that describes the error.
class HeadingState {
 public:
  void BeginRecord(bool hasLevel, bool isAnnounced) {
    state_ = !hasLevel ? kNoLevel : isAnnounced ? kAnnounced : kFromStart;
  }
  bool IsAnnounced() const { return state_ == kAnnounced; }
  bool BeginsAtRecordStart() const { return state_ == kFromStart; }
  uint32_t BeginHeading() {
    if (state_ != kAnnounced)
      return state_ == kNoLevel     ? msg::kHeadingNeedsLevel
             : state_ == kFromStart ? msg::kHeadingNotAnnounced
                                    : msg::kHeadingBegunTwice;
    state_ = kBegun;
    return 0;
  }
  uint32_t EndHeading() {
    if (state_ == kNoLevel || state_ == kEnded)
      return state_ == kNoLevel ? msg::kHeadingNeedsLevel : msg::kHeadingEndedTwice;
    state_ = kEnded;
    return 0;
  }

 private:
  enum { kNoLevel, kAnnounced, kFromStart, kBegun, kEnded } state_ = kNoLevel;
};

}  // namespace flat
