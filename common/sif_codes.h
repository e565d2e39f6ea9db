// A table of the codes in record text. It specifies the token for each code (common/txr.h), and how the
// arguments of this token are stored. Both the reader and the writer of record text use this table.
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
  kBegin,  // an ID; the first argument of the token is 1 for kBegin and 0 for kEnd
  kEnd,
  // Forms that are used by a single token. The reader and the writer contain special code for them.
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

// Most kinds of character attributes are calculated from the attribute, such as bold, and its state, which is
// on, off or "not set". This kind is an exception. It turns on double underlining.
constexpr uint8_t kSifDoubleUnderline = 30;

struct SifCodeInfo {
  uint8_t code;
  uint8_t kind;
  uint8_t token;
  SifForm form;
};

// Returns a row with the form kNone if the code has no token.
const SifCodeInfo& GetInfoForCode(uint8_t code, uint8_t kind);
// Returns the first row of a token. If the token can mark the start and the end of something, the row for the
// end comes directly after this one.
const SifCodeInfo& GetInfoForToken(uint32_t token);

// The types of links that are stored as a number instead of a name.
int GetLinkType(std::string_view name);  // -1 if the type is stored as a name
std::string_view GetLinkName(int type);  // empty if the number is unknown

}  // namespace common
