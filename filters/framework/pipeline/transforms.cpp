#include "filters/framework/pipeline/transforms.h"

#include <unistd.h>

#include <charconv>
#include <filesystem>

#include "filters/framework/pipeline/filter_session.h"
#include "filters/kit/entry_points.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/path.h"

namespace framework {
namespace {

bool AsksForDeletion(const AttachedTool& transform) {
  return flt::FltOptGetInt(transform.options.get(), "FltOpt_DeleteOutput", 0) != 0;
}

bool IsUpToDate(const std::string& input, const std::string& output) {
  std::error_code inputError, outputError;
  const auto read = std::filesystem::last_write_time(input, inputError);
  const auto written = std::filesystem::last_write_time(output, outputError);
  return !inputError && !outputError && read <= written;
}

// Empty when there is no free name.
std::string MakeTemporaryFile() {
  std::string path = platform::GetTempPath() + "/TRXXXXXX";
  const int descriptor = mkstemp(path.data());
  if (descriptor < 0) return "";
  close(descriptor);
  return path;
}

}  // namespace

int32_t TransformRun::Run(const std::vector<AttachedTool>& transforms, const std::string& finalName) {
  if (transforms.empty()) return TFERR_NOTHING_TO_DO;
  for (const AttachedTool& transform : transforms) {
    const bool isFinal = !finalName.empty() && &transform == &transforms.back();
    const Operation operation(tool_);
    const Target target = isFinal ? Target{finalName} : ChooseTarget(transform);
    if (const int32_t result = RunOne(transform, target)) {
      if (target.kind == Target::kTemporary) platform::DeleteFile(target.path);
      return result > 0 ? result
                        : operation.End(result, 19, GetDisplayName(tool_, FLTTYPE_TRANSFORM, transform.name));
    }
    DeleteIntermediate();
    file_ = target.path;
    deletesFile_ = !isFinal && (tool_->autoDelete == FLTDELETE_ALWAYS ||
                                (tool_->autoDelete == FLTDELETE_WHEN_ASKED && AsksForDeletion(transform)));
  }
  return 0;
}

TransformRun::Target TransformRun::ChooseTarget(const AttachedTool& transform) {
  if (std::string named = flt::FltOptGetStr(transform.options.get(), "Output"); !named.empty())
    return {named};
  if (AsksForDeletion(transform)) return {MakeTemporaryFile(), Target::kTemporary};
  if (const std::string extension = flt::FltOptGetStr(transform.options.get(), "Ext"); !extension.empty()) {
    return {flt::GiveNewExtension(file_, extension)};
  }
  char digits[8];
  char* end = std::to_chars(digits, std::end(digits), ++numbered_, 36).ptr;
  return {flt::GiveNewExtension(file_, "TR" + platform::ToUpper({digits, end})), Target::kNumbered};
}

int32_t TransformRun::RunOne(const AttachedTool& transform, const Target& target) {
  const flt::Messages messages(tool_);
  if (target.path.empty()) return TFERR_FILE;
  if (platform::ArePathsEquivalent(target.path, file_) ||
      platform::ArePathsEquivalent(target.path, source_)) {
    return messages.FailBecause(TFERR_GENERAL, messages.String(2037));
  }
  const bool maySkip = target.kind != Target::kTemporary &&
                       flt::FltOptGetInt(transform.options.get(), "FltOpt_SkipUpToDate", 0);
  if (maySkip && IsUpToDate(file_, target.path)) return 0;

  const auto loaded = LoadTool(tool_, FLTTYPE_TRANSFORM, transform.name, "");
  if (!loaded) return TFERR_NO_TOOL;
  // That of an earlier run would pass for the work of a command that fails.
  if (const int error = target.kind == Target::kNumbered ? platform::DeleteFile(target.path) : 0;
      error && error != platform::kFileNotFound && error != platform::kPathNotFound) {
    return messages.FailBecause(TFERR_FILE, messages.FileErrorText(error));
  }
  std::string place = target.path;
  platform::Draft draft;
  int error = target.kind == Target::kNamed ? draft.Place(target.path, &place) : 0;
  if (error) return messages.FailBecause(TFERR_FILE, messages.FileErrorText(error));
  const int32_t result = loaded->As<FLTTRANSFORMPROC>()(
      tool_, transform.options.get(), transform.name.c_str(), file_.c_str(), place.c_str());
  if (result && target.kind == Target::kNumbered) platform::DeleteFile(target.path);
  LogUnloaded(tool_, FLTTYPE_TRANSFORM, transform.name);
  if (result == 0) error = draft.Commit();
  return error ? messages.FailBecause(TFERR_FILE, messages.FileErrorText(error)) : result;
}

void TransformRun::DeleteIntermediate() {
  if (deletesFile_) platform::DeleteFile(file_);
  deletesFile_ = false;
}

}  // namespace framework
