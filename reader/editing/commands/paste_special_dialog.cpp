#include "reader/editing/commands/paste_special_dialog.h"

#include "platform/desk/clipboard.h"
#include "reader/editing/commands/commands.enu.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

constexpr struct {
  uint32_t format, name, result;
} kFormats[] = {{CF_METAFILEPICT, msg::kDrawing, msg::kInsertsDrawing},
                {CF_BITMAP, msg::kBitmap, msg::kInsertsBitmap},
                {CF_TEXT, msg::kPlainText, msg::kInsertsPlainText}};

class CPasteSpecialDlg : public uikit::CZRDialog {
 public:
  explicit CPasteSpecialDlg(ZWND owner) : CZRDialog(190, owner) {}

  std::optional<uint32_t> Run() { return DoModal() == kIdOk ? format_ : std::nullopt; }

 private:
  enum { kList = 186, kResult = 133 };

  void OnInitDialog() override {
    CZRDialog::OnInitDialog();
    for (const auto& offer : kFormats) {
      if (Clip_HasFormat(offer.format)) List_Add(Window(), kList, GetString(offer.name), &offer - kFormats);
    }
    List_Select(Window(), kList, 0);
    ShowChoice();
  }

  void OnCommand(int id, int code) override {
    if (id == kList && code == kSelectionChanged) ShowChoice();
    if (id == kList && code == kDoubleClicked) OnOK();
  }

  void ShowChoice() {
    const std::optional<intptr_t> index = List_SelectedData(Window(), kList);
    format_ = index ? std::optional(kFormats[*index].format) : std::nullopt;
    Dlg_SetText(Window(), kResult, GetString(index ? kFormats[*index].result : msg::kNothingToPaste));
    Dlg_Enable(Window(), kIdOk, index.has_value());
  }

  std::optional<uint32_t> format_;
};

}  // namespace

std::optional<uint32_t> PasteSpecialDialog(ZWND owner) {
  return CPasteSpecialDlg(owner).Run();
}

}  // namespace reader
