#include "filters/framework/ui/window_controls.h"

#include <cmath>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/sheet.h"
#include "uikit/base/file_names.h"

namespace framework {

using namespace desk;

void WindowControls::SetRows(int control, const std::vector<std::vector<std::string>>& rows) {
  List_Clear(page_, control);
  for (const std::vector<std::string>& row : rows) {
    row.size() == 1 ? List_Add(page_, control, row[0]) : List_AddRow(page_, control, row);
  }
}

void WindowControls::SetTree(int control, const std::vector<flt::RowItem>& boxes) {
  Tree_Clear(page_, control);
  leaves_[control].clear();
  AddBoxes(control, 0, boxes);
}

void WindowControls::AddBoxes(int control, TreeItem parent, const std::vector<flt::RowItem>& boxes) {
  for (const flt::RowItem& box : boxes) {
    const TreeItem item = Tree_Add(page_, control, parent, box.text);
    if (box.children.empty()) {
      Tree_SetChecked(page_, control, item, box.on);
      leaves_[control].push_back(item);
    } else {
      AddBoxes(control, item, box.children);
      Tree_Expand(page_, control, item);
    }
  }
}

bool WindowControls::IsBoxChecked(int control, size_t box) {
  return Tree_Check(page_, control, leaves_[control].at(box)) == Check::kOn;
}

bool WindowControls::Ask(std::string_view text, std::string_view caption, Question question) {
  constexpr uint32_t kStyles[] = {kBoxOk | kIconInformation, kBoxOk | kIconWarning,
                                  kBoxOkCancel | kIconQuestion, kBoxYesNo | kIconQuestion};
  const int button =
      Dlg_MessageBox(Sheet(), text, caption.empty() ? Dlg_Text(Sheet(), kSelf) : std::string(caption),
                     kStyles[static_cast<int>(question)]);
  return button == kIdOk || button == kIdYes;
}

std::optional<std::string> WindowControls::ChooseFile(std::string_view title, std::string_view fileTypes,
                                                      const std::string& start) {
  FileDialog request{.title = std::string(title), .filters = uikit::ParseFilters(fileTypes), .path = start};
  return Dlg_OpenFile(Sheet(), &request) ? std::optional(request.path) : std::nullopt;
}

std::optional<std::string> WindowControls::ChooseFolder(std::string_view title, const std::string& start) {
  std::string path = start;
  return Dlg_ChooseFolder(Sheet(), title, &path) ? std::optional(path) : std::nullopt;
}

std::optional<flt::PageFont> WindowControls::ChooseFont(const flt::PageFont& start) {
  constexpr double kPerPoint = 20;
  constexpr uint8_t kAnsi = 1;
  FontChoice choice{start.face, start.size / kPerPoint, start.bold, start.italic};
  choice.fixedPitchOnly = start.isFixedPitch;
  if (!Dlg_ChooseFont(Sheet(), &choice)) return std::nullopt;
  const bool isSameFace = choice.face == start.face;
  return flt::PageFont{choice.face,
                       static_cast<int32_t>(std::lround(choice.points * kPerPoint)),
                       choice.bold,
                       choice.italic,
                       isSameFace ? start.family : uint8_t{0},
                       isSameFace ? start.charSet : kAnsi};
}

void* WindowControls::Window() {
  return Sheet();
}

ZWND WindowControls::Sheet() const {
  return Sheet_OfPage(page_);
}

}  // namespace framework
