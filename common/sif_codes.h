// A table that assigns the codes in record text to tokens, and specifies the form in which a token's
// arguments are stored. The reader and the writer of record text both use this table. Forms that are used by
// a single token are implemented there.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "common/sif_iterator.h"
#include "common/txr.h"

namespace common {

enum class SifForm : uint8_t {
  kNone,  // not in the table
  kPlain,
  kTableMark,  // like kPlain, but only allowed inside a table
  kToggle,     // alternately starts and ends something
  kByte,
  kShort,
  kLong,
  kId,
  kData,
  kBegin,  // an ID; the first argument of the token distinguishes kBegin from kEnd
  kEnd,
  // Forms that are used by a single token
  kTab,
  kHeading,
  kProximity,
  kGroups,
  kSingleGroup,
  kCharStyle,
  kCharFormat,
  kParaFormat,
  kLinkBegin,
  kLinkEnd,
  kNote,
  kPicture,
  kControl,
  kBeginTable,
  kTableFormat,
  kCell,
  kCellFormat,
};

// The kind of a character attribute specifies the attribute, such as bold, and one of the states on, off and
// "not set". The only exception is this kind, which turns on double underlining.
constexpr uint8_t kSifDoubleUnderline = 30;

struct SifCodeInfo {
  uint8_t code;
  uint8_t kind;
  uint8_t token;
  SifForm form;
};

// Returns a row with the form kNone if the code has no token.
const SifCodeInfo& GetInfoForCode(uint8_t code, uint8_t kind);
// Returns the first row of a token. If the token can also mark the end of something, the code for this has
// the next row.
const SifCodeInfo& GetInfoForToken(uint32_t token);

// The types of links that are stored as a number instead of a name.
int GetLinkType(std::string_view name);  // -1 if the type is stored as a name
std::string_view GetLinkName(int type);  // empty if the number is unknown

}  // namespace common
