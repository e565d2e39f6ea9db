// The numbers of the texts that name things in messages.
#pragma once

#include <cstdint>

namespace framework::infobase {

enum KindText : uint32_t {
  kRecordText = 80,
  kLevelText = 81,
  kParaStyleText = 82,
  kCharStyleText = 83,
  kLinkStyleText = 84,
  kFieldText = 85,
  kHighlighterText = 86,
  kGroupText = 87,
  kObjectText = 88,
  kLinkText = 89,
  kTitleText = 90,
  kPopupTitleText = 101,
  kNoteTitleText = 102,
  kEndNoteTitleText = 104,
  kBookmarkText = 107,
  kDestinationText = 108,
  kPropertyText = 109,
};

}  // namespace framework::infobase
