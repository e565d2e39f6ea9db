// The numbers of the editor's texts that are used in more than one place.
#pragma once

#include <cstdint>

namespace document {

enum : uint32_t {
  kNoJoinText = 23,
  kNoEditRightText = 110,
  kNoNoteRightText = 114,
  kEndOfText = 2105,
  kChangedElsewhereText = 2110,
  kSpanTooLargeText = 2112,
  kTableTooLargeText = 2113,
  kWordsGoneText = 2118,
};

}  // namespace document
