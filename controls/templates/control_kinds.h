// The controls that a query template can contain. The query dialogs of the controls library use the same IDs.
#pragma once

#include <span>

#include "controls/templates/query_template_file.h"

namespace templates {

enum ControlId : int {
  kOkButton = 1,
  kCancelButton = 2,
  kFirstHelpButton = 9,
  kLastHelpButton = 11,
  kFirstField = 100,
  kLastField = 131,
  kResultsMap = 132,
  kResultsText = 133,
  kListTitle = 134,
  kApplyButton = 159,
  kInfobaseButton = 160,
  kPreviousButton = 161,
  kNextButton = 162,
  kInsertButton = 163,
  kSecondInsertButton = 164,
  kWordList = 186,  // its ID in a dialog; in a template, it may have another ID
  kHitsOnlyBox = 197,
  kCheckedBranchesBox = 198,
  kLastCheckBox = 220,
  kAnimation = 240,
  kFirstRadioButton = 300,
  kLastRadioButton = 332,
  kNoId = 0xFFFF,
};

constexpr bool IsField(int64_t id) {
  return id >= kFirstField && id <= kLastField;
}
constexpr bool IsCheckBox(int64_t id) {
  return id >= kHitsOnlyBox && id <= kLastCheckBox;
}
constexpr bool IsRadioButton(int64_t id) {
  return id >= kFirstRadioButton && id <= kLastRadioButton;
}

constexpr std::string_view kButtonClass = "Button", kStaticClass = "Static", kEditClass = "Edit",
                           kListClass = "BrixaVListBox", kAnimationClass = "SysAnimate32";

enum class Kind {
  kOk,
  kCancel,
  kHelp,
  kApply,
  kInsert,
  kEdit,
  kGroupBox,
  kStaticText,
  kList,
  kListTitle,
  kResultsText,
  kPrevious,
  kNext,
  kResultsMap,
  kCheckedBranches,
  kAnimation,
  kCheckButton,
  kRadioButton,
};

struct KindInfo {
  Kind kind;
  std::string_view className;
  uint16_t firstId, lastId;  // a new control gets a free ID in this range
  uint16_t maxCount;         // in one template
  // Properties of a new control
  int16_t cx, cy;
  uint32_t style;
  std::string_view text;
};

// Returns all kinds in the order of `Kind`. The palette of the template editor has the same order.
std::span<const KindInfo> AllKinds();
inline const KindInfo& GetKindInfo(Kind kind) {
  return AllKinds()[static_cast<size_t>(kind)];
}

// Returns the kind of a control. The class name is case-sensitive. Buttons and static texts of different
// kinds have the same class and are distinguished by their IDs.
std::optional<Kind> FindKind(const CDlgItem& item);

}  // namespace templates
