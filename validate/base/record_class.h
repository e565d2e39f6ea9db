// The kinds of name that the validator keeps apart.
#pragma once

#include <cstdint>

#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/strings.enu.h"

namespace validate {

enum TFRC : uint32_t {
  // Links into other infobases. These have no entries, and are only switched off.
  kOtherJumps = 0,
  kOtherQueries = 1,
  kOtherObjects = 2,

  kInfobases = 5,  // that links name; each has classes of its own for those three
  kLevels = 6,     // the definitions of a level's style count as references
  kCharStyles = 7,
  kLinkStyles = 8,
  kParaStyles = 9,
  kHighlighters = 10,
  kFields = 11,
  kGroups = 12,
  kBookmarks = 13,
  // Families: their entries are classes of objects, each with a record class of its own.
  kHandlerObjects = 14,
  kOleObjects = 15,
  kVersion31Objects = 16,
  kClassObjects = 17,

  kTemplates = 18,
  kDestinations = 19,
  kPopupStyles = 20,
  kNamedPopups = 21,
  kQueries = 22,
  kEndNotes = 23,
  kPrograms = 24,
  kDataObjects = 25,
  kScripts = 26,
  kCommands = 27,
  kAddresses = 28,
  kFirstAssignedClass = 30,
};

constexpr char kNormalLevel[] = "Normal Level";

// The text that names such an item in messages.
constexpr uint32_t GetKindTextId(TFRC recordClass) {
  switch (recordClass) {
    case kLevels:
      return msg::kLevel;
    case kParaStyles:
      return msg::kParagraphStyle;
    case kCharStyles:
      return msg::kCharacterStyle;
    case kLinkStyles:
      return msg::kLinkStyle;
    case kFields:
      return msg::kField;
    case kHighlighters:
      return msg::kHighlighter;
    case kGroups:
      return msg::kGroup;
    case kNamedPopups:
      return msg::kNamedPopup;
    default:
      return msg::kObject;
  }
}

}  // namespace validate
