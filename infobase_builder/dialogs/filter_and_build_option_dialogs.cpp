/*
 * Shows the option pages of tools together with pages defined here, and writes the results back.
 * The public dialogs describe their pages as entries; RunOptionSheet translates these for the
 * filter framework, runs the sheet and copies changed option strings to their owners. The pages of
 * this program bypass these strings: they fill their controls in OnOpen and, if they can change
 * anything, write to the build or document in OnApply. Builds and documents are held by reference,
 * so they must outlive the sheet.
 */
#include "infobase_builder/dialogs/filter_and_build_option_dialogs.h"

#include "filters/filter_framework_interface.h"
#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"
#include "platform/desk/desktop.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/locale_resources.h"

namespace infobase_builder {
namespace {

using flt::PageControls;

// Chooses the filters that write and read the intermediate file, and the path of that file. The
// filters and the delete flag belong to the build, but the path belongs to the project, so it can
// be edited only if there is a document.
class CConvertPage : public flt::PageProcedure {
 public:
  CConvertPage(CBuild& build, CAtelierDoc* document) : build_(build), document_(document) {}

  void OnOpen(PageControls& page) override {
    Fill(page, kWriter, writers_, FLTTYPE_TO, kConvertToFilter);
    Fill(page, kReader, readers_, FLTTYPE_FROM, kConvertFromFilter);
    page.SetChecked(kDelete, build_.GetFlag(kDeleteIntermediate));
    page.Enable(kPath, document_);
    // OnCommand uses the document without a check, and relies on this button being disabled when
    // there is none.
    page.Enable(kBrowse, document_);
    if (document_) page.SetText(kPath, document_->GetProject().GetIntermediate());
  }

  void OnCommand(PageControls& page, int control) override {
    if (control != kBrowse) return;
    // The types are made from `writers_`, as are the rows of the writer list, so the selected row
    // can be passed on as the index of the type.
    COpenFileDialog dialog(msg::kSelectIntermediateFile, msg::kSelect, GetFileTypes(writers_, FLTTYPE_TO),
                           &document_->GetProject());
    dialog.defaultExtension = "tmf";
    dialog.mustExist = false;
    dialog.path = page.GetText(kPath);
    dialog.filter = page.GetSelection(kWriter);
    if (dialog.Open(desk::Wnd_Widget(static_cast<ZWND>(page.Window())))) page.SetText(kPath, dialog.path);
  }

  // Completes the path with the project's directory, title and extension, and puts the result back
  // into the field, because OnApply stores the field's text as it stands.
  bool OnLeave(PageControls& page) override {
    if (!document_) return true;
    const tagATPROJECT& project = document_->GetProject();
    const std::string path = GetQualifiedPath(page.GetText(kPath), project.directory, project.title, "tmf");
    page.SetText(kPath, EnsureParentDirectory(path, project.directory));
    return true;
  }

  void OnApply(PageControls& page) override {
    build_.SetFlag(kDeleteIntermediate, page.IsChecked(kDelete));
    // An empty list has no row to look up; the build then keeps the filter it had.
    if (!writers_.empty()) build_.SetOptionString(kConvertToFilter, writers_[page.GetSelection(kWriter)].key);
    if (!readers_.empty())
      build_.SetOptionString(kConvertFromFilter, readers_[page.GetSelection(kReader)].key);
    if (document_) document_->SetFlatfile(page.GetText(kPath));
  }

 private:
  enum : int { kWriter = 1214, kReader, kBrowse = 1326, kPath = 1412, kDelete = 1807 };

  // Adds one row for each tool, in order, so that OnApply can use the selected row as an index. If
  // the check of the list fails, the control isn't filled.
  void Fill(PageControls& page, int control, const Tools& tools, const char* type, BUILD_OPTION option) {
    if (!CheckFilterList(tools, type)) return;
    std::vector<std::vector<std::string>> rows;
    for (const Tool& tool : tools) rows.push_back({tool.name});
    page.SetRows(control, rows);
    page.SetSelection(control, static_cast<int>(GetFltIndexByName(build_.GetOptionString(option), tools)));
  }

  CBuild& build_;
  CAtelierDoc* document_;
  // The lists are read once, when the page is created. Rows that OnOpen has shown thus still match
  // these tools in OnApply.
  const Tools writers_ = ListIntermediateWriters(), readers_ = ListFileFilters();
};

// Offers one button for each severity in `kLevels`. The table serves both directions, so a new
// level needs just a row here and a control in the dialog.
class CLogMesPage : public flt::PageProcedure {
 public:
  explicit CLogMesPage(CBuild& build) : build_(build) {}

  void OnOpen(PageControls& page) override {
    // A severity that isn't in the table selects the last row, FLTLOG_ALL.
    const auto found = std::ranges::find(kLevels, build_.GetLogSeverity(), &Level::severity);
    page.SetChecked(found == std::end(kLevels) ? std::rbegin(kLevels)->button : found->button, true);
  }

  void OnApply(PageControls& page) override {
    // The severity is stored as decimal text. If no button is checked, the build keeps its value.
    for (const Level& level : kLevels) {
      if (page.IsChecked(level.button)) build_.SetOptionString(kLogSeverity, std::to_string(level.severity));
    }
  }

 private:
  struct Level {
    int button;
    uint32_t severity;
  };
  static constexpr Level kLevels[] = {
      {1816, FLTLOG_FAILURE}, {1817, FLTLOG_ERROR}, {1818, FLTLOG_WARNING}, {1819, FLTLOG_ALL}};

  CBuild& build_;
};

// Shows facts about a source file and changes nothing, so it has no OnApply. It works on its own
// copy of the source, whose path SourceOptionDialog has already made complete.
class CFilePage : public flt::PageProcedure {
 public:
  explicit CFilePage(tagSOURCEFILENODE source) : source_(std::move(source)) {}

  void OnOpen(PageControls& page) override {
    const FileInfo& info = source_.info;
    const QWidget* sheet = desk::Wnd_Widget(static_cast<ZWND>(page.Window()));
    // The icon's label is found by its control number, which is expected as its object name.
    // Without such a label, the page appears without the icon.
    if (auto* icon = sheet ? sheet->findChild<QLabel*>(QString::number(kIcon)) : nullptr)
      icon->setPixmap(GetSourceIcon(source_).pixmap(icon->minimumSize()));
    page.SetText(kName, source_.GetDisplayName());
    page.SetText(kPathLabel,
                 GetMessageText(source_.type == kUrl ? msg::kSourceUrlLabel : msg::kSourceNameLabel));
    page.SetText(kPath, source_.path);
    page.SetText(kType, source_.description);
    // Size and date are checked separately, because either may be unknown. The label is hidden
    // along with the missing value.
    page.Show(kSizeLabel, info.status == FileInfo::kPresent);
    page.Show(kModifiedLabel, info.modified.has_value());
    if (info.status == FileInfo::kPresent) page.SetText(kSize, FormatBytes(info.size));
    if (info.modified)
      page.SetText(kModified,
                   desk::Desk_FormatLongDate(*info.modified) + ", " + desk::Desk_FormatTime(*info.modified));
  }

 private:
  enum : int { kSize = 1017, kModified, kType, kPathLabel = 1022, kSizeLabel = 1024, kModifiedLabel };
  enum : int { kName = 1037, kPath = 1040, kIcon = 1701 };

  tagSOURCEFILENODE source_;
};

// Leaves `type` null, which makes RunOptionSheet use this page instead of the pages of a tool.
SheetEntry OwnPage(uint32_t dialog, uint32_t help, std::shared_ptr<flt::PageProcedure> procedure) {
  return {.page = {.module = uikit::g_hinstResource->GetHandle(),
                   .dialog = dialog,
                   .help = help,
                   .procedure = std::move(procedure)}};
}

}  // namespace

bool RunOptionSheet(QWidget* parent, const std::string& caption, const std::vector<SheetEntry>& entries) {
  // The framework receives the addresses of these slots, so the vector must keep its size until
  // the strings have been copied and freed. A slot that is still null means that the options
  // didn't change.
  std::vector<char*> changed(entries.size());
  std::vector<tagFLTSHEETENTRY> listed;
  for (size_t i = 0; i < entries.size(); ++i) {
    const SheetEntry& entry = entries[i];
    // The entry borrows its strings and its page from `entries`, which must stay unmodified until
    // the sheet has closed.
    listed.push_back({.flags = (entry.type ? 0 : +FLTENTRY_PAGES) | (entry.isStart ? +FLTENTRY_START : 0),
                      .type = entry.type,
                      .name = entry.key.c_str(),
                      .options = entry.options ? entry.options->c_str() : nullptr,
                      .changed = entry.options ? &changed[i] : nullptr,
                      .callerValue = reinterpret_cast<uintptr_t>(entry.file),
                      .pages = &entry.page,
                      .pageCount = 1});
  }
  const tagFLTSHEET sheet{.flags = FLTSHEET_PROPERTIES_OF,
                          .parent = desk::Wnd_FromWidget(parent->window()),
                          .caption = caption.c_str()};
  const int32_t result =
      TavFlt_BuildOptionDialogA(GetToolSession(), &sheet, listed.data(), static_cast<int32_t>(listed.size()));
  // If a tool isn't installed, its pages are missing and the result is an error, but the user can still
  // change the options of the other tools.
  const bool isAccepted = result == 0 || std::ranges::any_of(changed, std::identity());
  // Each string is copied before it is released, and it is released by the framework that
  // allocated it. A slot can be filled only if the entry has `options`, so the pointer is valid
  // here.
  for (size_t i = 0; i < entries.size(); ++i) {
    if (changed[i]) *entries[i].options = changed[i];
    TavFlt_DestroyOptionStringA(changed[i]);
  }
  // Cancelling returns false without a message; other failures are reported first.
  return isAccepted || (result != TFERR_CANCELLED &&
                        ShowErrorAndFail(kError, msg::kCannotSetOptions, {caption, TavFlt_GetErrorA()}));
}

// The entry has no `options`, so the framework gets no slot for a changed string.
bool ToolOptionDialog(QWidget* parent, const char* type, const Tool& tool) {
  return RunOptionSheet(parent, tool.name, {{type, tool.key}});
}

bool BuildOptionDialog(QWidget* parent, CBuild& build, CAtelierDoc* document) {
  std::vector<SheetEntry> entries;
  // The pages follow the order of `kBuildSteps`, and steps that the build lacks are skipped. The
  // entries point to the options inside the build, which therefore change in place. The sheet
  // opens at the pages of the kCreate step.
  for (const STEPTYPE type : kBuildSteps) {
    CStep* step = build.GetStepByType(type);
    if (!step) continue;
    entries.push_back({FLTTYPE_STEP, step->key, &step->options, type == kCreate});
    if (type == kConvert)
      entries.push_back(OwnPage(155, 3005, std::make_shared<CConvertPage>(build, document)));
  }
  entries.push_back(OwnPage(107, 3018, std::make_shared<CLogMesPage>(build)));
  return RunOptionSheet(parent, GetDisplayBuildName(build.name), entries);
}

// `row` must be a valid index into the sources. The dialog works on a copy, so the document
// changes only after the user has accepted.
bool SourceOptionDialog(QWidget* parent, CAtelierDoc& document, size_t row) {
  constexpr size_t kMaxCaption = 50;
  tagSOURCEFILENODE source = document.GetProject().sources[row];
  // The filter and the file page need the full path, but only the options are written back, so the
  // document keeps its own form of the path.
  source.path = document.GetProject().GetPath(source);
  if (!RunOptionSheet(parent, uikit::AbbreviateName(source.GetDisplayName(), kMaxCaption, true),
                      {OwnPage(158, 3008, std::make_shared<CFilePage>(source)),
                       {FLTTYPE_FROM, source.filter, &source.options, false, source.path.c_str()}}))
    return false;
  document.SetOptions(row, source.options);
  return true;
}

}  // namespace infobase_builder
