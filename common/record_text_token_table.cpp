/*
 * Maps between tokens, stored codes and the form in which the data of a token is stored. One list
 * of rows feeds two index tables that are built at compile time, one by code and kind and one by
 * token, so both lookups are plain array accesses. The link type names have their own list, in
 * which the position is the type number.
 */
#include "common/record_text_token_table.h"

#include "common/ascii_case.h"

namespace common {
namespace {

// The order matters where a token has several rows, because GetInfoForToken returns the first one.
// WriteSpan needs the begin row of TXR_FIELD and TXR_HIGHLIGHTER, since it adds 1 to the kind for
// the end. Likewise, TXR_GROUP must find kSifGroups, as the kSingleGroup form writes nothing.
constexpr SifCodeInfo kRows[] = {
    {kSifEndTable, 0, TXR_END_TABLE, SifForm::kTableMark},
    {kSifRowBreak, 0, TXR_ROWBRK, SifForm::kTableMark},
    {kSifCellBreak, 0, TXR_COLBRK, SifForm::kTableMark},
    {kSifTab, 0, TXR_TAB, SifForm::kTab},
    {kSifEndParagraph, 0, TXR_END_PARA, SifForm::kPlain},
    {kSifNewLine, 0, TXR_NEW_LINE, SifForm::kPlain},
    {kSifPageBreak, 0, TXR_PAGE_BREAK, SifForm::kPlain},
    {kSifHeading, 0, TXR_CUSTOM_HEADING, SifForm::kHeading},
    {kSifHardSpace, 0, TXR_HARD_SPACE, SifForm::kPlain},
    {kSifParagraphProximity, 0, TXR_PARA_PROXIMITY, SifForm::kProximity},
    {kSifSentenceProximity, 0, TXR_SENT_PROXIMITY, SifForm::kProximity},
    {kSifPieceEnd, 0, TXR_MARK_A, SifForm::kPlain},
    {kSifHit, 0, TXR_SPAN_A, SifForm::kToggle},
    {kSifKeyWords, 0, TXR_SPAN_B, SifForm::kToggle},
    {kSifAttribute, 25, TXR_FLAG_B, SifForm::kPlain},
    {kSifAttribute, 31, TXR_FLAG_C, SifForm::kPlain},
    {kSifAttribute, 32, TXR_MARK_C, SifForm::kPlain},

    {kSifField, 0, TXR_FIELD, SifForm::kBegin},
    {kSifField, 1, TXR_FIELD, SifForm::kEnd},
    {kSifField, 2, TXR_HIGHLIGHTER, SifForm::kBegin},
    {kSifField, 3, TXR_HIGHLIGHTER, SifForm::kEnd},
    {kSifField, 4, TXR_BOOKMARK, SifForm::kId},
    {kSifField, 6, TXR_JUMPDEST, SifForm::kId},

    {kSifCharacter, 0, TXR_CHAR_STYLE, SifForm::kCharStyle},
    {kSifCharacter, 1, TXR_CHARFORMAT, SifForm::kCharFormat},
    {kSifCharacter, 2, TXR_CHARFORMAT, SifForm::kCharFormat},
    {kSifCharacter, 3, TXR_CHARFORMAT, SifForm::kCharFormat},
    {kSifCharacter, 4, TXR_CHARFORMAT, SifForm::kCharFormat},
    {kSifCharacter, 5, TXR_CHARFORMAT, SifForm::kCharFormat},
    {kSifCharacter, 6, TXR_COMMENT, SifForm::kData},

    {kSifParagraph, 0, TXR_PARA_STYLE, SifForm::kId},
    {kSifParagraph, 1, TXR_PARAFORMAT, SifForm::kParaFormat},

    {kSifLink, 1, TXR_LINK, SifForm::kLinkBegin},
    {kSifLink, 0, TXR_LINK, SifForm::kLinkEnd},
    {kSifLink, 2, TXR_NOTE, SifForm::kNote},

    {kSifSpecial, 0, TXR_PICTURE, SifForm::kPicture},
    {kSifSpecial, 1, TXR_GENERATE, SifForm::kByte},
    {kSifSpecial, 2, TXR_CONTROL, SifForm::kControl},
    {kSifSpecial, 3, TXR_SCRIPT, SifForm::kData},
    {kSifSpecial, 'p', TXR_RECORD_ID, SifForm::kId},
    {kSifSpecial, 'q', TXR_VALUE_A, SifForm::kLong},
    {kSifSpecial, 'r', TXR_LEVEL_ID, SifForm::kId},
    {kSifSpecial, 't', TXR_VALUE_B, SifForm::kLong},
    {kSifSpecial, 'u', TXR_SHORT_A, SifForm::kShort},
    {kSifSpecial, 'v', TXR_VALUE_C, SifForm::kLong},
    {kSifSpecial, 'w', TXR_SHORT_B, SifForm::kShort},
    {kSifSpecial, 'x', TXR_DATA_BLOCK, SifForm::kData},

    {kSifTable, 0, TXR_BEGIN_TABLE, SifForm::kBeginTable},
    {kSifTable, 1, TXR_TABLEFORMAT, SifForm::kTableFormat},
    {kSifTable, 2, TXR_CELL, SifForm::kCell},
    {kSifTable, 3, TXR_CELLFORMAT, SifForm::kCellFormat},

    {kSifGroups, 0, TXR_GROUP, SifForm::kGroups},
    {kSifSpecial, 's', TXR_GROUP, SifForm::kSingleGroup},
};
// Returned for unknown codes and tokens. Its form makes WriteToken write nothing.
constexpr SifCodeInfo kNoRow{0, 0, 0, SifForm::kNone};

// A higher kind would land in the places of the next code.
constexpr size_t kKinds = 128;  // all kinds in the table are lower than this

// Holds row numbers plus 1, so that 0 can mean that there is no row. A byte therefore allows for
// 255 rows.
constexpr auto kByCode = [] {
  std::array<uint8_t, 32 * kKinds> places{};
  for (size_t i = std::size(kRows); i-- > 0;) {
    places[kRows[i].code * kKinds + kRows[i].kind] = static_cast<uint8_t>(i + 1);
  }
  return places;
}();

constexpr auto kByToken = [] {
  std::array<uint8_t, TXR_TOKEN_COUNT> places{};
  // Runs backward so that the first row of a token is stored last and wins: TXR_LINK gets the row
  // with kind 1.
  for (size_t i = std::size(kRows); i-- > 0;) places[kRows[i].token] = static_cast<uint8_t>(i + 1);
  return places;
}();

// The index is what Link stores as the type, so moving a name would change the meaning of stored
// links. Add new names at the end.
constexpr std::string_view kLinkNames[] = {"Jump",   "Inter Infobase Jump",   "Query", "Inter Infobase Query",
                                           "Object", "Inter Infobase Object", "Popup", "Program"};

}  // namespace

const SifCodeInfo& GetInfoForCode(uint8_t code, uint8_t kind) {
  if (code >= kSifText || kind >= kKinds) return kNoRow;
  // Kind 5, for example, gives the row with kind 1. Callers that need the actual member must keep
  // their own `kind`.
  if (code == kSifParagraph && kind > 0) kind = 1;  // all members of the paragraph format share one row
  const size_t place = kByCode[code * kKinds + kind];
  return place == 0 ? kNoRow : kRows[place - 1];
}

const SifCodeInfo& GetInfoForToken(uint32_t token) {
  const size_t place = token < TXR_TOKEN_COUNT ? kByToken[token] : 0;
  return place == 0 ? kNoRow : kRows[place - 1];
}

// Ignores ASCII case, so "query" gives 2. For -1, Link stores the name itself.
int GetLinkType(std::string_view name) {
  for (size_t i = 0; i < std::size(kLinkNames); ++i) {
    if (EqualIgnoringAsciiCase(name, kLinkNames[i])) return static_cast<int>(i);
  }
  return -1;
}

// A number outside the list, including the -1 from GetLinkType, gives an empty name.
std::string_view GetLinkName(int type) {
  return type >= 0 && type < static_cast<int>(std::size(kLinkNames)) ? kLinkNames[type] : std::string_view();
}

}  // namespace common
