/*
 * Gives the dialogs their shared file choosers, tool lists and source icons. The file choosers
 * share one remembered folder: a confirmed choice stores the folder of its path, and the
 * constructor of a later chooser reads it. The list functions keep the order of the tools they
 * receive, so a row number in a widget also serves as an index into the caller's tools.
 */
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"

#include <QApplication>
#include <QMimeDatabase>
#include <QStyle>

#include "app_framework/menu_and_toolbar_commands.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/resources/windows.enu.h"
#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/style.h"
#include "platform/path.h"
#include "uikit/base/file_filters_and_extensions.h"

namespace infobase_builder {
namespace {

// The string starts empty and is never freed, so no destructor can run while the program exits.
std::string& LastFolder() {
  static auto* folder = new std::string;
  return *folder;
}

// Passes `chosen` through, so that callers can return the result directly. A cancelled dialog
// leaves the remembered folder as it was.
bool NoteFolder(bool chosen, const std::string& path) {
  if (chosen) LastFolder() = platform::GetDir(path);
  return chosen;
}

QStringList GetNames(const Tools& tools) {
  QStringList names;
  for (const Tool& tool : tools) names << desk::ToQt(tool.name);
  return names;
}

// Brightens an icon. The theme draws file icons with dark lines, which would be hard to see in dark windows
// and selected rows.
QPixmap Lighten(const QPixmap& picture, float leastLightness) {
  // This format keeps color and alpha separate and gives each pixel a color of its own, which
  // setPixelColor needs to store arbitrary colors.
  QImage image = picture.toImage().convertToFormat(QImage::Format_ARGB32);
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) {
      QColor color = image.pixelColor(x, y);
      // Lightness is only raised, never lowered: with a minimum of 0.7, a line at 0.2 becomes 0.7,
      // and one at 0.9 stays. Hue, saturation and alpha are kept, so transparent edges remain
      // smooth.
      color.setHslF(color.hslHueF(), color.hslSaturationF(), std::max(color.lightnessF(), leastLightness),
                    color.alphaF());
      image.setPixelColor(x, y, color);
    }
  }
  return QPixmap::fromImage(image);
}

}  // namespace

COpenFileDialog::COpenFileDialog(uint32_t titleId, uint32_t okTextId,
                                 std::vector<desk::FileDialogFilter> types, const tagATPROJECT* project) {
  title = GetMessageText(titleId);
  okText = GetMessageText(okTextId);
  filters = std::move(types);
  // The remembered folder may have been deleted since, or may not be set yet, so it is used only
  // if it is a directory now.
  folder = project && Preferences::Read().browseInProject ? project->directory
           : IsDirectory(LastFolder())                    ? LastFolder()
                                                          : GetProjectFolder();
}

bool COpenFileDialog::Open(QWidget* parent) {
  return NoteFolder(desk::Dlg_ChooseFileToOpen(desk::Wnd_FromWidget(parent), this), path);
}

bool COpenFileDialog::Save(QWidget* parent) {
  return NoteFolder(desk::Dlg_ChooseFileToSave(desk::Wnd_FromWidget(parent), this), path);
}

// The field's path is the initial selection. If the user cancels, the field keeps its text.
bool COpenFileDialog::ChooseFileForField(PathEdit* field) {
  path = field->GetPath();
  if (!Open(field->window())) return false;
  field->SetPath(path);
  return true;
}

void StartDialogsInFolderOf(const std::string& path) {
  NoteFolder(true, path);
}

std::vector<desk::FileDialogFilter> GetFileTypes(uint32_t textId) {
  return uikit::ParseFileFilters(GetMessageText(textId));
}

// Returns one type for each filter, in the same order, so that the index of a type is also the
// index of its filter. Separators are replaced one for one: "*.txt *.log" becomes "*.txt;*.log".
std::vector<desk::FileDialogFilter> GetFileTypes(const Tools& filters, const char* type) {
  std::vector<desk::FileDialogFilter> types;
  for (const Tool& filter : filters) {
    std::string patterns = GetFilterPatternByName(filter.key, type);
    std::ranges::replace_if(
        patterns, [](char c) { return c == ',' || c == ' '; }, ';');
    types.push_back({filter.name, patterns});
  }
  return types;
}

COpenFileDialog MakeInfobaseDialog(uint32_t titleId, const tagATPROJECT* project) {
  COpenFileDialog dialog(titleId, msg::kSelect, GetFileTypes(msg::kInfobaseFiles), project);
  dialog.defaultExtension = "tav";
  dialog.mustExist = false;
  return dialog;
}

// The button keeps a plain pointer to the field, so the field must exist as long as the button can
// be clicked.
QPushButton* BrowseForDirectory(int id, uint32_t promptId, PathEdit* field) {
  return Button(id, msg::kBrowse, [=] {
    std::string path = field->GetPath();
    if (desk::Dlg_ChooseFolder(desk::Wnd_FromWidget(field->window()), GetMessageText(promptId), &path))
      field->SetPath(path);
  });
}

// Signals are blocked so that no handler runs while the list is empty or half filled. Callers must
// therefore update whatever depends on the selection themselves.
void FillToolList(QComboBox* choice, const Tools& tools, const std::string& selectedKey) {
  const QSignalBlocker blocker(choice);
  choice->clear();
  choice->addItems(GetNames(tools));
  choice->setCurrentIndex(static_cast<int>(GetFltIndexByName(selectedKey, tools)));
}

void FillToolList(QListWidget* list, const Tools& tools, const std::string& selectedKey) {
  const QSignalBlocker blocker(list);
  list->clear();
  list->addItems(GetNames(tools));
  list->setCurrentRow(static_cast<int>(GetFltIndexByName(selectedKey, tools)));
}

QLabel* MakeTextLabel(int id, std::string_view text) {
  QLabel* label = Static(id);
  label->setText(desk::ToQt(text));
  return label;
}

PathLabel* MakePathLabel(int id, const std::string& path) {
  auto* label = new PathLabel(id);
  label->SetPath(path);
  return label;
}

std::string FormatBytes(uint64_t size) {
  return desk::Desk_FormatGroupedNumber(static_cast<int64_t>(size)) + ' ' + GetMessageText(msg::kBytes);
}

QIcon GetSourceIcon(const tagSOURCEFILENODE& source) {
  const QStyle* style = QApplication::style();
  if (source.type == kUrl) return LoadThemeIcon("globe");
  if (source.info.status == FileInfo::kMissing)
    return QIcon::fromTheme("emblem-warning", style->standardIcon(QStyle::SP_MessageBoxWarning));
  // The type comes from the file name alone, so the file isn't read. An unknown extension yields
  // the default type, which gets the generic text icon.
  const QMimeType type =
      QMimeDatabase().mimeTypeForFile(desk::DisplayedTextToQt(source.path), QMimeDatabase::MatchExtension);
  QIcon icon = QIcon::fromTheme(type.isDefault() ? "text-x-generic" : type.iconName(),
                                style->standardIcon(QStyle::SP_FileIcon));
  // The 16-pixel picture consists of lines that need contrast with the background, while the
  // 32-pixel one brings its own paper and is used unchanged. The icon holds both, and Qt picks one
  // by the requested size.
  constexpr QSize kWithoutPaper(16, 16), kWithPaper(32, 32);
  constexpr float kOnDark = 0.7F, kOnHighlight = 0.9F;
  const QPixmap lines = icon.pixmap(kWithoutPaper);
  QIcon shown = icon.pixmap(kWithPaper);
  shown.addPixmap(desk::Style_IsDark() ? Lighten(lines, kOnDark) : lines);
  // Light text on selected rows implies a dark highlight, even in a light theme, so the selected
  // variant is decided separately.
  const bool isTextLight =
      desk::ToQColor(desk::Style_Color(desk::SystemColor::kHighlightText)).lightnessF() > 0.5F;
  shown.addPixmap(isTextLight ? Lighten(lines, kOnHighlight) : lines, QIcon::Selected);
  return shown;
}

}  // namespace infobase_builder
