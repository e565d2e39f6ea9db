// Which stored code stands for which token, and in which form its argument is kept. Reader and writer both
// follow this table; what is not a plain argument they know by its form.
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
  kTableMark,  // plain, and only inside a table
  kToggle,     // each one turns it over
  kByte,
  kShort,
  kLong,
  kId,
  kData,
  kBegin,  // an ID; the token says whether it begins or ends
  kEnd,
  // Forms of one token alone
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

// Kinds of character attributes: for each attribute in turn on, off and not given; the one that is left over.
constexpr uint8_t kSifDoubleUnderline = 30;

struct SifCodeInfo {
  uint8_t code;
  uint8_t kind;
  uint8_t token;
  SifForm form;
};

// Form kNone for what stands for no token.
const SifCodeInfo& GetInfoForCode(uint8_t code, uint8_t kind);
// The first of a token's rows; the one that ends what it begins follows it.
const SifCodeInfo& GetInfoForToken(uint32_t token);

// Types of links that are stored as a number.
int GetLinkType(std::string_view name);  // -1 when it is none of them
std::string_view GetLinkName(int type);  // empty when it is none of them

}  // namespace common
