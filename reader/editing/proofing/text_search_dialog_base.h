// The base class of the dialogs that search through the text of a document. During a search, the user can
// only click Cancel to stop it. If a search takes long, the dialog displays the progress. When some text is
// found, the dialog moves if it covers this text. When a search reaches the end of the document, the caret
// returns to its position before the dialog opened.
#pragma once

#include <functional>
#include <string>

#include "controls/document_editing_api.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {

class TextSearchDialogBase : public uikit::CZRDialog {
 protected:
  // `onMoved` is called after each search.
  TextSearchDialogBase(uint32_t dialogId, ZWND owner, ZWND document, std::function<void()> onMoved);
  ~TextSearchDialogBase() override;

  void OnInitDialog() override;  // an override must call this function

  struct Outcome {
    int32_t result = ZRCTRL_OK;
    int32_t found = 0;
  };
  // Runs a search. If it fails, displays the error message, and the number of replacements if there were any.
  // Reaching the end of the text doesn't count as a failure.
  Outcome RunSearch(const std::function<int32_t(int32_t* found)>& search);
  // Pass this function and a pointer to the dialog to the functions that search the document. They call it
  // regularly (see DOCUMENTSTOPPROC), so that the dialog can display the progress and the user can stop the
  // search.
  static int32_t AbortProc(void* dialog);

  // Called when the user uses a control while no search is running. This includes the OK button, which
  // doesn't close the dialog.
  virtual void OnIdleCommand(int id, int code) = 0;

  const ZWND document_;

 private:
  void OnCommand(int id, int code) final;
  void OnOK() final { OnCommand(desk::kIdOk, desk::kClicked); }
  void OnCancel() final;
  void ShowProgress(bool isSearching);
  void MoveDialogOffSelection();

  const std::function<void()> onMoved_;
  tagDOCUMENTVIEWPOS start_{};  // position of the caret and the view when the dialog opened
  bool busy_ = false, cancelled_ = false;
  uint64_t nextEventsTime_ = 0, startTime_ = 0;  // milliseconds
  std::string closeText_;  // the original caption of the Cancel button, while it displays "Stop"
};

}  // namespace reader
