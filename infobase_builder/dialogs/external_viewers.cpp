#include "infobase_builder/dialogs/external_viewers.h"

#include <utility>

#include "common/ascii_case.h"
#include "controls/file_type/file_type_detection.h"
#include "filters/kit/file_and_path_utilities.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/base/user_messages.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/desk/desktop.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "platform/program_launcher.h"

namespace infobase_builder {
namespace {

bool Report(const platform::ProgramResult& result, const std::string& file) {
  return result.kind == platform::ProgramResult::kRunning ||
         ShowErrorAndFail(kError, msg::kCannotStartProgram, {file, result.error});
}

// Reports that no program can open this file. Files that are reported while the message is visible are
// collected and shown together in the next message.
void TellUnopened(const std::string& file) {
  static auto& files = *new std::string;
  static bool isTelling = false;
  files += (files.empty() ? "" : "', '") + file;
  if (std::exchange(isTelling, true)) return;
  while (!files.empty()) ATMessage(kError, msg::kNoProgramOpensFile, {std::exchange(files, {})});
  isTelling = false;
}

// Reports whether the file may be a program. The desktop would start a program as readily as it opens a
// document, and a project from someone else may list any file as a source.
bool CouldRun(const std::string& file) {
  const std::string scheme = common::ToAsciiLower(file.substr(0, file.find("://")));
  if (scheme.size() < file.size()) return scheme != "http" && scheme != "https" && scheme != "ftp";
  std::string full;
  if (!platform::GetFullPath(file, &full)) full = file;
  const std::string start = flt::ReadFileStart(full, controls::kDetectionBytes).value_or("");
  return controls::DetectFileType(platform::GetFileName(full), start).mayBeExecutable;
}

}  // namespace

bool AT_WinExec(const std::string& program, const std::string& file) {
  if (!program.empty()) return Report(platform::StartProgram({{program, file}}), file);
  if (CouldRun(file) && !ATMessage(kQuestion, msg::kFileCouldBeProgram, {file})) return false;
  return Report(desk::Desk_OpenFileOrAddress(file, [file] { TellUnopened(file); }), file);
}

void ViewInfobase(const std::string& path) {
  std::string folder = Preferences::Read().readerFolder;
  if (folder.empty()) folder = platform::GetDir(platform::GetProgramPath());
  Report(platform::StartProgram({{JoinPath(folder, kReaderProgram), "-I", path}}), path);
}

void ViewOutput(const BuildRun& run) {
  const CStep* step = run.GetStep();
  if (step && (step->type == kConvert || step->type == kExtract)) {
    AT_WinExec(GetFilterEditorByName(step->outputFilter, FLTTYPE_TO), step->outputPath);
  } else {
    ViewInfobase(step && !step->outputPath.empty() ? step->outputPath : run.GetProject().GetInfobase());
  }
}

}  // namespace infobase_builder
