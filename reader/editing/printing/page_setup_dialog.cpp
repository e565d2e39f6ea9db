/*
 * Lets the user choose the paper and margins, with a picture of the page that follows the entries.
 * OnCommand redraws the picture from the current values of the controls. Until the user confirms,
 * the paper settings change only in the dialog's own copy, and new margins exist only in the
 * fields. Store then checks that there is still space for text before it hands both on. The header
 * and footer are edited in a separate dialog.
 */
#include <algorithm>

#include "platform/desk/picture.h"
#include "reader/editing/header_footer/header_and_footer_dialog.h"
#include "reader/editing/printing/print_and_page_setup_dialogs.enu.h"
#include "reader/editing/printing/print_and_page_setup_dialogs.h"
#include "reader/editing/printing/printer_choice.h"
#include "reader/shell/main_window_api.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/dialog/length_field.h"

namespace reader {
namespace {

using namespace desk;

// The order matters: Store focuses entry 0 if the text has no width, and entry 1 if it has no
// height.
constexpr struct MarginField {
  int id;
  int32_t tagPAGEMARGINS::*margin;
} kMargins[] = {{1155, &tagPAGEMARGINS::left},
                {1156, &tagPAGEMARGINS::top},
                {1157, &tagPAGEMARGINS::right},
                {1158, &tagPAGEMARGINS::bottom}};

// The area of the page inside the margins. Its width and height are negative if the margins are larger than
// the page.
struct TextArea {
  // Widening to 64 bits first keeps the subtraction from overflowing with huge margins.
  TextArea(ZSIZE paper, const tagPAGEMARGINS& margins)
      : width(int64_t{paper.width} - margins.left - margins.right),
        height(int64_t{paper.height} - margins.top - margins.bottom) {}
  int64_t width, height;
};

std::string SvgRect(int64_t x, int64_t y, int64_t width, int64_t height, std::string_view look) {
  using std::to_string;
  return "<rect x='" + to_string(x) + "' y='" + to_string(y) + "' width='" + to_string(width) + "' height='" +
         to_string(height) + "' " + std::string(look) + "/>";
}

// Draws a page with its margins. All lengths are in twips. The picture is square, so that there is enough
// space for both orientations.
Picture DrawSamplePage(ZSIZE paper, const tagPAGEMARGINS& margins) {
  // The square is 5 % larger than the longer side. For 12240 by 15840 twips, side is 16632 and
  // line is 519, which puts the page at 2196, 396.
  const int32_t side = std::max(paper.width, paper.height) * 21 / 20, line = side / 32;
  const int32_t left = (side - paper.width) / 2, top = (side - paper.height) / 2;
  std::string svg =
      "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 " + std::to_string(side) + ' ' +
      std::to_string(side) + "'>" +
      SvgRect(left, top, paper.width, paper.height, "fill='#fff' stroke='#808080' stroke-width='110'");
  const TextArea text(paper, margins);
  // Each line is half stripe, half gap. A stripe must fit completely: with a text height of 12960
  // and a line of 519, the last one starts at 12456. A negative height draws none.
  for (int64_t y = 0; text.width > 0 && y + line / 2 <= text.height; y += line)
    svg += SvgRect(left + margins.left, top + margins.top + y, text.width, line / 2, "fill='#c0c0c0'");
  return Picture::FromBytes(svg + "</svg>");
}

class CPageSetupDlg : public uikit::CZRDialog {
 public:
  explicit CPageSetupDlg(tagPAGESETUP* page) : CZRDialog(129, Frame_GetWindow()), page_(*page) {}

 private:
  enum { kHeader = 159, kFooter = 160, kSample = 1080 };

  bool UpdateData(bool save) override {
    if (save) return Store();
    Fill();
    return true;
  }

  void Fill() {
    constexpr int32_t kMaxMargin = 31680;
    paper_.ShowPaperSettings(Window(), setup_);
    for (const auto& [id, margin] : kMargins) {
      uikit::Length_SetupField(Window(), id,
                               {.unit = page_.unit, .min = 0, .max = kMaxMargin, .step = GetStep()});
      uikit::Length_SetValue(Window(), id, page_.margins.*margin);
    }
    ShowSample();
  }

  // Returns the change for one click on an arrow button: a tenth of the unit, but at least one point.
  int32_t GetStep() const {
    constexpr int32_t kPoint = 20;
    // An inch, 1440 twips, gives a step of 144. A point would give 2, so its step is raised to 20.
    return std::max(static_cast<int32_t>(uikit::GetTwipsPerUnit(page_.unit) / 10 + 0.5), kPoint);
  }

  // If a field is empty, its margin doesn't change.
  tagPAGEMARGINS GetMargins() const {
    tagPAGEMARGINS margins = page_.margins;
    for (const auto& [id, margin] : kMargins)
      margins.*margin = std::max(uikit::Length_GetValue(Window(), id).value_or(margins.*margin), 0);
    return margins;
  }

  void ShowSample() {
    Dlg_SetPicture(Window(), kSample,
                   DrawSamplePage(paper_.ReadPaperSettings(Window(), &setup_), GetMargins()));
  }

  bool Store() {
    // ReadPaperSettings returns the size of the paper and also updates setup_, which is saved
    // below.
    const TextArea text(paper_.ReadPaperSettings(Window(), &setup_), GetMargins());
    // Margins that leave exactly zero are refused too. Nothing has been handed on yet, so a
    // refusal leaves the caller's margins as they were.
    if (text.width <= 0 || text.height <= 0) {
      ErrorMessageBox(text.width <= 0 ? msg::kNoWidthForText : msg::kNoHeightForText, kIconWarning);
      Dlg_FocusControl(Window(), kMargins[text.width <= 0 ? 0 : 1].id);
      return false;
    }
    page_.margins = GetMargins();
    SetPrinterChoice(setup_);
    return true;
  }

  void OnCommand(int id, int code) override {
    if ((id == kHeader || id == kFooter) && code == kClicked) {
      HeaderFooterDialog(Window(), page_.font, page_.document,
                         id == kHeader ? PagePart::kHeader : PagePart::kFooter, page_.unit, page_.isEditable);
    } else if (code == kClicked || code == kChanged || code == kSelectionChanged) {
      ShowSample();
    }
  }

  // Refers to the caller's struct, which must outlive the dialog.
  tagPAGESETUP& page_;
  // A copy, so that canceling leaves the shared choice unchanged.
  PrintSetup setup_ = GetPrinterChoice();
  PaperControls paper_;
};

}  // namespace

void PageSetupDialog(tagPAGESETUP* setup) {
  CPageSetupDlg(setup).DoModal();
}

}  // namespace reader
