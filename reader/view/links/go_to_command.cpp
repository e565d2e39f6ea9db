// The command Go To, which shows a named destination or the record with a certain number.
#include <charconv>
#include <optional>

#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/natural_sort_iterator.h"
#include "filters/kit/web_page_anchor_detection.h"
#include "platform/desk/window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/link_navigation.h"
#include "reader/view/links/link.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// Holds either a destination with its name or a record number. CGoTo tells them apart by whether
// the destination is all zero.
struct GoToPlace {
  tagTAVID destination{};  // all zero if the user has entered a record number
  std::string name;
  uint32_t record = 0;  // starts at 1
};

// Lets the user choose between a name and a number. UpdateData checks the input and stores it, so
// Place() is meaningful only after DoModal has returned kIdOk.
class CGoToDlg : public uikit::CZRDialog {
 public:
  CGoToDlg(ZWND owner, tagTAV* infobase, uint32_t count, uint32_t current)
      : CZRDialog(121, owner), infobase_(infobase), count_(count), current_(current) {}

  const GoToPlace& Place() const { return place_; }

 private:
  enum { kNumber = 100, kCount = 132, kNames = 175, kToDestination = 218, kToRecord = 220 };
  // Leaves room for separators: the largest 32-bit number, 4,294,967,295, takes 13 characters.
  static constexpr int kMaxNumber = 16;

  void OnInitDialog() override {
    CZRDialog::OnInitDialog();
    Dlg_SetText(Window(), kCount, uikit::GetIntegerFormat(count_));
    Dlg_SetText(Window(), kNumber, uikit::GetIntegerFormat(current_));
    Dlg_SetMaxLength(Window(), kNumber, kMaxNumber);
    VComboBox_LimitText(GetControl(kNames), TAV_NAME_SIZE - 1);
    tagTAVITERATOR* destinations = nullptr;
    Tav_CreateDestinationIteratorA(infobase_, "*", &destinations);
    // The combo box gets a pointer to the iterator, so the iterator is a member and outlives this
    // method. The filter leaves out destinations that IsDestinationOfPage recognizes.
    VComboBox_SetIterator(GetControl(kNames), &destinations_.emplace(destinations, [](std::string_view name) {
      return !flt::IsDestinationOfPage(name);
    }));
    const bool hasNames = !Name().empty();
    // Comes after the fields are filled, because a change notification from them may switch the
    // choice in OnCommand.
    Choose(hasNames ? kToDestination : kToRecord);
    Dlg_FocusControl(Window(), hasNames ? kNames : kNumber);
  }

  void OnCommand(int id, int code) override {
    if ((id == kToDestination || id == kToRecord) && code == kClicked) {
      Choose(id);
      Dlg_FocusControl(Window(), id == kToRecord ? kNumber : kNames);
    }
    // Typing in a field selects its radio button, and Choose also updates the OK button after each
    // change.
    if (id == kNumber && code == kChanged) Choose(kToRecord);
    if (id == kNames && (code == VCBN_SELCHANGE || code == VCBN_EDITCHANGE || code == VCBN_DBLCLK))
      Choose(kToDestination);
    if (id == kNames && code == VCBN_DBLCLK) OnOK();
  }

  bool UpdateData(bool save) override {
    if (!save) return true;
    if (!IsComplete()) return false;
    if (Dlg_IsChecked(Window(), kToRecord)) {
      // Assigning a whole new value also clears the destination and name, which an earlier attempt
      // may have left behind.
      place_ = {.record = RecordNumber()};
      return true;
    }
    place_ = {.name = Name()};
    if (Tav_GetDestinationIDA(infobase_, place_.name.c_str(), &place_.destination) == TAV_OK) return true;
    ErrorMessageBox(msg::kNoSuchDestination, kIconWarning, {place_.name});
    Dlg_FocusControl(Window(), kNames);
    // Selects the text in the combo box's edit field, so that the user can type over the wrong
    // name.
    for (const ZWND field : Wnd_FindByClass(GetControl(kNames), "Edit")) Dlg_SelectText(field, kSelf);
    return false;
  }

  void Choose(int choice) {
    // The button must be set first, because IsComplete reads it to decide which field counts.
    Dlg_SetCheckedRadio(Window(), kToDestination, kToRecord, choice);
    Dlg_Enable(Window(), kIdOk, IsComplete());
  }

  bool IsComplete() const {
    return Dlg_IsChecked(Window(), kToRecord) ? RecordNumber() != 0 : !Name().empty();
  }
  std::string Name() const { return Wnd_GetText(GetControl(kNames)); }

  // Returns the typed record number, or 0 if it isn't valid.
  uint32_t RecordNumber() const {
    // Formatting a million yields the separators of the current locale. From "1,000,000", removing
    // the digits leaves the commas, and the added space is accepted too. "12,345" is then read as
    // 12345.
    std::string separators = uikit::GetIntegerFormat(1000000) + ' ';
    std::erase_if(separators, [](char c) { return c >= '0' && c <= '9'; });
    std::string digits = Dlg_Text(Window(), kNumber);
    std::erase_if(digits, [&](char c) { return separators.find(c) != separators.npos; });
    uint32_t number = 0;
    const char* end = digits.data() + digits.size();
    // Input with other characters stops before the end and gives 0. Empty or overflowing input
    // does reach the end, but leaves `number` at 0. With 50 records, "51" also gives 0.
    return std::from_chars(digits.data(), end, number).ptr == end && number <= count_ ? number : 0;
  }

  tagTAV* const infobase_;
  const uint32_t count_, current_;
  std::optional<dialogs::NaturalSortIterator> destinations_;
  GoToPlace place_;
};

class CGoTo : public CLink {
 public:
  CGoTo(ZWND view, GoToPlace place) : CLink(view), place_(std::move(place)) {}

  bool Execute() override {
    // Record numbers count all records, so a view limited to some of them must be widened first.
    if (!TavView_ViewRecords(source_, kViewAllRecords)) return false;
    const ZWND document = GetDocumentWindow(source_);
    // For a destination, the record is 0 and this wraps around, but the index is used only for
    // record numbers.
    const uint32_t index = place_.record - 1;
    if (IsNone(place_.destination))
      return uikit::CheckControlResult(Document_SetSelection(document, index, 0, index, 0));
    // The index must be updated successfully before the destination is looked up in the document.
    return TavView_UpdateIndex(TavView_GetViewData(source_)) == 0 &&
           uikit::CheckControlResult(Document_FirstDestination(document, &place_.destination));
  }

  std::optional<Description> DescribeForHistory() const override {
    return Description{msg::kGoTo, IsNone(place_.destination)
                                       ? uikit::FormatResourceString(msg::kRecordNumber, {place_.record})
                                       : place_.name};
  }
  std::optional<CViewState> SaveStateBefore() const override { return CViewState::Save(source_); }

 private:
  const GoToPlace place_;
};

}  // namespace

EXECUTE_PROC(TavView_DoGoTo) {
  const tagTAVVIEW* record = TavView_GetActive(kNeedsNoPopup);
  if (!record) return true;
  const ZWND view = record->window, document = record->document;
  // Remembered because all records are shown before the dialog opens, so that its count and
  // current number refer to the whole infobase. Cancelling restores this mode unless it was 0.
  const auto mode = static_cast<int32_t>(Document_GetViewRecords(document));
  if (!TavView_ViewRecords(view, kViewAllRecords)) return false;

  CGoToDlg dialog(Frame_GetWindow(), TavView_GetTav(view), Document_GetRecordCount(document),
                  Document_GetCaretRecord(document) + 1);
  if (dialog.DoModal() != kIdOk) return mode == 0 || TavView_ViewRecords(view, mode);
  if (TavView_DoLink(std::make_shared<CGoTo>(view, dialog.Place()))) return true;
  const std::string text = uikit::FormatResourceString(
      IsNone(dialog.Place().destination) ? msg::kCannotShowRecord : msg::kCannotShowDestination,
      {uikit::Brevio_GetError()});
  Dlg_MessageBox(view, text, uikit::FastString(msg::kGoTo), kIconWarning);
  // The failure has already been shown to the user here, so the command counts as handled.
  return true;
}

UPDATE_PROC(TavView_DoGoToUI) {
  return TavView_GetActive(kNeedsNoPopup) != nullptr;
}

}  // namespace reader
