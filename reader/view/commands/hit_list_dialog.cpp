/*
 * Shows a property sheet in which the user arranges the columns of a hit list and sets the number
 * of words around each hit. When the page opens, it fills the list of available columns, then
 * moves the ones that the hit list shows now into the chosen list, in their present order.
 * Commands only move items between or within the two list boxes. The order of the chosen list
 * becomes the order of the columns when the page is applied, and until then the hit list stays as
 * it was.
 */
#include "reader/view/commands/hit_list_dialog.h"

#include <algorithm>

#include "controls/hit_list.h"
#include "platform/desk/window.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/view_window.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

constexpr uint32_t kPage = 102;
enum {
  kWords = 100,
  kUp = 159,
  kDown = 160,
  kAdd = 161,
  kRemove = 162,
  kChosen = 186,
  kAvailable = 187,
  kShowWords = 200
};
// Marks the line of dashes between the built-in columns and the fields. It isn't an index into
// `columns_`, so it must be tested for before any lookup.
constexpr intptr_t kSeparator = -1;

// Divides the width among the columns. The relevance column gets half of an equal share, and the other
// columns divide the rest equally.
void DistributeWidth(std::vector<tagHITLISTCOLUMN>& columns, int32_t width) {
  const auto count = static_cast<int32_t>(columns.size());
  const bool hasRelevance =
      std::ranges::count(columns, HITLIST_COLUMN_RELEVANCE, &tagHITLISTCOLUMN::kind) > 0;
  // With a width of 1000 and four columns including relevance, a share is 250. Relevance gets 125
  // and the others get 875 / 3 = 291 each. Rounding down leaves 2 pixels over. An empty list never
  // reaches the division, and a lone relevance column never divides by `count - 1`.
  for (tagHITLISTCOLUMN& column : columns) {
    const int32_t share = width / count;
    column.width = column.kind == HITLIST_COLUMN_RELEVANCE ? share / 2
                   : hasRelevance                          ? (width - share / 2) / (count - 1)
                                                           : share;
  }
}

// The page for choosing the columns of the hit list. The data of each item in its two list boxes is the index
// of a column in `columns_`.
class CHitListLayout : public uikit::CZRPage {
 public:
  CHitListLayout(tagTAV* infobase, ZWND hitList) : CZRPage(kPage), infobase_(infobase), hitList_(hitList) {}

 protected:
  void OnInitDialog() override {
    AddAvailableColumn(GetString(msg::kHeading), HITLIST_COLUMN_HEADING);
    AddAvailableColumn(GetString(msg::kRelevance), HITLIST_COLUMN_RELEVANCE);
    AddAvailableColumn(GetString(msg::kPartition), HITLIST_COLUMN_PARTITION);
    if (!EnumerateFields()) ErrorMessageBox(msg::kCannotListFields, kIconWarning, {Tav_GetErrorA()});
    // The first call only asks for the number of columns, and the second fills the vector.
    std::vector<tagHITLISTCOLUMN> shown(HitList_GetColumns(hitList_, 0, nullptr));
    HitList_GetColumns(hitList_, static_cast<uint32_t>(shown.size()), shown.data());
    for (const tagHITLISTCOLUMN& column : shown) MoveElement(kAvailable, kChosen, FindElement(column));
    List_Select(Window(), kAvailable, 0);
    List_Select(Window(), kChosen, 0);
    Dlg_SetInt(Window(), kWords, static_cast<int>(HitList_GetKwic(hitList_)));
    Dlg_SetChecked(Window(), kShowWords, Words() > 0);
    EnableButtons();
  }

  void OnCommand(int id, int code) override {
    if (code == kGotFocus || code == kLostFocus) return;
    if (id == kAdd || (id == kAvailable && code == kDoubleClicked)) {
      MoveElement(kAvailable, kChosen, List_SelectedIndex(Window(), kAvailable));
    } else if (id == kRemove || (id == kChosen && code == kDoubleClicked)) {
      MoveElement(kChosen, kAvailable, List_SelectedIndex(Window(), kChosen));
    } else if (id == kUp || id == kDown) {
      MoveChosen(id == kUp ? -1 : 1);
    } else if (id == kWords && code == kChanged) {
      // The check box follows the number: typing 0 or clearing the field unchecks it.
      Dlg_SetChecked(Window(), kShowWords, Words() > 0);
    } else if (id == kShowWords && code == kClicked) {
      // Showing words makes no sense with a count of 0, so a click then fills in the default.
      // Unchecking leaves the number in the field, and OnApply stores 0 instead of it.
      if (Words() == 0) Dlg_SetInt(Window(), kWords, kDefaultKwic);
    } else {
      // Other notifications must not mark the page as changed.
      return;
    }
    EnableButtons();
    SetChanged();
  }

  bool OnApply() override {
    HitList_SetKwic(hitList_, Dlg_IsChecked(Window(), kShowWords) ? Words() : 0);
    std::vector<tagHITLISTCOLUMN> chosen;
    for (int i = 0; i < List_Count(Window(), kChosen); ++i)
      chosen.push_back(columns_[List_Data(Window(), kChosen, i)]);
    // The hit list has no width until it has been shown in a tab. Until then, use the width of its parent
    // window.
    const int32_t width = Wnd_GetClientRect(hitList_).Width();
    DistributeWidth(chosen, width > 0 ? width : Wnd_GetClientRect(Wnd_GetParent(hitList_)).Width());
    if (HitList_SetColumns(hitList_, static_cast<uint32_t>(chosen.size()), chosen.data()) == ZRCTRL_OK)
      return true;
    ErrorMessageBox("%s", kIconWarning, {ZrCtrl_GetErrorA()});
    return false;
  }

 private:
  // A field without a valid number counts as 0, and larger numbers are cut to `kMaxKwic`.
  int Words() const { return std::clamp(Dlg_GetInt(Window(), kWords).value_or(0), 0, kMaxKwic); }

  void AddAvailableColumn(const char* name, uint32_t kind, const tagTAVID& field = {}) {
    // The item must be added before the column, because its data is the index that the column is
    // about to get. Heading gets 0, relevance 1, partition 2 and the first field 3. Columns are
    // never removed from `columns_`, so these indexes stay valid.
    List_Add(Window(), kAvailable, name, std::ssize(columns_));
    columns_.push_back({sizeof(tagHITLISTCOLUMN), 0, kind, field});
  }

  bool EnumerateFields() {
    constexpr size_t kSeparatorLength = 24;
    tagTAVITERATOR* fields = nullptr;
    if (Tav_CreateFieldIteratorA(infobase_, "*", &fields) != TAV_OK) return false;
    char name[TAV_NAME_SIZE];
    int32_t result = Tav_FirstA(fields, 0, name);
    for (; result == TAV_OK; result = Tav_NextA(fields, 0, name)) {
      tagTAVID field;
      if (std::string_view(name) == "Popup" || std::string_view(name) == "Note") continue;
      if ((result = Tav_GetFieldIDA(infobase_, name, &field)) != TAV_OK) break;
      // The last column is a built-in one only before the first field is added. So the separator
      // appears once, and not at all if there are no fields.
      if (columns_.back().kind != HITLIST_COLUMN_FIELD) {
        List_Enable(Window(), kAvailable,
                    List_Add(Window(), kAvailable, std::string(kSeparatorLength, '-'), kSeparator), false);
      }
      AddAvailableColumn(name, HITLIST_COLUMN_FIELD, field);
    }
    Tav_DestroyIterator(fields);
    // Only reaching the end counts as success. If a field's ID can't be read, the loop stops with
    // that error, but the fields added so far stay in the list.
    return result == TAV_END_OF_DATA;
  }

  int FindElement(const tagHITLISTCOLUMN& wanted) const {
    const auto found = std::ranges::find_if(columns_, [&](const tagHITLISTCOLUMN& column) {
      return column.kind == wanted.kind && column.field == wanted.field;
    });
    // If no column matches, the search is for `columns_.size()`, which no item has as its data.
    return List_FindData(Window(), kAvailable, found - columns_.begin());
  }

  void MoveItem(int from, int index, int to, int place) {
    const std::string text = List_Text(Window(), from, index);
    const intptr_t data = List_Data(Window(), from, index);
    List_Remove(Window(), from, index);
    // Selects the item that moved up into the gap, or the new last item if the last one was
    // removed.
    List_Select(Window(), from, std::min(index, List_Count(Window(), from) - 1));
    List_Select(Window(), to, List_Insert(Window(), to, place, text, data));
  }

  void MoveElement(int from, int to, int index) {
    if (index == kNoItem || List_Data(Window(), from, index) == kSeparator) return;
    const bool isBuiltIn = columns_[List_Data(Window(), from, index)].kind != HITLIST_COLUMN_FIELD;
    // Built-in columns return to the top, so that they stay above the separator. Fields go to the
    // end, below it.
    MoveItem(from, index, to, to == kAvailable && isBuiltIn ? 0 : List_Count(Window(), to));
  }

  void MoveChosen(int step) {
    const int index = List_SelectedIndex(Window(), kChosen);
    // `MoveItem` removes the item before inserting it, so `index + step` is its final position.
    // Moving item 1 of three down removes it, leaving two, and inserts it at 2, the end.
    if (index != kNoItem && index + step >= 0 && index + step < List_Count(Window(), kChosen))
      MoveItem(kChosen, index, kChosen, index + step);
  }

  void EnableButtons() {
    for (const int button : {kUp, kDown, kRemove})
      Dlg_Enable(Window(), button, List_Count(Window(), kChosen) > 0);
  }

  tagTAV* infobase_;
  ZWND hitList_;
  std::vector<tagHITLISTCOLUMN> columns_;
};

}  // namespace

void HitListPropertySheet(ZWND owner, tagTAV* infobase, ZWND hitList) {
  CHitListLayout page(infobase, hitList);
  // The page is a local variable that the sheet refers to, so it must outlive `Sheet_Run`. The
  // result isn't needed, because OnApply writes straight to the hit list.
  PropertySheet sheet{uikit::FastString(msg::kHitListProperties), {page.Page()}};
  Sheet_Run(&sheet, owner);
}

}  // namespace reader
