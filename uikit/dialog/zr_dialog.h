// The base of dialogs and of the pages of sheets. A subclass names its resource (platform/desk/resources.h),
// moves its values in `UpdateData`, and gets OK, Cancel, Help and F1, centring, error boxes and a size that
// its caller can keep. Its controls are reached with the functions of platform/desk/dialog.h on `Window()`.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "common/message.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/dialog.h"
#include "platform/desk/sheet.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/layout_rules.h"

namespace uikit {

// What shows a short topic beside a control: `CZRHelp` of uikit/popup/.
class TopicViewer {
 public:
  virtual ~TopicViewer() = default;
  // `topic` is the number of the text that is its query.
  virtual bool ShowTopic(ZWND anchor, uint32_t topic) = 0;
};

// A control, and the number of the text that is its topic's query; -1 when it has none.
struct tagCTXTHELP {
  int32_t control;
  int32_t topic;
};

class CZRDialog {
 public:
  // A null module is this library's, `g_hinstResource`. A dialog that it lacks is taken from the English one.
  CZRDialog(const ResourceModule* module, uint32_t dialogId, ZWND parent);
  CZRDialog(uint32_t dialogId, ZWND parent) : CZRDialog(nullptr, dialogId, parent) {}
  CZRDialog(const CZRDialog&) = delete;
  CZRDialog& operator=(const CZRDialog&) = delete;
  virtual ~CZRDialog();  // destroys a window that is still there

  // desk::kIdOk, kIdCancel, what else `EndDialog` was given, or kDialogFailed.
  int DoModal();
  int DoModal(const desk::StoredDialog& stored);  // in the place of the resource
  // Shows it modeless, until `EndDialog`.
  bool Create();
  // Null unless the dialog exists.
  ZWND Window() const { return window_; }

  // The size of a resizable dialog, to be kept from one showing to the next. Zero is none.
  void SetSize(ZSIZE size);
  ZSIZE GetSize() const { return size_; }
  void CenterWindow(ZWND anchor = nullptr);
  void SetIcon(const desk::Picture& icon);

  static bool IsEmptyString(std::string_view text) { return text.empty(); }
  static bool IsNonSpaceString(std::string_view text);

 protected:
  // Puts the values into the controls, or with `save` takes them out. False on saving keeps the dialog open.
  virtual bool UpdateData(bool save);
  // A dialog stretches by the "grow" of its resource. Rules are for what rows and columns can't say.
  virtual std::span<const RULE> GetLayoutRules() { return {}; }
  virtual int cxGetMin() { return 0; }
  virtual int cyGetMin() { return 0; }
  // With a table and an object, F1 shows a control's topic in a popup; else the dialog's in the help reader.
  virtual std::span<const tagCTXTHELP> GetContextHelp() { return {}; }
  virtual TopicViewer* GetHelpObject() { return nullptr; }
  virtual int GetNoHelpID() { return 0; }

  // An override calls this one, which calls `UpdateData(false)`.
  virtual void OnInitDialog();
  virtual void OnDestroy() {}
  // All but OK and Cancel. `code` is a desk::Notification, or what an own control reports.
  virtual void OnCommand(int id, int code);
  virtual void OnSize(ZSIZE size);
  virtual void OnHelp(int id);
  virtual void OnOK();
  virtual void OnCancel();
  virtual void OnTimer(uintptr_t id);
  virtual void OnIdle() {}  // while `SetIdle(true)`
  // Every other message.
  virtual intptr_t OnMessage(uint32_t message, uintptr_t wparam, intptr_t lparam);

  void EndDialog(int result);
  void SetIdle(bool enable);
  ZWND Item(int id) const { return desk::Dlg_GetControl(window_, id); }
  ZWND Parent() const { return parent_; }
  uint32_t DialogId() const { return dialogId_; }
  const ResourceModule* Module() const { return module_; }
  const char* String(uint32_t textId) const { return module_->String(textId); }

  // One line of `UpdateData` for each value. A text that is no number leaves `*value` as it is.
  void Exchange(bool save, int id, std::string* text);
  void Exchange(bool save, int id, bool* checked);
  void Exchange(bool save, int id, int* value);

  // Formats are literals and resource texts, with "%s" and "%d"; names, paths and errors go in as inserts.
  using Inserts = std::initializer_list<common::Insert>;
  void SetError(uint32_t format, Inserts inserts = {});
  void SetError(std::string_view format, Inserts inserts = {});
  // Show the error text under the dialog's caption, and answer the button.
  int ErrorMessageBox(uint32_t style = desk::kIconStop);
  int ErrorMessageBox(uint32_t format, uint32_t style, Inserts inserts = {});
  int ErrorMessageBox(std::string_view format, uint32_t style, Inserts inserts = {});

  void AddTool(int id, std::string_view tip) { desk::Dlg_SetTip(window_, id, tip); }
  // Sets up a length or number field with its value, and gives it its range as a tool tip.
  void InitSpinner(int id, int32_t value, int32_t min, int32_t max, int32_t step, int32_t unit);

  desk::DialogProc MakeDialogProc();
  void* FindDialogModule() const;

 private:
  intptr_t ZRDialogProc(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);
  bool ShowContextHelp(int id);

  const ResourceModule* module_;
  uint32_t dialogId_;
  ZWND parent_;
  ZWND window_ = nullptr;
  std::span<const RULE> rules_;
  ZSIZE size_;
  std::string error_;
};

// A page of a sheet: `desk::Sheet_Run` takes its `Page()`. OK and Apply call `UpdateData(true)`, unless the
// page was never seen.
class CZRPage : public CZRDialog {
 public:
  explicit CZRPage(uint32_t dialogId, const ResourceModule* module = nullptr)
      : CZRDialog(module, dialogId, nullptr) {}

  desk::SheetPage Page() { return {FindDialogModule(), DialogId(), MakeDialogProc()}; }

 protected:
  virtual void OnEnter() {}
  virtual bool OnLeave() { return true; }  // false refuses
  virtual bool OnApply() { return UpdateData(true); }
  intptr_t OnMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  void SetChanged(bool changed = true) { desk::Sheet_SetChanged(Window(), changed); }
};

}  // namespace uikit
