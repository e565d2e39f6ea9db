/*
 * Shows a view's history in a modal list and returns the entry that the user picks. The dialog
 * works on its own copy of the entries, and a row number serves directly as an index into that
 * copy, so the rows must keep their order. The button and a double-click both lead to OnOK, which
 * stores the entry until the caller reads it after DoModal.
 */
#include "reader/view/links/history_dialog.h"

#include <algorithm>
#include <cstdio>

#include "controls/queries.h"
#include "platform/desk/window.h"
#include "reader/view/links/link.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/base/key.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

class CShowTrailDlg : public uikit::CZRDialog {
 public:
  CShowTrailDlg(ZWND owner, const Font* font, const History& history)
      : CZRDialog(171, owner), font_(font), entries_(history.GetEntries()) {
    ZSIZE size;
    // Both numbers must be present: "640,480" sets the size, while a missing value or "640" leaves
    // the default. At most five characters are read for each, so an int can't overflow.
    if (std::sscanf(settings_.Read().value_or("").c_str(), "%5d,%5d", &size.width, &size.height) == 2)
      SetSize(size);
  }

  const History::Entry& Chosen() const { return chosen_; }

 private:
  enum { kGoTo = 159, kList = 186 };
  static constexpr const char* kWidthNames[] = {"TypeWidth", "DescWidth", "InfobaseWidth"};

  void OnInitDialog() override {
    CZRDialog::OnInitDialog();
    if (font_) Wnd_SetFont(GetControl(kList), *font_);
    List_SetColumns(Window(), kList,
                    {{GetString(msg::kType), StoredWidth(0, 75)},
                     {GetString(msg::kDescription), StoredWidth(1, 150)},
                     {GetString(msg::kInfobase), 75}});
    for (const History::Entry& entry : entries_) List_AddRow(Window(), kList, Columns(entry->description));
    List_Select(Window(), kList, 0);
    Dlg_FocusControl(Window(), kList);
  }

  void OnCommand(int id, int code) override {
    if ((id == kGoTo && code == kClicked) || (id == kList && code == kDoubleClicked)) OnOK();
  }

  void OnOK() override {
    const int row = List_SelectedIndex(Window(), kList);
    // Without a selected row, the dialog stays open.
    if (row == kNoItem) return;
    chosen_ = entries_[static_cast<size_t>(row)];
    EndDialog(kIdOk);
  }

  void OnDestroy() override {
    uikit::KeyBatch batch;
    const uikit::Key key = settings_.InBatch(batch);
    const ZRECT client = Wnd_GetClientRect(Window());
    key.Write({}, std::to_string(client.right) + ',' + std::to_string(client.bottom));
    for (int column = 0; column < std::ssize(kWidthNames); ++column)
      key.WriteNumber(kWidthNames[column], List_ColumnWidth(Window(), kList, column));
    batch.Commit();  // errors are ignored, because a lost window size isn't worth a message
  }

  // A missing value counts as 0 and gives the default, as do 5 and 5000. The range is checked
  // before the cast, which could otherwise turn a huge number into a plausible width.
  int StoredWidth(int column, int defaultWidth) const {
    constexpr int64_t kNarrowest = 10, kWidest = 4000;
    const int64_t width = settings_.ReadNumber(kWidthNames[column]).value_or(0);
    return width >= kNarrowest && width <= kWidest ? static_cast<int>(width) : defaultWidth;
  }

  // A description holds three strings in a row, each with its own null terminator. After "Jump"
  // and "rent", the target starts at byte 5 and the title at byte 10.
  std::vector<std::string> Columns(const char* description) const {
    if (!description) return {};
    const char* target = description + std::strlen(description) + 1;
    const char* title = target + std::strlen(target) + 1;
    // The title has to be located before this call, which can move the target pointer.
    if (std::string_view(description) == GetString(msg::kQuery))
      Query_StripQuerySyntaxA(target, nullptr, 0, &target);
    return {description, target, title};
  }

  const uikit::Key settings_{uikit::KeyRoot::kUser, "Software\\Brixa\\4\\Brevio\\ShowTrail"};
  const Font* const font_;
  const std::deque<History::Entry> entries_;
  // Only OnOK assigns this, so a cancel leaves it as it was constructed.
  History::Entry chosen_;
};

}  // namespace

History::Entry ShowTrailDialog(ZWND owner, const Font* font, const History& history) {
  CShowTrailDlg dialog(owner, font, history);
  dialog.DoModal();
  return dialog.Chosen();
}

}  // namespace reader
