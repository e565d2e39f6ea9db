/*
 * Lists the display formats of a field type in two columns, each with an example, and hands the
 * user's pick to the `apply` callback. Formats are listed from index 0 without gaps, so a row
 * number is also the format's index and OnApply needs nothing but the selected row.
 */
#include "reader/view/small_dialogs/date_and_number_format_page.h"

#include "reader/view/small_dialogs/strings.enu.h"

namespace reader {
namespace {

using namespace desk;

constexpr int kPictures = 186;
constexpr int kColumnWidth = 175;
constexpr size_t kPictureSize = 2048;

}  // namespace

DateAndNumberFormatPage::DateAndNumberFormatPage(tagTAV* infobase, uint32_t fieldType, uint32_t index,
                                                 std::function<bool(uint32_t)> apply)
    : CZRPage(149), infobase_(infobase), fieldType_(fieldType), index_(index), apply_(std::move(apply)) {}

void DateAndNumberFormatPage::OnInitDialog() {
  List_SetColumns(Window(), kPictures,
                  {{GetString(msg::kPicture), kColumnWidth}, {GetString(msg::kExample), kColumnWidth}});
  char picture[kPictureSize], example[kPictureSize];
  uint32_t count = 0;
  int32_t result = 0;
  for (; (result = Tav_GetFieldPictureA(infobase_, fieldType_, count, picture, example)) == 0; ++count)
    List_AddRow(Window(), kPictures, {picture, example});
  if (result != TAV_END_OF_DATA)
    uikit::SMessageBox(Window(), GetString(msg::kCannotListPictures), GetString(msg::kFields), kIconWarning,
                       {Tav_GetErrorA()});
  // With 5 formats listed, an `index_` of 7 selects row 0. If nothing was listed, no row is
  // selected.
  if (count > 0) List_Select(Window(), kPictures, index_ < count ? static_cast<int>(index_) : 0);
  CZRPage::OnInitDialog();
}

void DateAndNumberFormatPage::OnCommand(int id, int code) {
  if (id != kPictures || code != kSelectionChanged) return;
  chosen_ = true;
  SetChanged();
}

bool DateAndNumberFormatPage::OnApply() {
  const int row = List_SelectedIndex(Window(), kPictures);
  // `chosen_` is checked too, because row 0 can differ from `index_` merely because that was out
  // of range.
  if (!chosen_ || row == kNoItem || static_cast<uint32_t>(row) == index_) return true;
  if (!apply_(static_cast<uint32_t>(row))) return false;
  // Stored only on success: a rejected choice still differs from `index_`, so the next OK sends it
  // again.
  index_ = static_cast<uint32_t>(row);
  return true;
}

}  // namespace reader
