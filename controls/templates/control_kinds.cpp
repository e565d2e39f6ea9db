/*
 * Holds a table with the ID range, limit and initial properties of each kind of control, and finds
 * the kind of an existing control in it. `AllKinds` exposes the table, which `GetKindInfo` indexes
 * by the value of a `Kind`, while `FindKind` searches it by class and ID.
 */
#include "controls/templates/control_kinds.h"

namespace templates {
namespace {

constexpr uint32_t kPush = 0x50030000, kDefaultPush = 0x50030001, kCheck = 0x50030003, kText = 0x50020000;

// The rows must stay in the order of `Kind`, or `GetKindInfo` returns the wrong one. Rows with the
// class of buttons or static texts need separate ID ranges, because `FindKind` takes the first
// match. Controls of the kinds with `kNoId` all share this ID.
constexpr KindInfo kKinds[] = {
    {Kind::kOk, kButtonClass, kOkButton, kOkButton, 1, 60, 13, kDefaultPush, "OK"},
    {Kind::kCancel, kButtonClass, kCancelButton, kCancelButton, 1, 60, 13, kPush, "Cancel"},
    {Kind::kHelp, kButtonClass, 10, kLastHelpButton, 1, 60, 13, kPush, "&Help"},
    {Kind::kApply, kButtonClass, kApplyButton, kApplyButton, 1, 60, 13, kPush, "&Apply To All"},
    {Kind::kInsert, kButtonClass, kInsertButton, kInsertButton, kMaxItems, 60, 13, kPush, "&Insert"},
    {Kind::kEdit, kEditClass, kFirstField, kLastField, 32, 202, 13, 0x500301C4, ""},
    {Kind::kGroupBox, kButtonClass, kNoId, kNoId, kMaxItems, 175, 95, 0x50020007, "&Group"},
    {Kind::kStaticText, kStaticClass, kNoId, kNoId, kMaxItems, 75, 10, kText, "&Static Text"},
    {Kind::kList, kListClass, 197, 197, 1, 100, 100, 0x50A31103, ""},
    {Kind::kListTitle, kStaticClass, kListTitle, kListTitle, 1, 75, 10, kText, "ListBox Title"},
    {Kind::kResultsText, kStaticClass, kResultsText, kResultsText, 1, 75, 10, kText, "Results Text"},
    {Kind::kPrevious, kButtonClass, kPreviousButton, kPreviousButton, 1, 30, 14, kPush, "&P"},
    {Kind::kNext, kButtonClass, kNextButton, kNextButton, 1, 30, 14, kPush, "&N"},
    {Kind::kResultsMap, kStaticClass, kResultsMap, kResultsMap, 1, 174, 96, 0x50020008, ""},
    {Kind::kCheckedBranches, kButtonClass, kCheckedBranchesBox, kCheckedBranchesBox, 1, 75, 11, kCheck,
     "&Checked Branches"},
    {Kind::kAnimation, kAnimationClass, kAnimation, kAnimation, 1, 32, 32, 0x50020002, ""},
    {Kind::kCheckButton, kButtonClass, 200, kLastCheckBox, 21, 75, 11, kCheck, "&Check Button"},
    {Kind::kRadioButton, kButtonClass, kFirstRadioButton, kLastRadioButton, 33, 75, 11, 0x50010009,
     "&Radio Button"},
};

}  // namespace

std::span<const KindInfo> AllKinds() {
  return kKinds;
}

std::optional<Kind> FindKind(const CDlgItem& item) {
  // The other classes belong to a single kind each, so their controls are recognized with any ID.
  // A button with the ID 199 is in none of the ranges and has no kind.
  const bool needsId = item.className == kButtonClass || item.className == kStaticClass;
  for (const KindInfo& info : kKinds)
    if (info.className == item.className && (!needsId || (item.id >= info.firstId && item.id <= info.lastId)))
      return info.kind;
  return {};
}

}  // namespace templates
