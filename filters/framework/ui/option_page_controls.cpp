#include "filters/framework/ui/option_page_controls.h"

#include <cmath>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/property_sheet.h"
#include "uikit/base/file_filters_and_extensions.h"

namespace framework {

using namespace desk;

void OptionPageControls::SetRows(int control, const std::vector<std::vector<std::string>>& rows) {
  List_Clear(page_, control);
  for (const std::vector<std::string>& row : rows) {
    if (row.size() == 1)
      List_Add(page_, control, row[0]);
    else
      List_AddRow(page_, control, row);
  }
}

void OptionPageControls::SetTree(int control, const std::vector<flt::RowItem>& boxes) {
  Tree_Clear(page_, control);
  leaves_[control].clear();
  AddCheckBoxes(control, 0, boxes);
}

void OptionPageControls::AddCheckBoxes(int treeControl, TreeItem parent,
                                       const std::vector<flt::RowItem>& boxes) {
  for (const flt::RowItem& box : boxes) {
    const TreeItem item = Tree_Add(page_, treeControl, parent, box.text);
    if (box.children.empty()) {
      Tree_SetChecked(page_, treeControl, item, box.isCheckedByDefault);
      leaves_[treeControl].push_back(item);
    } else {
      AddCheckBoxes(treeControl, item, box.children);
      Tree_Expand(page_, treeControl, item);
    }
  }
}

bool OptionPageControls::IsBoxChecked(int control, size_t boxIndex) {
  return Tree_CheckState(page_, control, leaves_[control].at(boxIndex)) == Check::kOn;
}

bool OptionPageControls::ShowMessage(std::string_view text, std::string_view caption, MessageKind question) {
  constexpr uint32_t kStyles[] = {kBoxOk | kIconInformation, kBoxOk | kIconWarning,
                                  kBoxOkCancel | kIconQuestion, kBoxYesNo | kIconQuestion};
  const int button =
      Dlg_MessageBox(GetSheet(), text, caption.empty() ? Dlg_Text(GetSheet(), kSelf) : std::string(caption),
                     kStyles[static_cast<int>(question)]);
  return button == kIdOk || button == kIdYes;
}

std::optional<std::string> OptionPageControls::ChooseFile(std::string_view title, std::string_view fileTypes,
                                                          const std::string& initialPath) {
  FileDialog request{
      .title = std::string(title), .filters = uikit::ParseFileFilters(fileTypes), .path = initialPath};
  return Dlg_ChooseFileToOpen(GetSheet(), &request) ? std::optional(request.path) : std::nullopt;
}

std::optional<std::string> OptionPageControls::ChooseFolder(std::string_view title,
                                                            const std::string& initialPath) {
  std::string path = initialPath;
  return Dlg_ChooseFolder(GetSheet(), title, &path) ? std::optional(path) : std::nullopt;
}

std::optional<flt::PageFont> OptionPageControls::ChooseFont(const flt::PageFont& initialFont) {
  constexpr double kPerPoint = 20;
  constexpr uint8_t kAnsi = 1;
  FontChoice choice{initialFont.face, initialFont.size / kPerPoint, initialFont.bold, initialFont.italic};
  choice.fixedPitchOnly = initialFont.isFixedPitch;
  if (!Dlg_ChooseFont(GetSheet(), &choice)) return std::nullopt;
  const bool isSameFace = choice.face == initialFont.face;
  return flt::PageFont{choice.face,
                       static_cast<int32_t>(std::lround(choice.points * kPerPoint)),
                       choice.bold,
                       choice.italic,
                       isSameFace ? initialFont.family : uint8_t{0},
                       isSameFace ? initialFont.charSet : kAnsi};
}

void* OptionPageControls::Window() {
  return GetSheet();
}

ZWND OptionPageControls::GetSheet() const {
  return Sheet_GetFromPage(page_);
}

}  // namespace framework
