/*
 * Implements the dialog for finding and replacing text. A click goes through OnIdleCommand to
 * DoReplace, which stores the controls in a process-wide Request, runs the search, and reports the
 * end of the text. EnableReplaceDlg then decides which buttons are available. The rule throughout
 * is that text can only be replaced while the controls still describe the hit that was found last.
 */
#include "reader/editing/proofing/find_and_replace_dialog.h"

#include "reader/editing/proofing/proofing.enu.h"
#include "reader/editing/proofing/text_search_dialog_base.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace reader {
namespace {

using namespace desk;

struct Request {
  std::string find, replacement;
  bool wholeWords = true, matchCase = false;

  // Ignores the replacement, because a new replacement text doesn't make the current hit wrong.
  bool FindsTheSameAs(const Request& other) const {
    return find == other.find && wholeWords == other.wholeWords && matchCase == other.matchCase;
  }
};

Request& LastRequest() {
  static auto* request = new Request;
  return *request;
}

class CReplaceDlg : public TextSearchDialogBase {
 public:
  CReplaceDlg(ZWND owner, ZWND document, std::function<void()> onMoved)
      : TextSearchDialogBase(127, owner, document, std::move(onMoved)) {}

 private:
  // The unnumbered entries count on from the one before, so kReplacement is 101, kReplaceAll is
  // 160 and kMatchCase is 198.
  enum {
    kFindNext = kIdOk,
    kFind = 100,
    kReplacement,
    kReplace = 159,
    kReplaceAll,
    kWholeWords = 197,
    kMatchCase
  };

  // Moves the values in both directions, so that loading and saving can't disagree about which
  // control belongs to which field.
  void Transfer(bool save, Request* request) {
    ShowOrSaveValue(save, kFind, &request->find);
    ShowOrSaveValue(save, kReplacement, &request->replacement);
    ShowOrSaveValue(save, kWholeWords, &request->wholeWords);
    ShowOrSaveValue(save, kMatchCase, &request->matchCase);
  }

  void OnInitDialog() override {
    TextSearchDialogBase::OnInitDialog();
    Transfer(false, &LastRequest());
    // Must follow Transfer, because it enables kFindNext depending on the text in kFind. Nothing
    // has been found yet, so the replace buttons start disabled.
    EnableReplaceDlg(false);
    Dlg_FocusControl(Window(), kFind);
  }

  void OnIdleCommand(int id, int code) override {
    // Must come before the check for clicks, because typing arrives with a different code.
    if (id == kFind && code == kChanged) EnableReplaceDlg(false);
    if (code != kClicked) return;
    if (id == kWholeWords || id == kMatchCase) EnableReplaceDlg(false);
    if (id == kFindNext) DoReplace(DOCUMENT_FIND);
    if (id == kReplace) DoReplace(DOCUMENT_REPLACE);
    if (id == kReplaceAll) DoReplace(DOCUMENT_REPLACE_ALL);
  }

  void EnableReplaceDlg(bool found) {
    const int focused = Dlg_FocusedControlId(Window());
    Dlg_Enable(Window(), kFindNext, !Dlg_Text(Window(), kFind).empty());
    for (const int button : {kReplace, kReplaceAll}) Dlg_Enable(Window(), button, found);
    // A disabled control can't take keyboard input, so the focus moves to the search text if its
    // control has just been disabled.
    if (focused && !Dlg_IsEnabled(Window(), focused)) Dlg_FocusControl(Window(), kFind);
  }

  void DoReplace(uint32_t mode) {
    Request& request = LastRequest();
    Transfer(true, &request);
    // `find` points into the strings of `request`, which must therefore stay unchanged until the
    // search returns. The cast to the base class matters too: AbortProc receives a void pointer,
    // which must have the address of that base.
    const tagDOCUMENTFINDA find{request.find.c_str(),
                                request.replacement.c_str(),
                                request.matchCase,
                                request.wholeWords,
                                mode,
                                AbortProc,
                                static_cast<TextSearchDialogBase*>(this)};
    const Outcome outcome =
        RunSearch([&](int32_t* found) { return Document_FindReplaceA(document_, &find, found); });
    // Reaching the end of the text isn't treated as an error, but as information. After replacing
    // everything, the message gives the number of replacements.
    if (outcome.result == ZRCTRL_NO_DATA) {
      const bool counts = mode == DOCUMENT_REPLACE_ALL;
      const std::string count = uikit::GetIntegerFormat(Document_GetReplacements(document_));
      ErrorMessageBox(counts ? msg::kReplacedUpToEnd : msg::kEndOfText, kIconInformation, {count});
    }
    // Read the controls again, because the user may have changed them during the search. The buttons that
    // replace text are only enabled if the controls still describe the text that was found.
    Request current;
    Transfer(true, &current);
    // For example, if "cat" was found but the control now contains "cats", the replace buttons
    // stay disabled.
    EnableReplaceDlg(outcome.found && current.FindsTheSameAs(request));
  }
};

}  // namespace

int ReplaceDialog(ZWND owner, ZWND document, std::function<void()> onMoved) {
  return CReplaceDlg(owner, document, std::move(onMoved)).DoModal();
}

}  // namespace reader
