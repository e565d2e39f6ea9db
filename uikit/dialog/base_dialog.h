// Base class for dialogs and for the pages of property sheets. A subclass passes the ID of its dialog
// resource (platform/desk/resources.h) and copies its values to and from the controls in `UpdateData`. The
// base class handles OK, Cancel, Help and F1, centers the dialog, shows error messages, and reports the
// dialog's size so that the caller can restore it next time. To access the controls, call the functions in
// platform/desk/dialog.h with `Window()`.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "common/message.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/dialog.h"
#include "platform/desk/property_sheet.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/dialog_layout_rules.h"

namespace uikit {

// Shows a short help topic next to a control. Implemented by `CZRHelp` in uikit/popup/.
class TopicViewer {
 public:
  virtual ~TopicViewer() = default;
  // `topic` is the number of a text in the resource module. That text is the query that finds the topic.
  virtual bool ShowTopic(ZWND anchor, uint32_t topic) = 0;
};

// Assigns a help topic to a control. `topic` is the number of the text that contains the topic's query, or -1
// if the control has no topic of its own.
struct tagCTXTHELP {
  int32_t control;
  int32_t topic;
};

class CZRDialog {
 public:
  // If `module` is null, the dialog is loaded from `g_hinstResource`, the resource module of this program or
  // library. If the module doesn't contain the dialog, the English version is used.
  CZRDialog(const ResourceModule* module, uint32_t dialogId, ZWND parent);
  CZRDialog(uint32_t dialogId, ZWND parent) : CZRDialog(nullptr, dialogId, parent) {}
  CZRDialog(const CZRDialog&) = delete;
  CZRDialog& operator=(const CZRDialog&) = delete;
  virtual ~CZRDialog();  // also destroys the window if it still exists

  // Returns desk::kIdOk, desk::kIdCancel, another value that was passed to `EndDialog`, or
  // desk::kDialogFailed.
  int DoModal();
  int DoModal(const desk::StoredDialog& stored);  // uses `stored` instead of the dialog resource
  // Opens the dialog as a modeless window, which stays open until `EndDialog` is called.
  bool Create();
  // Returns null if the dialog isn't open.
  ZWND Window() const { return window_; }

  // The size of a resizable dialog. Callers can store it and set it before the dialog is opened again. If it
  // is zero, the dialog opens at its default size.
  void SetSize(ZSIZE size);
  ZSIZE GetSize() const { return size_; }
  void CenterWindow(ZWND anchor = nullptr);
  void SetIcon(const desk::Picture& icon);

  static bool IsEmptyString(std::string_view text) { return text.empty(); }
  static bool IsNonSpaceString(std::string_view text);

 protected:
  // Copies the values to the controls, or from the controls if `save` is true. When saving, returning false
  // keeps the dialog open.
  virtual bool UpdateData(bool save);
  // Controls normally grow with the dialog according to "grow" in the dialog resource. Rules are needed only
  // for layouts that can't be described with rows and columns.
  virtual std::span<const RULE> GetLayoutRules() { return {}; }
  virtual int cxGetMin() { return 0; }
  virtual int cyGetMin() { return 0; }
  // If the dialog has a table of topics and a viewer, F1 shows the topic for the current control in a popup.
  // Otherwise, F1 opens the topic for the whole dialog in the help reader.
  virtual std::span<const tagCTXTHELP> GetContextHelp() { return {}; }
  virtual TopicViewer* GetHelpObject() { return nullptr; }
  virtual int GetNoHelpID() { return 0; }

  // Overrides must call this function, which calls `UpdateData(false)`.
  virtual void OnInitDialog();
  virtual void OnDestroy() {}
  // Called for all notifications except clicks on OK and Cancel. `code` is a desk::Notification, or a code
  // that a custom control defines.
  virtual void OnCommand(int id, int code);
  virtual void OnSize(ZSIZE size);
  virtual void OnHelp(int id);
  virtual void OnOK();
  virtual void OnCancel();
  virtual void OnTimer(uintptr_t id);
  virtual void OnIdle() {}  // called repeatedly after `SetIdle(true)`
  // Called for all messages that aren't handled by another function.
  virtual intptr_t OnMessage(uint32_t message, uintptr_t wparam, intptr_t lparam);

  void EndDialog(int result);
  void SetIdle(bool enable);
  ZWND GetControl(int controlId) const { return desk::Dlg_GetControl(window_, controlId); }
  ZWND GetParent() const { return parent_; }
  uint32_t GetDialogId() const { return dialogId_; }
  const ResourceModule* Module() const { return module_; }
  const char* GetString(uint32_t textId) const { return module_->GetString(textId); }

  // For `UpdateData`: copies one value to its control, or from the control if `save` is true. When saving,
  // `*value` remains unchanged if the control doesn't contain a number.
  void ShowOrSaveValue(bool save, int controlId, std::string* text);
  void ShowOrSaveValue(bool save, int controlId, bool* checked);
  void ShowOrSaveValue(bool save, int controlId, int* value);

  // Set the message that `ErrorMessageBox` shows. `format` may contain "%s" and "%d", and must be a literal
  // or a text from the resources. Pass names, paths and error messages as inserts.
  using Inserts = std::initializer_list<common::Insert>;
  void SetError(uint32_t format, Inserts inserts = {});
  void SetError(std::string_view format, Inserts inserts = {});
  // Show the error message in a message box with the dialog's caption, and return the button that was
  // clicked.
  int ErrorMessageBox(uint32_t style = desk::kIconStop);
  int ErrorMessageBox(uint32_t format, uint32_t style, Inserts inserts = {});
  int ErrorMessageBox(std::string_view format, uint32_t style, Inserts inserts = {});

  void AddTool(int id, std::string_view tip) { desk::Dlg_SetTip(window_, id, tip); }
  // Sets the unit, range and value of a length or number field, and shows the range in its tool tip.
  void InitSpinner(int id, int32_t value, int32_t min, int32_t max, int32_t step, int32_t unit);

  desk::DialogProc MakeDialogProc();
  void* FindDialogModule() const;

 private:
  intptr_t ZRDialogProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);
  bool ShowContextHelp(int controlId);

  const ResourceModule* module_;
  uint32_t dialogId_;
  ZWND parent_;
  ZWND window_ = nullptr;
  std::span<const RULE> rules_;
  ZSIZE size_;
  std::string error_;
};

// A page of a property sheet. Pass its `Page()` to `desk::Sheet_Run`. OK and Apply call `UpdateData(true)`,
// except on pages that the user hasn't opened.
class CZRPage : public CZRDialog {
 public:
  explicit CZRPage(uint32_t dialogId, const ResourceModule* module = nullptr)
      : CZRDialog(module, dialogId, nullptr) {}

  desk::SheetPage Page() { return {FindDialogModule(), GetDialogId(), MakeDialogProc()}; }

 protected:
  virtual void OnEnter() {}
  virtual bool OnLeave() { return true; }  // return false to stay on this page
  virtual bool OnApply() { return UpdateData(true); }
  intptr_t OnMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  void SetChanged(bool changed = true) { desk::Sheet_SetChanged(Window(), changed); }
};

// Shows a message box (platform/desk/common_dialogs.h). `format` may contain "%s" and "%d", and must be a
// literal or a text from the resources. Pass names, paths and error messages as `inserts`, because they could
// contain a "%" themselves.
int SMessageBox(ZWND owner, std::string_view format, std::string_view caption, uint32_t style,
                std::initializer_list<common::Insert> inserts = {});

}  // namespace uikit
