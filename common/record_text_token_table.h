// A table of the codes in record text. It specifies the token for each code (common/txr.h), and how the
// arguments of this token are stored. Both the reader and the writer of record text use this table.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "common/record_text_iterator.h"
#include "common/txr.h"

namespace common {

enum class SifForm : uint8_t {
  kNone,  // the code has no token
  kPlain,
  kTableMark,  // like kPlain, but only allowed inside a table
  kToggle,     // the same code marks the start and the end of something
  kByte,
  kShort,
  kLong,
  kId,
  kData,
  kBegin,  // start of a range, such as a field, with its ID; the first argument of the token is 1 at the
           // start and 0 at the end
  kEnd,
  // Each of the following forms is used by only one token. The reader and the writer contain special code for
  // them.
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

// The kind of a character attribute code is usually calculated from the attribute, such as bold, and its
// state, which is on, off or "not set". This kind is an exception: it turns on double underlining.
constexpr uint8_t kSifDoubleUnderline = 30;

struct SifCodeInfo {
  uint8_t code;
  uint8_t kind;
  uint8_t token;
  SifForm form;
};

// Returns the table row for a code. If the code has no token, the row has the form kNone.
const SifCodeInfo& GetInfoForCode(uint8_t code, uint8_t kind);
// Returns the first table row for a token. If the token can mark both the start and the end of something, the
// row for the end comes directly after this one.
const SifCodeInfo& GetInfoForToken(uint32_t token);

// Convert the names of link types to the numbers that are stored instead, and back. Only some types have a
// number.
int GetLinkType(std::string_view name);  // -1 if the type is stored as a name
std::string_view GetLinkName(int type);  // empty if the number is unknown

}  // namespace common
