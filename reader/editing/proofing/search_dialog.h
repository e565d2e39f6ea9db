// A dialog that walks through a document's text. Meanwhile it takes no command but Cancel, which stops the
// walk, and shows that it works when that takes long; afterwards it keeps clear of what was found.
#pragma once

#include <functional>
#include <string>

#include "controls/document_editing.h"
#include "uikit/dialog/zr_dialog.h"

namespace reader {

class CSearchDlg : public uikit::CZRDialog {
 protected:
  // `moved` is called after each walk.
  CSearchDlg(uint32_t dialogId, ZWND owner, ZWND document, std::function<void()> onMoved)
      : CZRDialog(dialogId, owner), document_(document), onMoved_(std::move(onMoved)) {}

  void OnInitDialog() override;  // an override calls this one

  struct Outcome {
    int32_t result = ZRCTRL_OK;
    int32_t found = 0;
  };
  // Shows every failure but the end of the text.
  Outcome Search(const std::function<int32_t(int32_t* found)>& search);
  // A DOCUMENTSTOPPROC, with the dialog as its user's value.
  static int32_t AbortProc(void* dialog);

  // What the user does while no search runs. OK is a command as any other.
  virtual void OnIdleCommand(int id, int code) = 0;

  const ZWND document_;

 private:
  void OnCommand(int id, int code) final;
  void OnOK() final { OnCommand(desk::kIdOk, desk::kClicked); }
  void OnCancel() final;
  void ShowProgress(bool isWorking);
  void MoveOffSelection();

  const std::function<void()> onMoved_;
  bool busy_ = false, cancelled_ = false;
  uint64_t nextEventsTime_ = 0, startTime_ = 0;  // milliseconds
  std::string closeText_;                        // the text of that button, while it stops the search instead
};

}  // namespace reader
