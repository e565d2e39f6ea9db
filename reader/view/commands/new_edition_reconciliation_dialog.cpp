#include "reader/view/commands/new_edition_reconciliation_dialog.h"

#include "platform/desk/picture.h"
#include "reader/view/resources/view.enu.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

constexpr uint32_t kPage = 166, kFirstResultText = msg::kRecordsStayUnreconciled;
// There are three versions of a record: in the old master, in the new master and in the shadow. Each
// corresponds to one bit in the options, and has a picture and a check box in the dialog.
constexpr int kVersions = 3, kFirstPicture = 159, kFirstBox = 197;
constexpr int kResultPicture = 162, kResultText = 133;

// Draws a sheet of paper with a colored band for each version that the reconciled record will contain.
Picture PagePicture(uint32_t versions) {
  constexpr const char* kColors[kVersions] = {"#7f8c8d", "#3daee9", "#27ae60"};
  std::string svg =
      "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 64 64' width='64' height='64'>"
      "<path d='M12.5 2.5h29l10 10v49h-39z' fill='none' stroke='#232629'/>";
  for (int version = 0, top = 16; version < kVersions; ++version) {
    if (!(versions & 1 << version)) continue;
    svg +=
        "<path d='M18 " + std::to_string(top) + "h28v3h-28zm0 5h20v3h-20z' fill='" + kColors[version] + "'/>";
    top += 14;
  }
  return Picture::FromBytes(svg + "</svg>");
}

class CAppendPage : public uikit::CZRPage {
 public:
  explicit CAppendPage(uint32_t options) : CZRPage(kPage), options_(options) {}
  uint32_t Options() const { return options_; }

 protected:
  void OnInitDialog() override {
    for (int version = 0; version < kVersions; ++version) {
      Dlg_SetPicture(Window(), kFirstPicture + version, PagePicture(1 << version));
      Dlg_SetChecked(Window(), kFirstBox + version, options_ & 1 << version);
    }
    ShowResult();
  }

  void OnCommand(int id, int code) override {
    if (code != kClicked || id < kFirstBox || id >= kFirstBox + kVersions) return;
    const uint32_t bit = 1 << (id - kFirstBox);
    options_ = Dlg_IsChecked(Window(), id) ? options_ | bit : options_ & ~bit;
    ShowResult();
  }

 private:
  void ShowResult() {
    Dlg_SetPicture(Window(), kResultPicture, PagePicture(options_));
    Dlg_SetText(Window(), kResultText, GetString(kFirstResultText + options_));
  }

  uint32_t options_;
};

}  // namespace

std::optional<uint32_t> GetReconcileOptions(ZWND owner, uint32_t options) {
  CAppendPage page(options & ((1 << kVersions) - 1));
  PropertySheet sheet{
      .caption = uikit::FastString(msg::kReconcileShadow), .pages = {page.Page()}, .hasApply = false};
  if (Sheet_Run(&sheet, owner) != kIdOk) return std::nullopt;
  return page.Options();
}

}  // namespace reader
