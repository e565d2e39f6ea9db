#include "reader/editing/header_footer/header_and_footer_dialog.h"

#include "controls/document_editing_api.h"
#include "dialogs/objects/object_manager_dialog.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "reader/editing/header_footer/header_and_footer_dialog.enu.h"
#include "reader/editing/header_footer/stored_header_and_footer.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/shell/main_window_api.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

class CodeListDialog : public CZRDialog {
 public:
  explicit CodeListDialog(ZWND owner) : CZRDialog(131, owner) {}

  uint32_t code = 0;

 private:
  static constexpr int kCodes = 186;
  static constexpr uint32_t kFirstName = msg::kPrintedPageNumber, kLastName = msg::kPrintedQuery;

  bool UpdateData(bool save) override {
    if (save) {
      code = std::max(List_SelectedIndex(Window(), kCodes), 0) + 1;
    } else {
      for (uint32_t name = kFirstName; name <= kLastName; ++name) List_Add(Window(), kCodes, GetString(name));
      List_Select(Window(), kCodes, 0);
    }
    return true;
  }

  void OnCommand(int id, int notification) override {
    if (id == kCodes && notification == kDoubleClicked) OnOK();
  }
};

// Lets the user choose which kind of generated text to insert, such as the page number. Returns its number in
// the list, starting with 1, or 0 if the user cancels.
uint32_t CodesDialog(ZWND owner) {
  CodeListDialog dialog(owner);
  dialog.DoModal();
  return dialog.code;
}

struct tagHDFTDLGSTRUCT {
  const Font* font;
  ZWND source;
  tagTAV* infobase;
  PagePart part;
  int32_t unit;
  bool editingAllowed;
};

class PagePartDialog : public CZRDialog {
 public:
  PagePartDialog(ZWND owner, const tagHDFTDLGSTRUCT& parameters)
      : CZRDialog(130, owner), parameters_(parameters) {}

 private:
  static constexpr int kText = 229, kLabel = 132, kFormat = 159, kStyle = 160, kPicture = 161, kCode = 162;
  // In twips. At their natural size, most logos would fill half of the page.
  static constexpr int32_t kMaxLogoHeight = 1440 * 3 / 4;

  static int32_t HeaderFooter_DocumentEventProc(void* self, uint32_t event, uintptr_t code, uintptr_t) {
    constexpr uintptr_t kEndOfText = 4;
    if (event != DOCUMENT_EVENT_ERROR) return 0;
    if (code != kEndOfText) static_cast<PagePartDialog*>(self)->Check(static_cast<int32_t>(code));
    return 1;
  }

  void Check(int32_t code) {
    if (!CheckControlResult(code)) Brevio_ErrorMessageBox(Window(), kIconWarning);
  }

  void OnInitDialog() override {
    if (parameters_.part == PagePart::kFooter) {
      Dlg_SetText(Window(), kSelf, GetString(msg::kFooter));
      Dlg_SetText(Window(), kLabel, GetString(msg::kFooterLabel));
    }
    const ZWND text = GetControl(kText);
    if (!CheckControlResult(Document_SetInfobase(text, parameters_.infobase))) {
      Brevio_ErrorMessageBox(GetParent());
      return EndDialog(kIdCancel);
    }
    Document_SetWallpaperBitmap(text, nullptr, 0, 0);
    Document_SetShowCodes(text, Document_GetShowCodes(parameters_.source));
    Document_SetShowHidden(text, Document_GetShowHidden(parameters_.source));
    Document_SetMargin(text, Document_GetMargin(text) / 4);
    Document_SetMaxNewPictureHeight(text, kMaxLogoHeight);
    Load();
    Document_SetEventHandler(text, HeaderFooter_DocumentEventProc, this);
    keys_ = Loop_FilterKeys(std::bind_front(&PagePartDialog::OnKey, this));
    CZRDialog::OnInitDialog();
    Dlg_FocusControl(Window(), kText);
  }

  // If the text can't be read, don't let the user edit it. Otherwise, OK would overwrite the stored text.
  void Load() {
    const ZWND text = GetControl(kText);
    if (HeaderFooter_Read(parameters_.infobase, parameters_.part, text, stored_))
      loaded_ = HeaderFooter_GetText(text);
    if (!loaded_) ErrorMessageBox(msg::kCannotReadHeaderOrFooter, kIconStop, {Brevio_GetError()});
    const bool isEditable =
        loaded_ && parameters_.editingAllowed && (Tav_GetSecurity(parameters_.infobase) & TAV_RIGHT_WRITE);
    Document_SetReadOnly(text, !isEditable);
    for (const int button : {kFormat, kStyle, kPicture, kCode}) Dlg_Enable(Window(), button, isEditable);
  }

  bool OnKey(ZWND target, Keystroke stroke) {
    const ZWND text = GetControl(kText);
    if (Wnd_GetTopLevel(target) != Window()) return false;
    switch (Frame_GetCommandForKey(stroke)) {
      case msg::kCmdCut:
        Check(Document_Cut(text));
        return true;
      case msg::kCmdCopy:
        Check(Document_Copy(text));
        return true;
      case msg::kCmdPaste:
        if (Document_CanPaste(text, 0, true)) Check(Document_Paste(text, 0, true));
        return true;
      default:
        return false;
    }
  }

  void OnCommand(int id, int code) override {
    if (code != kClicked || id < kFormat || id > kCode) return;
    const ZWND text = GetControl(kText);
    if (id == kFormat) {
      DoLayoutDialog(Window(), text, kAllLayoutPages, kCharacterPage, parameters_.unit);
    } else if (id == kStyle) {
      StyleDialog(Window(), parameters_.infobase, parameters_.font, text, parameters_.unit,
                  kCharStyleKind | kParaStyleKind);
    } else if (id == kPicture) {
      tagTAVID object{};
      if (dialogs::ObjectManagerDialog(Window(), parameters_.infobase, &object) && !IsNone(object)) {
        Check(Document_InsertPicture(text, &object, nullptr));
        // Inserting a wide picture scrolls to its right end, where the caret is. Show its left end instead.
        Document_HScroll(text, SB_THUMBPOSITION, 0);
      }
    } else if (const uint32_t kind = CodesDialog(Window())) {
      Check(Document_InsertGenerate(text, kind));
    }
    Dlg_FocusControl(Window(), kText);
  }

  bool UpdateData(bool save) override {
    if (!save || Document_GetReadOnly(GetControl(kText))) return true;
    const std::optional<std::string> text = HeaderFooter_GetText(GetControl(kText));
    if (text && (text == loaded_ ||
                 HeaderFooter_Write(Window(), parameters_.infobase, parameters_.part, stored_, *text)))
      return true;
    if (*Brevio_GetError()) ErrorMessageBox(msg::kCannotStoreHeaderOrFooter, kIconStop, {Brevio_GetError()});
    return false;
  }

  const tagHDFTDLGSTRUCT parameters_;
  std::string stored_;
  std::optional<std::string> loaded_;  // the initial text in the document window, before the user can change
                                       // it
  Subscription keys_;
};

}  // namespace

void HeaderFooterDialog(ZWND owner, const Font* font, ZWND document, PagePart part, int32_t unit,
                        bool editingAllowed) {
  PagePartDialog(owner, {font, document, Document_GetInfobase(document), part, unit, editingAllowed})
      .DoModal();
}

}  // namespace reader
