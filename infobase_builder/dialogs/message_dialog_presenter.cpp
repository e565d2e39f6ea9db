/*
 * Presents the builder's messages and questions in windows. ShowMessage picks between the error
 * display of a main window and a message box, and reduces the answer to a bool. ChooseFileType
 * runs a dialog that lists candidate tools for a file and translates the way it was closed into a
 * TypeChoice. The chosen tool travels back as an index, so the rows must keep the order of the
 * candidates.
 */
#include "infobase_builder/dialogs/message_dialog_presenter.h"

#include "app_framework/main_window.h"
#include "app_framework/program_texts_and_help.h"
#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/utf16_detection.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/resources/windows.enu.h"

namespace infobase_builder {
namespace {

class CFileType : public Dialog {
 public:
  // These values serve both as button numbers and as results of the dialog, so they must differ
  // from the results of OK and Cancel. kApplyToAll is 1203.
  enum : int { kSkip = 1202, kApplyToAll };

  CFileType(const std::string& path, const Tools& candidates, bool isRecognized)
      : Dialog(nullptr, 159, Text(msg::kSelectFileType), 3009) {
    FillToolList(list_, candidates);
    connect(list_, &QListWidget::itemDoubleClicked, this, &Dialog::accept);
    // Two bytes are enough for a UTF-16 byte order mark. If the file can't be read, an empty
    // string is tested instead and the dialog still opens.
    const bool isUtf16 = flt::HasUtf16Mark(flt::ReadFileStart(path, 2).value_or(""));
    QLabel* hint = Paragraph(1041, isUtf16 ? msg::kTextIsUtf16 : msg::kNoFilterRecognizesFile);
    hint->setVisible(!isRecognized);
    QPushButton* skip = Button(kSkip, msg::kSkip, [this] { done(kSkip); });
    SetContent(Column({Form({{Static(0, msg::kFileLabel), MakePathLabel(1040, path)}}), hint,
                       Label(0, msg::kReadItAs), list_}),
               {MakeOkButton(), Button(kApplyToAll, msg::kApplyToAll, [this] { done(kApplyToAll); }), skip,
                MakeCancelButton(), MakeHelpButton()});
    setAccessibleDescription(desk::DisplayedTextToQt(path));
    if (isRecognized) return;
    // For an unrecognized file, Enter skips it instead of reading it with whichever tool happens
    // to be selected.
    skip->setDefault(true);
    skip->setFocus();
  }

  // Only meaningful while a row is current, since -1 would turn into a huge index.
  size_t GetChoice() const { return list_->currentRow(); }

 private:
  QListWidget* list_ = List(1101);
};

}  // namespace

// Returns false only if a question isn't answered with Yes; the other kinds have nothing to refuse
// and give true.
bool MessageDialogPresenter::ShowMessage(MessageKind kind, const std::string& text) {
  QWidget* owner = GetFrontWindow();
  const std::string caption = owner ? owner->windowTitle().toStdString() : "";
  // A missing owner makes the cast give null, so the message box is used. Questions and notices
  // use the box even in front of a main window.
  if (auto* const frame = dynamic_cast<app_framework::MainWindow*>(owner);
      frame && (kind == kError || kind == kWarning)) {
    frame->ShowOpenError(text, caption);
    return true;
  }
  const uint32_t style = kind == kQuestion ? desk::kBoxYesNo | desk::kIconWarning
                         : kind == kNotice ? desk::kIconInformation
                                           : desk::kIconWarning;
  const int answer = desk::Dlg_MessageBox(desk::Wnd_FromWidget(owner), text,
                                          caption.empty() ? GetMessageText(kind) : caption, style);
  return kind != kQuestion || answer == desk::kIdYes;
}

TypeChoice MessageDialogPresenter::ChooseFileType(const std::string& path, const Tools& candidates,
                                                  bool isRecognized) {
  CFileType dialog(path, candidates, isRecognized);
  switch (dialog.Run()) {
    case kOk:
      return {TypeChoice::kThisFile, dialog.GetChoice()};
    case CFileType::kApplyToAll:
      return {TypeChoice::kAllFiles, dialog.GetChoice()};
    case CFileType::kSkip:
      return {TypeChoice::kSkip};
    // Cancel and closing the window both end here, as does any result not handled above.
    default:
      return {TypeChoice::kCancel};
  }
}

}  // namespace infobase_builder
