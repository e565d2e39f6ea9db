// The categories of names that the validator distinguishes, called record classes.
#pragma once

#include <cstdint>

#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/strings.enu.h"

namespace validate {

enum TFRC : uint32_t {
  // Links into other infobases. These three classes contain no names. They only exist so that users can
  // choose not to check such links.
  kOtherJumps = 0,
  kOtherQueries = 1,
  kOtherObjects = 2,

  // Infobases that links lead to; each has its own record classes for the three kinds of links above.
  kInfobases = 5,
  kLevels = 6,  // for levels, `referenced` counts the definitions of the level's style
  kCharStyles = 7,
  kLinkStyles = 8,
  kParaStyles = 9,
  kHighlighters = 10,
  kFields = 11,
  kGroups = 12,
  kBookmarks = 13,
  // Families of objects. These record classes contain the names of object classes. For each object class,
  // there is another record class with the names of its objects.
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

// Returns the string ID of the word that messages use for the items in this record class, for example
// "Field".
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
