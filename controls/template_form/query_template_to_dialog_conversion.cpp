/*
 * Turns the items of a query template into the description of a dialog, either for querying or for
 * a preview. `ToStoredDialog` converts the items one by one with `ToStoredItem` and drops those
 * without a supported class. For query dialogs, it finally widens the results text, which requires
 * the positions of all other items. `CheckFirstRadioButtons` works on the window that was created
 * from this description.
 */
#include "controls/template_form/query_template_to_dialog_conversion.h"

#include <algorithm>
#include <utility>

#include "common/ascii_case.h"
#include "controls/list_box_and_combo_box.h"
#include "controls/queries.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/window.h"

namespace templates {
namespace {

// The text with the number of hits may be longer in the user's language than in that of the template's
// author. Extends its control into the free space next to it, in the directions that its alignment suggests.
// If the control is still narrower than `kMinWidth`, it is also extended in the other direction. If there
// isn't enough space on either side, the number can move to a second line.
void EnlargeResultsText(desk::StoredDialog& dialog) {
  constexpr int kGap = 4, kMinWidth = 130, kTwoLines = 20;
  constexpr uint32_t kAlignmentBits = 3, kCentered = 1, kRightAligned = 2;
  const auto text = std::ranges::find(dialog.items, int{kResultsText}, &desk::StoredItem::id);
  if (text == dialog.items.end()) return;
  ZRECT& textRect = text->rect;
  // The free space reaches to the nearest item that shares a row with the text. An item that
  // encloses the text, such as a group box, limits it with its own edges.
  int start = 0, end = dialog.size.width;
  for (const desk::StoredItem& item : dialog.items) {
    const ZRECT& other = item.rect;
    if (other.bottom <= textRect.top || other.top >= textRect.bottom) continue;
    if (other.right <= textRect.left) start = std::max(start, other.right);
    if (other.right > textRect.left && other.left < textRect.left) start = std::max(start, other.left);
    if (other.left >= textRect.right) end = std::min(end, other.left);
    if (other.left < textRect.right && other.right > textRect.right) end = std::min(end, other.right);
  }
  const int before = std::max(0, textRect.left - start - kGap),
            after = std::max(0, end - kGap - textRect.right);
  const uint32_t alignment = text->style & kAlignmentBits;
  // Centered text grows equally on both sides, so the side with less space sets the limit.
  int left = alignment == kCentered ? std::min(before, after) : alignment == kRightAligned ? before : 0;
  int right = alignment == kCentered ? left : alignment == kRightAligned ? 0 : after;
  const auto getMissingWidth = [&] { return std::max(0, kMinWidth - textRect.Width() - left - right); };
  // The order matters, because the second call already sees the enlarged `right`. If left-aligned
  // text is 75 wide, with 40 free before it and 30 after it, `right` stays 30 and `left` becomes
  // 25, which makes exactly 130.
  right += std::min(after - right, getMissingWidth());
  left += std::min(before - left, getMissingWidth());
  textRect.left -= left;
  textRect.right += right;

  ZRECT higher = textRect;
  higher.bottom = std::max(textRect.bottom, textRect.top + kTwoLines);
  const auto isInWay = [&](const desk::StoredItem& item) {
    const ZRECT covered = item.rect.Intersected(higher);
    return &item != &*text && !covered.IsEmpty() && covered != higher;  // except group boxes around the text
  };
  if (textRect.Width() < kMinWidth && higher.bottom <= dialog.size.height &&
      std::ranges::none_of(dialog.items, isInWay))
    textRect = higher;
}

}  // namespace

std::optional<desk::StoredItem> ToStoredItem(const CDlgItem& item, Purpose purpose) {
  const auto isOf = [&](std::string_view name) {
    return common::EqualIgnoringAsciiCase(item.className, name);
  };
  // Whatever style the template gives, the control starts enabled and visible.
  desk::StoredItem stored{item.className, item.text, item.id,
                          (item.style & ~desk::WS_DISABLED) | desk::WS_CHILD | desk::WS_VISIBLE,
                          ZRECT::FromPositionAndSize({item.x, item.y}, {item.cx, item.cy})};
  if (isOf(kListClass)) {
    stored.className = purpose == Purpose::kQueryDialog ? kVListBoxClass : "ListBox";
    if (purpose == Purpose::kQueryDialog) stored.id = kWordList;
  } else if (item.id == kResultsMap && purpose == Purpose::kQueryDialog) {
    // The map is recognized by its ID alone, so this case has to come before the check of the
    // remaining classes.
    stored.className = kQueryMapClass;
    stored.style |= desk::WS_BORDER | desk::WS_HSCROLL | desk::WS_VSCROLL;
  } else if (std::ranges::none_of(std::array{kButtonClass, kStaticClass, kEditClass, kAnimationClass},
                                  isOf)) {
    return {};
  }
  return stored;
}

desk::StoredDialog ToStoredDialog(const QueryTemplateFile& file, Purpose purpose) {
  desk::StoredDialog dialog{file.header.caption, {file.header.width, file.header.height}};
  for (const CDlgItem& item : file.items)
    if (auto stored = ToStoredItem(item, purpose)) dialog.items.push_back(std::move(*stored));
  if (purpose == Purpose::kQueryDialog) EnlargeResultsText(dialog);
  return dialog;
}

void CheckFirstRadioButtons(ZWND dialog, const desk::StoredDialog& stored) {
  // `std::exchange` stores whether this item is a radio button and returns the answer for the
  // previous item, so only the first button of a run is checked. For the IDs 300, 301, 10 and 302,
  // these are 300 and 302.
  bool isInGroup = false;
  for (const desk::StoredItem& item : stored.items)
    if (!std::exchange(isInGroup, IsRadioButton(item.id)) && isInGroup)
      desk::Dlg_SetChecked(dialog, item.id, true);
}

}  // namespace templates
