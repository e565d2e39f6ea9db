/*
 * Lets the user pick a heading level and expands the contents control to it. The style list works
 * with level IDs and the contents control with depths, so the current depth is converted to an ID
 * when the dialog opens, and the chosen ID back to a depth when it is saved.
 */
#include "controls/contents.h"
#include "reader/editing/style_list/style_list.h"
#include "reader/view/file_commands.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

class CExpandToLevelDlg : public uikit::CZRDialog {
 public:
  CExpandToLevelDlg(ZWND owner, tagTAV* infobase, ZWND contents)
      : CZRDialog(168, owner), infobase_(infobase), contents_(contents) {}

 private:
  enum { kLevels = 186 };

  void OnInitDialog() override {
    const ZWND list = GetControl(kLevels);
    StyleList_SetFilter(list, kLevelKind, false);
    StyleList_SetInfobase(list, infobase_, true);
    tagTAVID level;
    const bool isKnown = Tav_GetLevelByDepth(infobase_, Contents_GetHeadingDepth(contents_), &level) == 0;
    // If no level has the current depth, `level` was not filled in, so null is passed instead.
    StyleList_SetCurSel(list, isKnown ? &level : nullptr, kLevelKind);
    CZRDialog::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    if (id == kLevels && code == kDoubleClicked) OnOK();
  }

  bool UpdateData(bool save) override {
    tagTAVID level;
    // Without a selection, this counts as success and the depth stays as it is.
    if (!save || !StyleList_GetCurSel(GetControl(kLevels), &level)) return true;
    uint32_t depth = CONTENTS_ALL_LEVELS;  // for the entry "ordinary text", which is below all headings
    if (!IsNone(level) && Tav_GetLevelDepth(infobase_, &level, &depth) != 0) return Refuse(Tav_GetErrorA());
    return Contents_SetHeadingDepth(contents_, depth) == 0 || Refuse(ZrCtrl_GetErrorA());
  }

  bool Refuse(const char* reason) {
    ErrorMessageBox("%s", kIconStop, {reason});
    return false;
  }

  tagTAV* infobase_;
  ZWND contents_;
};

}  // namespace

bool ExpandToLevelDialog(ZWND owner, tagTAV* infobase, ZWND contents) {
  return CExpandToLevelDlg(owner, infobase, contents).DoModal() == kIdOk;
}

}  // namespace reader
